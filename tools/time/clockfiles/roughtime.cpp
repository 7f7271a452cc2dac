/*
 * Finds a plausible first time by comparing the first few finite ones with their median.
 */
#include "roughtime.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace clockfiles {

std::optional<double> firstRoughTime(qorfits::FilePtr table, const std::string& column) {
    constexpr size_t enough = 5;
    constexpr double day = 86400;  // s
    double time = 0;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, column, time);
    std::vector<double> times;
    for (qorfits::firstRow(table); qorfits::readOK(table) && times.size() < enough;
         qorfits::nextRow(table)) {
        qorfits::readRow(table);
        if (std::isfinite(time)) times.push_back(time);
    }
    if (times.empty()) return std::nullopt;
    std::vector<double> sorted = times;
    std::ranges::sort(sorted);
    const double middle = sorted[sorted.size() / 2];
    // The middle element is itself in times, so a match always exists. For 9e9, 100, 101, 102 and
    // 103 the middle is 102, so 9e9 is passed over and 100 returned.
    return *std::ranges::find_if(times, [&](double t) { return std::abs(t - middle) < day; });
}

}  // namespace clockfiles
