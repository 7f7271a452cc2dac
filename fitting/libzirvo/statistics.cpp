#include "statistics.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace zirvo {
namespace {

double chiTerm(double counts, double error, double model) { return (model - counts) / error; }

/// The root of this channel's part of -2 ln(likelihood ratio) for Poisson counts.
double cashTerm(double counts, double, double model) {
    // A model without counts can't explain any; this keeps the logarithm finite.
    const double expected = std::max(model, 1e-12);
    const double ratio = counts > 0 ? counts * std::log(counts / expected) : 0;
    const double share = 2 * (expected - counts + ratio);
    return std::copysign(std::sqrt(std::max(share, 0.0)), expected - counts);
}

constexpr std::array<Statistic, 2> statistics = {
    {{"chi", true, chiTerm}, {"cash", false, cashTerm}}};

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
