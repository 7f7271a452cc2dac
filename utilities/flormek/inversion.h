#pragma once

#include <optional>
#include <vector>

#include "arithmetic/intervals.h"

namespace flormek {

/// The intervals between the given ones, and where start and stop are given, also those from start
/// to the first and from the last to stop. The margin stays clear on both sides of each given one.
/// None begins before time 0.
std::vector<intervals::Interval> inverted(std::vector<intervals::Interval> given,
                                          std::optional<double> start, std::optional<double> stop,
                                          double margin);

}  // namespace flormek
