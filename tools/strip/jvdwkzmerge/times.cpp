#include "times.h"

#include <algorithm>

using fitscalls::secondsBetween;
using intervals::Interval;

namespace jvdwkzmerge {
namespace {

Interval shifted(const Interval& interval, double seconds) {
    return {interval.start + seconds, interval.stop + seconds};
}

/// The live share of both files' good times together. What both saw is as live as the rest.
double joinShares(double first, double firstTime, double second, double secondTime) {
    const double both = firstTime + secondTime;
    return both > 0 ? (first * firstTime + second * secondTime) / both : first;
}

}  // namespace

Times join(const Times& first, const Times& second) {
    Times joined = first;
    if (second.span) {
        const Interval added = shifted(*second.span, secondsBetween(first.epoch, second.epoch));
        const Interval own = first.span.value_or(added);
        if (!first.span || added.start < own.start) joined.startDate = second.startDate;
        if (!first.span || added.stop > own.stop) joined.stopDate = second.stopDate;
        joined.span = {std::min(own.start, added.start), std::max(own.stop, added.stop)};
    }
    const double offset = secondsBetween(first.goodEpoch, second.goodEpoch);
    for (const Interval& each : second.good) joined.good.push_back(shifted(each, offset));
    joined.good = intervals::merged(std::move(joined.good));
    joined.areCounters = first.areCounters || second.areCounters;
    joined.onTime =
        joined.areCounters ? first.onTime + second.onTime : intervals::length(joined.good);
    for (auto& [keyword, share] : joined.liveShares)
        share = joinShares(share, first.onTime, second.liveShares.at(keyword), second.onTime);
    return joined;
}

}  // namespace jvdwkzmerge
