#pragma once

#include <vector>

namespace zhvtimes {

struct Interval {
    double start, stop;
};

/// The times without gaps longer than the tolerance. Times are sorted; those of exactly 0 are of
/// events without one.
std::vector<Interval> goodTimes(const std::vector<double>& times, double tolerance);

}  // namespace zhvtimes
