/*
 * Widens the given intervals by the margin and returns what they leave free of a common span.
 */
#include "inversion.h"

#include <algorithm>

std::vector<intervals::Interval> flormek::inverted(std::vector<intervals::Interval> given,
                                                   std::optional<double> start,
                                                   std::optional<double> stop, double margin) {
    // With a margin of 10, 100 to 200 and 300 to 400 become 90 to 210 and 290 to 410, which leaves
    // 210 to 290.
    for (auto& [from, to] : given) {
        from -= margin;
        to += margin;
    }
    intervals::Interval span;
    if (given.empty()) {
        if (!start || !stop) return {};
        span = {*start, *stop};
    } else {  // the ends only add to what lies between the given ones
        // Searching for both ends lets the given intervals come in any order.
        span.start = std::ranges::min(given, {}, &intervals::Interval::start).start;
        span.stop = std::ranges::max(given, {}, &intervals::Interval::stop).stop;
        span = {std::min(span.start, start.value_or(span.start)),
                std::max(span.stop, stop.value_or(span.stop))};
    }
    std::vector<intervals::Interval> gaps = intervals::gaps(std::move(given), span);
    // A gap that begins before 0 is dropped whole, not cut at 0.
    std::erase_if(gaps, [](const auto& gap) { return gap.start < 0; });
    return gaps;
}
