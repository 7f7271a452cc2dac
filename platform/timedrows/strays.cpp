#include "strays.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "libvuq_2.9/parameters.h"
#include "text/formatted.h"

namespace {

using Rows = std::vector<std::size_t>;

/// More of them side by side aren't damage, but a part of the table that came late.
constexpr std::size_t longestDamage = 10;
/// At most one row in so many may be damaged.
constexpr std::size_t rowsForOneStray = 10;

Rows rowsWithTime(const std::vector<double>& times) {
    Rows rows;
    rows.reserve(times.size());
    for (std::size_t row = 0; row < times.size(); ++row)
        if (std::isfinite(times[row])) rows.push_back(row);
    return rows;
}

std::size_t countFalls(const Rows& rows, const std::vector<double>& times) {
    std::size_t falls = 0;
    for (std::size_t i = 1; i < rows.size(); ++i) falls += times[rows[i]] < times[rows[i - 1]];
    return falls;
}

/// The most rows whose times never fall.
Rows longestRise(const Rows& rows, const std::vector<double>& times) {
    // For each length, the row at which a rise of that length ends earliest, and for each row the
    // one before it in its rise.
    Rows ends, before(times.size());
    const auto timeOf = [&](std::size_t row) { return times[row]; };
    for (const std::size_t row : rows) {
        const auto end = std::ranges::upper_bound(ends, times[row], {}, timeOf);
        if (end != ends.begin()) before[row] = end[-1];
        if (end == ends.end())
            ends.push_back(row);
        else
            *end = row;
    }
    for (std::size_t i = ends.size(); i-- > 1;) ends[i - 1] = before[ends[i]];
    return ends;
}

/// Those rows that aren't among the ordered ones, but for parts that came late.
Rows damagedRows(const Rows& rows, const Rows& ordered) {
    Rows damaged;
    auto next = rows.begin();
    const auto passUpTo = [&](Rows::const_iterator end) {
        if (std::size_t(end - next) <= longestDamage) damaged.insert(damaged.end(), next, end);
        next = end;
    };
    for (const std::size_t row : ordered) {
        passUpTo(std::find(next, rows.end(), row));
        ++next;
    }
    passUpTo(rows.end());
    return damaged;
}

/// Those of the rows with a time that are to be passed over; tells the first one.
Rows strayRows(const Rows& rows, const std::vector<double>& times, const std::string& file) {
    if (countFalls(rows, times) == 0) return {};
    const Rows strays = damagedRows(rows, longestRise(rows, times));
    if (strays.empty() || strays.size() * rowsForOneStray > rows.size()) return {};
    vuq::warnOnce(text::formatted(
        "%s: row %zu is left out, as its time is out of the order of all others%s", file.c_str(),
        strays[0] + 1,
        strays.size() > 1 ? text::formatted(" (the first of %zu such rows)", strays.size()).c_str()
                          : ""));
    return strays;
}

}  // namespace

std::vector<bool> timedrows::findStrays(const std::vector<double>& times, const std::string& file) {
    std::vector<bool> isStray(times.size());
    for (const std::size_t row : strayRows(rowsWithTime(times), times, file)) isStray[row] = true;
    return isStray;
}

std::vector<std::size_t> timedrows::sortRows(const std::vector<double>& times,
                                             const std::string& file, const std::string& column) {
    Rows rows = rowsWithTime(times);
    if (const Rows strays = strayRows(rows, times, file); !strays.empty())
        std::erase_if(rows,
                      [&](std::size_t row) { return std::ranges::binary_search(strays, row); });
    const std::size_t falls = countFalls(rows, times);
    if (falls * rowsForOneStray > rows.size())
        throw std::runtime_error(file + ": the rows aren't in the order of " + column);
    if (falls > 0) std::ranges::stable_sort(rows, {}, [&](std::size_t row) { return times[row]; });
    return rows;
}
