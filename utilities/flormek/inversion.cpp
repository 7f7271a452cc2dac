#include "inversion.h"

#include <algorithm>

std::vector<intervals::Interval> flormek::inverted(std::vector<intervals::Interval> given,
                                                   std::optional<double> start,
                                                   std::optional<double> stop, double margin) {
    for (auto& [from, to] : given) {
        from -= margin;
        to += margin;
    }
    if (given.empty() && !(start && stop)) return {};
    intervals::Interval span;
    span.start = start ? *start : std::ranges::min(given, {}, &intervals::Interval::start).start;
    span.stop = stop ? *stop : std::ranges::max(given, {}, &intervals::Interval::stop).stop;
    std::vector<intervals::Interval> gaps = intervals::gaps(std::move(given), span);
    std::erase_if(gaps, [](const auto& gap) { return gap.start < 0; });
    return gaps;
}
