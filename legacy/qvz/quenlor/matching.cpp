#include "matching.h"

#include <algorithm>
#include <cmath>

namespace quenlor {

std::vector<RowPlace> rowsInside(const std::vector<double>& times, const Window& window,
                                 double stepLength) {
    // What begins a step may be rounded down.
    constexpr double rounding = 1e-4;
    const auto stepAt = [&](double time) { return std::trunc(time / stepLength + rounding); };
    const double first = stepAt(window.first), last = stepAt(window.last);
    std::vector<RowPlace> rows;
    rows.reserve(times.size());
    for (long row = 1; row <= std::ssize(times); ++row) {
        const double step = stepAt(times[row - 1]);
        if (step >= first && step <= last) rows.push_back({static_cast<long long>(step), row});
    }
    if (!std::ranges::is_sorted(rows, {}, &RowPlace::step))
        std::ranges::stable_sort(rows, {}, &RowPlace::step);
    return rows;
}

std::optional<std::string> findTwins(const std::vector<RowPlace>& rows) {
    const auto twin = std::ranges::adjacent_find(rows, {}, &RowPlace::step);
    if (twin == rows.end()) return std::nullopt;
    return "row " + std::to_string(twin[1].row) + " is of the same time as row " +
           std::to_string(twin->row);
}

std::optional<long> RisingSearch::rowAt(long long step) {
    while (next_ != end_ && next_->step < step) ++next_;
    if (next_ == end_ || next_->step != step) return std::nullopt;
    return next_->row;
}

}  // namespace quenlor
