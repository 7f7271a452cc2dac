#include "epochs.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "timedrows/rowinforce.h"

using timedrows::rowInForce;

namespace ccdcalibrationtable {
namespace {

std::optional<Rows> rowsAround(std::optional<std::size_t> row, const std::vector<double>& times) {
    if (!row) return std::nullopt;
    Rows rows{*row, *row + 1};
    while (rows.first > 0 && times[rows.first - 1] == times[*row]) --rows.first;
    while (rows.end < times.size() && times[rows.end] == times[*row]) ++rows.end;
    return rows;
}

}  // namespace

std::optional<Rows> epochBefore(const std::vector<double>& times, double time) {
    const auto earlier = rowInForce(times, std::nextafter(time, -HUGE_VAL));
    return rowsAround(earlier ? earlier : rowInForce(times, time), times);
}

std::optional<Rows> epochAt(const std::vector<double>& times, double time) {
    // Comparisons pass over NaN.
    const double earliest = std::accumulate(times.begin(), times.end(), HUGE_VAL,
                                            [](double a, double b) { return std::fmin(a, b); });
    return rowsAround(rowInForce(times, std::max(time, earliest)), times);
}

}  // namespace ccdcalibrationtable
