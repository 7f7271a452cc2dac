#pragma once

#include <vector>

#include "arithmetic/intervals.h"

namespace vorstelg {

/// The times of each run of good rows, from its first to its last. It also covers these parts of
/// the steps to the rows before and behind it. Runs without a length are left out, and so are rows
/// whose time is NaN.
std::vector<intervals::Interval> goodRuns(std::vector<double> times, std::vector<char> isGood,
                                          double partBefore, double partBehind);

}  // namespace vorstelg
