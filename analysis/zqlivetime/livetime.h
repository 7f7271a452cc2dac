#pragma once

#include <optional>
#include <vector>

#include "arithmetic/intervals.h"

namespace zqlivetime {

// Good intervals are merged, and the times are those of the housekeeping's rows, which rise.

/// The good seconds for which each row tells: those up to the next row, and for the first one also
/// those before it.
std::vector<double> goodSeconds(const std::vector<intervals::Interval>& good,
                                const std::vector<double>& times);

/// The first good time of which the rows tell nothing. They reach two of their usual steps beyond
/// their ends, and over the minute that telemetry may lose.
std::optional<intervals::Interval> withoutRows(const std::vector<intervals::Interval>& good,
                                               const std::vector<double>& times);

}  // namespace zqlivetime
