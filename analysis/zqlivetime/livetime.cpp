#include "livetime.h"

#include <cmath>
#include <limits>

double zqlivetime::liveTime(const std::vector<intervals::Interval>& good,
                            const std::vector<double>& times, const std::vector<double>& shares) {
    double sum = 0;
    auto first = good.begin();
    for (std::size_t row = 0; row < times.size(); ++row) {
        const double end =
            row + 1 < times.size() ? times[row + 1] : std::numeric_limits<double>::infinity();
        while (first != good.end() && first->stop <= times[row]) ++first;
        if (std::isnan(shares[row])) continue;
        for (auto interval = first; interval != good.end() && interval->start < end; ++interval)
            sum += shares[row] * intervals::overlap(*interval, {times[row], end});
    }
    return sum;
}
