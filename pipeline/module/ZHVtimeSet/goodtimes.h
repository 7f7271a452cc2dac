#pragma once

#include <vector>

#include "arithmetic/intervals.h"

namespace zhvtimes {

/// The times without gaps longer than the tolerance. Times are sorted; those of exactly 0 are of
/// events without one.
std::vector<intervals::Interval> goodTimes(const std::vector<double>& times, double tolerance);

}  // namespace zhvtimes
