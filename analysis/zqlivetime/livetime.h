#pragma once

#include <vector>

#include "arithmetic/intervals.h"

namespace zqlivetime {

/// Seconds in which the detectors were ready for events: each share holds from its time to the
/// next, and the last one on. Times rise, or are NaN for rows that don't count, and good intervals
/// are merged.
double liveTime(const std::vector<intervals::Interval>& good, const std::vector<double>& times,
                const std::vector<double>& shares);

}  // namespace zqlivetime
