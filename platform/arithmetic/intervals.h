/// Intervals of time, or of any other quantity, and lists of them.
///
/// Both ends belong to an interval; one whose ends are equal is a moment. Where the stop lies
/// before the start, or one of them is NaN, there is no interval: all that make a new list leave it
/// out.
#pragma once

#include <algorithm>
#include <vector>

namespace intervals {

struct Interval {
    double start = 0, stop = 0;

    bool operator==(const Interval&) const = default;
};

constexpr bool covers(const Interval& interval, double value) {
    return interval.start <= value && value <= interval.stop;
}

/// Whether two intervals share anything, if only a moment.
constexpr bool meet(const Interval& a, const Interval& b) {
    return a.start <= b.stop && b.start <= a.stop;
}

/// The length of what two intervals share.
constexpr double overlap(const Interval& a, const Interval& b) {
    return std::max(0.0, std::min(a.stop, b.stop) - std::max(a.start, b.start));
}

/// The length of all together. What several share counts each time, unless the list is merged.
double length(const std::vector<Interval>& list);

/// The length of what a list in the order of its starts covers of a span. What several intervals
/// share counts once.
double overlap(const std::vector<Interval>& ordered, const Interval& span);

// These take lists in any order, and return them in the order of their starts.

std::vector<Interval> sorted(std::vector<Interval> list);

/// Each without what an earlier one covers. Those that touch, and moments, stay as they are.
std::vector<Interval> withoutOverlaps(std::vector<Interval> list);

/// The fewest that cover the same values: what overlaps or touches is joined, moments are left out.
/// For the union of lists, put them into one.
std::vector<Interval> merged(std::vector<Interval> list);

/// What two lists both cover, merged.
std::vector<Interval> common(std::vector<Interval> first, std::vector<Interval> second);

/// What a list leaves of a span. A moment parts a gap in two.
std::vector<Interval> gaps(std::vector<Interval> list, const Interval& span);

}  // namespace intervals
