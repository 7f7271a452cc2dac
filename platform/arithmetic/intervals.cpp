/*
 * Measures, joins, intersects and subtracts lists of intervals, each in a single pass that relies
 * on the order of the starts. Functions that return a list get that order from sorted(), directly
 * or through merged(), and work on their own copy. The overlap of a list with a span doesn't sort,
 * so its caller must.
 */
#include "intervals.h"

#include <utility>

namespace intervals {

double length(const std::vector<Interval>& list) {
    double sum = 0;
    for (const Interval& interval : list) sum += interval.stop - interval.start;
    return sum;
}

double overlap(const std::vector<Interval>& ordered, const Interval& span) {
    double sum = 0, covered = span.start;
    for (const Interval& interval : ordered) {
        // Counts only from where the earlier ones ended. For 0 to 10 and 5 to 15 in a span of 2 to
        // 12 that is 8, then 2 from 10 on. An interval inside an earlier one adds 0 and is
        // skipped, so that covered never moves back.
        const double length = overlap(interval, {covered, span.stop});
        if (length == 0) continue;
        sum += length;
        covered = interval.stop;
    }
    return sum;
}

std::vector<Interval> sorted(std::vector<Interval> list) {
    // Negated, so that a NaN at either end also removes the interval; NaN would upset the sort.
    std::erase_if(list, [](const Interval& each) { return !(each.start <= each.stop); });
    std::ranges::sort(list, {}, &Interval::start);
    return list;
}

std::vector<Interval> withoutOverlaps(std::vector<Interval> list) {
    std::vector<Interval> rest;
    for (Interval interval : sorted(std::move(list))) {
        if (!rest.empty()) {
            if (interval.stop <= rest.back().stop) continue;
            interval.start = std::max(interval.start, rest.back().stop);
        }
        rest.push_back(interval);
    }
    return rest;
}

std::vector<Interval> merged(std::vector<Interval> list) {
    std::vector<Interval> joined;
    for (const Interval& interval : sorted(std::move(list))) {
        if (interval.start == interval.stop) continue;
        // A start equal to the last stop joins: 1 to 2 and 2 to 3 become 1 to 3.
        if (joined.empty() || interval.start > joined.back().stop)
            joined.push_back(interval);
        else
            joined.back().stop = std::max(joined.back().stop, interval.stop);
    }
    return joined;
}

std::vector<Interval> common(std::vector<Interval> first, std::vector<Interval> second) {
    first = merged(std::move(first));
    second = merged(std::move(second));
    std::vector<Interval> shared;
    for (auto a = first.begin(), b = second.begin(); a != first.end() && b != second.end();) {
        const Interval both{std::max(a->start, b->start), std::min(a->stop, b->stop)};
        if (both.start < both.stop) shared.push_back(both);
        // The one that ends first can't meet anything further on in the other list.
        ++(a->stop < b->stop ? a : b);
    }
    return shared;
}

std::vector<Interval> gaps(std::vector<Interval> list, const Interval& span) {
    std::vector<Interval> left;
    double covered = span.start;
    const auto addUpTo = [&](double end) {
        if (covered < end) left.push_back({covered, end});
    };
    for (const Interval& interval : sorted(std::move(list))) {
        // A moment at 4 in a span of 0 to 10 ends one gap and starts the next: 0 to 4, 4 to 10.
        addUpTo(std::min(interval.start, span.stop));
        covered = std::max(covered, interval.stop);
    }
    addUpTo(span.stop);
    return left;
}

}  // namespace intervals
