#pragma once

#include <optional>
#include <vector>

#include "arithmetic/intervals.h"

namespace flormek {

/// The intervals between the given ones, from start on and up to stop where these are given. The
/// margin stays clear on both sides of each given one. None begins before time 0.
std::vector<intervals::Interval> inverted(std::vector<intervals::Interval> given,
                                          std::optional<double> start, std::optional<double> stop,
                                          double margin);

}  // namespace flormek
