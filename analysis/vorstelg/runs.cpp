#include "runs.h"

#include <algorithm>
#include <cmath>

namespace {

void dropWithoutTime(std::vector<double>& times, std::vector<char>& isGood) {
    std::size_t kept = 0;
    for (std::size_t row = 0; row < times.size(); ++row) {
        if (std::isnan(times[row])) continue;
        times[kept] = times[row];
        isGood[kept++] = isGood[row];
    }
    times.resize(kept);
}

/// The step that ends at a row, or behind the last one.
double stepTo(std::size_t row, const std::vector<double>& times) {
    if (times.size() < 2) return 0;
    const std::size_t end = std::clamp<std::size_t>(row, 1, times.size() - 1);
    return times[end] - times[end - 1];
}

}  // namespace

std::vector<intervals::Interval> vorstelg::goodRuns(std::vector<double> times,
                                                    std::vector<char> isGood, double partBefore,
                                                    double partBehind,
                                                    const intervals::Interval& told) {
    dropWithoutTime(times, isGood);
    std::vector<intervals::Interval> runs;
    for (std::size_t row = 0, next = 0; row < times.size(); row = next) {
        next = row + 1;
        if (!isGood[row]) continue;
        while (next < times.size() && isGood[next]) ++next;
        const intervals::Interval run{std::max(times[row] - partBefore * stepTo(row, times),
                                               std::min(told.start, times.front())),
                                      std::min(times[next - 1] + partBehind * stepTo(next, times),
                                               std::max(told.stop, times.back()))};
        if (run.start < run.stop) runs.push_back(run);
    }
    return runs;
}
