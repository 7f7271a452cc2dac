/*
 * Brings rows of several tables together by whole steps of time. rowsInside orders a table's rows
 * by step, findTwins relies on that order to find equal steps side by side, and RisingSearch goes
 * through such a list once.
 */
#include "matching.h"

#include <algorithm>

namespace quenlor {

std::vector<long> rowsInside(const std::vector<double>& times, const Window& window,
                             const Steps& steps) {
    // The window's ends become steps too, so with steps of 1 s a row at 99.5 counts for a window
    // from 99.8.
    const double first = steps.at(window.first), last = steps.at(window.last);
    const auto stepOf = [&](long row) { return steps.at(times[row - 1]); };
    std::vector<long> rows;
    rows.reserve(times.size());
    for (long row = 1; row <= std::ssize(times); ++row)
        if (const double step = stepOf(row); step >= first && step <= last) rows.push_back(row);
    if (!std::ranges::is_sorted(rows, {}, stepOf)) std::ranges::stable_sort(rows, {}, stepOf);
    return rows;
}

std::optional<std::string> findTwins(const std::vector<double>& times,
                                     const std::vector<long>& rows, const Steps& steps) {
    const auto twin =
        std::ranges::adjacent_find(rows, {}, [&](long row) { return steps.at(times[row - 1]); });
    if (twin == rows.end()) return std::nullopt;
    return "row " + std::to_string(twin[1]) + " is of the same time as row " +
           std::to_string(*twin);
}

std::optional<long> RisingSearch::rowAt(double step) {
    for (; next_ != end_; ++next_) {
        const double found = steps_.at(times_[*next_ - 1]);
        // The row stays for a later call: in a list with steps 5 and 7, asking for 6 gives none,
        // and then 7 gives its row.
        if (found > step) break;
        if (found == step) return *next_++;
    }
    return std::nullopt;
}

}  // namespace quenlor
