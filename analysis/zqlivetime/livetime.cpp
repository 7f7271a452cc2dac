/*
 * Shares out good time among housekeeping rows, and finds good time that no row vouches for. Both
 * functions rely on rising times and on good intervals in order. goodSeconds stretches the outer
 * rows without limit, so withoutRows is what reveals a lack of rows.
 */
#include "livetime.h"

#include <algorithm>
#include <limits>

#include "vmqmisc/median.h"

using intervals::Interval;

namespace {

constexpr double longestLoss = 60;  // seconds

// The median keeps a few long gaps from stretching the usual step. Equal times don't count as a
// step.
double usualStep(const std::vector<double>& times) {
    std::vector<double> steps;
    for (std::size_t row = 1; row < times.size(); ++row)
        if (times[row] > times[row - 1]) steps.push_back(times[row] - times[row - 1]);
    return vmqmisc::medianOf(std::move(steps));
}

/// The spans of which rows tell; none when there is no step between them.
std::vector<Interval> coveredSpans(const std::vector<double>& times) {
    const double reach = 2 * usualStep(times);
    std::vector<Interval> spans;
    for (const double time : times)
        if (!spans.empty() && time - spans.back().stop <= std::max(longestLoss, reach))
            spans.back().stop = time;
        else
            spans.push_back({time, time});
    // Widened after joining, so that the reach doesn't help to bridge a gap. With steps of 8 s the
    // reach is 16 s, and a gap of 70 s leaves 38 s uncovered.
    for (Interval& span : spans) span = {span.start - reach, span.stop + reach};
    return spans;
}

}  // namespace

std::vector<double> zqlivetime::goodSeconds(const std::vector<Interval>& good,
                                            const std::vector<double>& times) {
    constexpr double forever = std::numeric_limits<double>::infinity();
    std::vector<double> seconds(times.size());
    // Moves only forward, as both lists rise. An interval across several rows stays first until a
    // row starts at or behind its stop.
    auto first = good.begin();
    for (std::size_t row = 0; row < times.size(); ++row) {
        // With rows at 0 and 10, good time from -5 to 25 gives 15 s to the first and 15 s to the
        // second.
        const Interval span{row == 0 ? -forever : times[row],
                            row + 1 < times.size() ? times[row + 1] : forever};
        while (first != good.end() && first->stop <= span.start) ++first;
        for (auto interval = first; interval != good.end() && interval->start < span.stop;
             ++interval)
            seconds[row] += intervals::overlap(*interval, span);
    }
    return seconds;
}

std::optional<Interval> zqlivetime::withoutRows(const std::vector<Interval>& good,
                                                const std::vector<double>& times) {
    const std::vector<Interval> covered = coveredSpans(times);
    for (const Interval& interval : good)
        if (const auto missing = intervals::gaps(covered, interval); !missing.empty())
            return missing.front();
    return std::nullopt;
}
