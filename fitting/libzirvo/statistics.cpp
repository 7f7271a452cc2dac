#include "statistics.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace zirvo {
namespace {

double chiTerm(const ChannelCounts& channel) { return channel.excessOfModel() / channel.error; }
double chiDeviation(const ChannelCounts& channel) { return channel.error; }

/// A model without counts can't explain any; this keeps logarithms and ratios finite.
double expectedOf(const ChannelCounts& channel) {
    return std::max(channel.model, 1e-12 * std::max(channel.counts, 1.0));
}

/// The likeliest mean of the background's counts in the spectrum, given what is expected of the
/// source. There the likelihood of both spectra has no slope, which is a quadratic equation.
double likeliestBackground(const ChannelCounts& channel) {
    const double expected = expectedOf(channel), more = 1 + channel.backgroundScale;
    const double half =
        (channel.backgroundScale * channel.counts + channel.background - more * expected) / 2;
    const double product = channel.background * expected;
    const double root = std::sqrt(half * half + more * product);
    return half >= 0 ? (half + root) / more : product / (root - half);
}

/// What Poisson counts with this mean add to -2 ln(likelihood ratio). Where there are many, the
/// ratio of the mean to them is too near to 1 for std::log.
double poissonShare(double counts, double mean) {
    const double difference = mean - counts;
    return 2 * (counts > 0 ? difference - counts * std::log1p(difference / counts) : difference);
}

double cashTerm(const ChannelCounts& channel) {
    const double background = likeliestBackground(channel);
    double share = poissonShare(channel.counts, expectedOf(channel) + background);
    if (channel.backgroundScale > 0)
        share += poissonShare(channel.background, background) / channel.backgroundScale;
    return std::copysign(std::sqrt(std::max(share, 0.0)), channel.excessOfModel());
}

double cashDeviation(const ChannelCounts& channel) {
    return std::sqrt(expectedOf(channel) +
                     (1 + channel.backgroundScale) * likeliestBackground(channel));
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
