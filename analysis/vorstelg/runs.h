#pragma once

#include <vector>

#include "arithmetic/intervals.h"

namespace vorstelg {

/// The times of each run of good rows, from its first to its last. It also covers these parts of
/// the steps to the rows before and behind it. The first and the last row have such a step, too, as
/// long as the shortest, but not beyond the time of which the table tells. Runs without a length
/// are left out. Times never fall.
std::vector<intervals::Interval> goodRuns(const std::vector<double>& times,
                                          const std::vector<char>& isGood, double partBefore,
                                          double partBehind, const intervals::Interval& told);

}  // namespace vorstelg
