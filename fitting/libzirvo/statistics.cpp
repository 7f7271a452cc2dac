#include "statistics.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace zirvo {
namespace {

// A model without counts can't explain any; this keeps logarithms and ratios finite.
constexpr double leastExpected = 1e-12;

double chiTerm(double counts, double error, double model) { return (model - counts) / error; }
double chiDeviation(double, double error, double) { return error; }

/// The root of this channel's part of -2 ln(likelihood ratio) for Poisson counts.
double cashTerm(double counts, double, double model) {
    const double expected = std::max(model, leastExpected);
    const double ratio = counts > 0 ? counts * std::log(counts / expected) : 0;
    const double share = 2 * (expected - counts + ratio);
    return std::copysign(std::sqrt(std::max(share, 0.0)), expected - counts);
}

double cashDeviation(double, double, double model) {
    return std::sqrt(std::max(model, leastExpected));
}

constexpr std::array<Statistic, 2> statistics = {
    {{"chi", true, chiTerm, chiDeviation}, {"cash", false, cashTerm, cashDeviation}}};

}  // namespace

const Statistic* findStatistic(const std::string& name) {
    const auto found = std::ranges::find(statistics, name, &Statistic::name);
    return found == statistics.end() ? nullptr : &*found;
}

std::vector<std::string> statisticNames() {
    std::vector<std::string> names;
    for (const Statistic& statistic : statistics) names.emplace_back(statistic.name);
    return names;
}

}  // namespace zirvo
