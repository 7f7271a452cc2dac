#include "matching.h"

#include <algorithm>
#include <cmath>

namespace quenlor {

std::vector<long> rowsInside(const std::vector<double>& times, const Window& window) {
    const auto secondOf = [&](long row) { return std::trunc(times[row - 1]); };
    std::vector<long> rows;
    rows.reserve(times.size());
    for (long row = 1; row <= std::ssize(times); ++row)
        if (secondOf(row) >= static_cast<double>(window.first) &&
            secondOf(row) <= static_cast<double>(window.last))
            rows.push_back(row);
    if (!std::ranges::is_sorted(rows, {}, secondOf)) std::ranges::stable_sort(rows, {}, secondOf);
    const auto twin = std::ranges::adjacent_find(rows, {}, secondOf);
    if (twin != rows.end())
        throw std::runtime_error("row " + std::to_string(twin[1]) +
                                 " is of the same second as row " + std::to_string(*twin));
    return rows;
}

std::optional<long> RisingSearch::rowAt(long long second) {
    const auto nextSecond = [&] { return static_cast<long long>(times_[*next_ - 1]); };
    while (next_ != end_ && nextSecond() < second) ++next_;
    if (next_ == end_ || nextSecond() != second) return std::nullopt;
    return *next_;
}

}  // namespace quenlor
