#include "livetime.h"

#include <algorithm>
#include <cmath>
#include <limits>

double zqlivetime::liveTime(const std::vector<intervals::Interval>& good,
                            const std::vector<double>& times, const std::vector<double>& shares) {
    double sum = 0;
    auto first = good.begin();
    for (std::size_t row = 0; row < times.size(); ++row) {
        if (std::isnan(times[row]) || std::isnan(shares[row])) continue;
        const auto next = std::find_if(times.begin() + long(row) + 1, times.end(),
                                       [](double time) { return !std::isnan(time); });
        const double end = next != times.end() ? *next : std::numeric_limits<double>::infinity();
        while (first != good.end() && first->stop <= times[row]) ++first;
        for (auto interval = first; interval != good.end() && interval->start < end; ++interval)
            sum += shares[row] * intervals::overlap(*interval, {times[row], end});
    }
    return sum;
}
