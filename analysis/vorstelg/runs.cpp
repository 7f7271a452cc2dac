/*
 * Turns a flag for each row into time intervals: one pass finds the runs of good rows and widens
 * each into the steps around it. Both lists need the same length.
 */
#include "runs.h"

#include <algorithm>
#include <cmath>

namespace {

/// 0 for less than two rows.
double shortestStep(const std::vector<double>& times) {
    // Infinity gives way to the first real step.
    double shortest = times.size() < 2 ? 0 : HUGE_VAL;
    for (std::size_t row = 1; row < times.size(); ++row)
        shortest = std::min(shortest, times[row] - times[row - 1]);
    return shortest;
}

}  // namespace

std::vector<intervals::Interval> vorstelg::goodRuns(const std::vector<double>& times,
                                                    const std::vector<char>& isGood,
                                                    double partBefore, double partBehind,
                                                    const intervals::Interval& told) {
    const double outside = shortestStep(times);
    // The step that ends at this row. Row 0 and the place behind the last row have none, so the
    // shortest stands in.
    const auto stepTo = [&](std::size_t row) {
        return row == 0 || row == times.size() ? outside : times[row] - times[row - 1];
    };
    std::vector<intervals::Interval> runs;
    for (std::size_t row = 0, next = 0; row < times.size(); row = next) {
        next = row + 1;
        if (!isGood[row]) continue;
        while (next < times.size() && isGood[next]) ++next;
        // The limits never cut into the rows' own range, even where the told span is narrower.
        const intervals::Interval run{
            std::max(times[row] - partBefore * stepTo(row), std::min(told.start, times.front())),
            std::min(times[next - 1] + partBehind * stepTo(next),
                     std::max(told.stop, times.back()))};
        if (run.start < run.stop) runs.push_back(run);
    }
    return runs;
}
