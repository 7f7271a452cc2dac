#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace vmqmisc {

/// NaN for no values. Values that are NaN stand behind the others.
inline double medianOf(std::vector<double> values) {
    if (values.empty()) return std::numeric_limits<double>::quiet_NaN();
    std::ranges::sort(
        values, [](double a, double b) { return a < b || (std::isnan(b) && !std::isnan(a)); });
    const std::size_t middle = values.size() / 2;
    return values.size() % 2 ? values[middle] : 0.5 * (values[middle - 1] + values[middle]);
}

}  // namespace vmqmisc
