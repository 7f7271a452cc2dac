/*
 * Picks the time of the epoch in force from unsorted times, as a value that occurs in the list, so
 * callers can find its rows by equality.
 */
#include "epochs.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "timedrows/rowinforce.h"

namespace ccdcalibrationtable {
namespace {

std::optional<double> latest(const std::vector<double>& times, double time) {
    const auto row = timedrows::rowInForce(times, time);
    return row ? std::optional(times[*row]) : std::nullopt;
}

}  // namespace

std::optional<double> epochBefore(const std::vector<double>& times, double time) {
    // The next smaller double makes the search strict: for times 0 and 100 and an observation at
    // 100, the result is 0. With 100 alone, the second search finds it.
    const auto earlier = latest(times, std::nextafter(time, -HUGE_VAL));
    return earlier ? earlier : latest(times, time);
}

std::optional<double> epochAt(const std::vector<double>& times, double time) {
    // Comparisons pass over NaN.
    const double earliest = std::accumulate(times.begin(), times.end(), HUGE_VAL,
                                            [](double a, double b) { return std::fmin(a, b); });
    // For times 50 and 80 and a time of 20, the search is made at 50.
    return latest(times, std::max(time, earliest));
}

}  // namespace ccdcalibrationtable
