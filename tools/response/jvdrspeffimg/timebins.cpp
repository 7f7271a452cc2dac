/*
 * Divides good times among time bins, separately for each off-axis bin. Both public variants pass
 * grouped a way to choose a range of bins for an interval, and addShares then cuts the interval
 * halfway between neighbouring bins. The choice is a binary search, so bins must be in time order.
 */
#include "timebins.h"

#include <algorithm>

using intervals::Interval;

namespace jvdrspeffimg {
namespace {

/// The bins whose own time lies in the interval.
auto inside(const Interval& time, const std::vector<TimeBin>& bins) {
    return std::pair(std::ranges::lower_bound(bins, time.start, {}, &TimeBin::time),
                     std::ranges::upper_bound(bins, time.stop, {}, &TimeBin::time));
}

/// Adds each of the bins from first to end with its share of a good time.
void addShares(const Interval& time, auto first, auto end, std::vector<TimeBin>& group) {
    double from = time.start;
    for (auto bin = first; bin != end; ++bin) {
        // The last bin takes all that is left, so the shares add up to the whole interval. The
        // clamp keeps a halfway point beyond the good time from giving too much or a negative
        // share; it needs start <= stop.
        const double to = bin + 1 == end
                              ? time.stop
                              : std::clamp((bin->time + (bin + 1)->time) / 2, from, time.stop);
        // Copies the bin and replaces only its exposure; an empty share leaves no entry.
        if (to > from) group.emplace_back(*bin).exposure = to - from;
        from = to;
    }
}

std::vector<std::vector<TimeBin>> grouped(const GoodTimes& goodTimes, const auto& binsFor) {
    std::vector<std::vector<TimeBin>> groups;
    for (const std::vector<Interval>& times : goodTimes) {
        std::vector<TimeBin>& group = groups.emplace_back();
        for (const Interval& time : times) {
            // If no bin is chosen, the range is empty and this good time adds no exposure.
            const auto [first, end] = binsFor(time);
            addShares(time, first, end, group);
        }
    }
    return groups;
}

}  // namespace

std::vector<TimeBin> binsOfGoodTimes(const GoodTimes& goodTimes, double axisx, double axisy) {
    std::vector<TimeBin> bins;
    // Merges the good times of all off-axis bins into one list, in their given order, and leaves
    // the exposure at 0.
    for (const std::vector<Interval>& times : goodTimes)
        for (const auto& [start, stop] : times)
            bins.push_back({.time = (start + stop) / 2, .axisx = axisx, .axisy = axisy});
    return bins;
}

std::vector<std::vector<TimeBin>> binsInside(const GoodTimes& goodTimes,
                                             const std::vector<TimeBin>& bins) {
    return grouped(goodTimes, [&](const Interval& time) { return inside(time, bins); });
}

std::vector<std::vector<TimeBin>> binsAround(const GoodTimes& goodTimes,
                                             const std::vector<TimeBin>& bins) {
    return grouped(goodTimes, [&](const Interval& time) {
        auto [first, end] = inside(time, bins);
        // One neighbour on each side is enough, as any bin further out is less near to every
        // moment of the interval.
        if (first != bins.begin()) --first;
        if (end != bins.end()) ++end;
        return std::pair(first, end);
    });
}

}  // namespace jvdrspeffimg
