#include "runs.h"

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

}  // namespace

std::vector<intervals::Interval> vorstelg::goodRuns(std::vector<double> times,
                                                    std::vector<char> isGood, double partBefore,
                                                    double partBehind) {
    dropWithoutTime(times, isGood);
    std::vector<intervals::Interval> runs;
    for (std::size_t row = 0, next = 0; row < times.size(); row = next) {
        next = row + 1;
        if (!isGood[row]) continue;
        while (next < times.size() && isGood[next]) ++next;
        intervals::Interval run{times[row], times[next - 1]};
        if (row > 0) run.start -= partBefore * (times[row] - times[row - 1]);
        if (next < times.size()) run.stop += partBehind * (times[next] - times[next - 1]);
        if (run.start < run.stop) runs.push_back(run);
    }
    return runs;
}
