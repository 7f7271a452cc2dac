#include "matching.h"

#include <algorithm>
#include <cmath>

namespace quenlor {

std::vector<TimedRow> rowsInside(const std::vector<double>& times, const Window& window) {
    std::vector<TimedRow> rows;
    rows.reserve(times.size());
    for (std::size_t i = 0; i < times.size(); ++i) {
        const double second = std::trunc(times[i]);
        if (second >= static_cast<double>(window.first) &&
            second <= static_cast<double>(window.last))
            rows.push_back({static_cast<long long>(second), static_cast<long>(i) + 1});
    }
    if (!std::ranges::is_sorted(rows, {}, &TimedRow::time))
        std::ranges::stable_sort(rows, {}, &TimedRow::time);
    const auto twin = std::ranges::adjacent_find(rows, {}, &TimedRow::time);
    if (twin != rows.end())
        throw std::runtime_error("row " + std::to_string(twin[1].row) +
                                 " is of the same second as row " + std::to_string(twin->row));
    return rows;
}

std::optional<long> RisingSearch::rowAt(long long time) {
    while (next_ != end_ && next_->time < time) ++next_;
    if (next_ == end_ || next_->time != time) return std::nullopt;
    return next_->row;
}

}  // namespace quenlor
