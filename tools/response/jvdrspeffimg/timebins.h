/// The time of an observation, in bins during which the detector keeps its place.
#pragma once

#include <vector>

#include "arithmetic/intervals.h"

namespace jvdrspeffimg {

/// When the source was in each off-axis bin, s.
using GoodTimes = std::vector<std::vector<intervals::Interval>>;

/// Coordinates are RAW pixels.
struct TimeBin {
    double time = 0;                      ///< s
    double axisx = 0, axisy = 0;          ///< where the optical axis met the detector
    double deltarawx = 0, deltarawy = 0;  ///< to be added to RAW, before it is turned
    double sinangle = 0, cosangle = 1;
    double exposure = 0;  ///< s, in the good times
};

/// A bin in the middle of each good time, with the optical axis at its nominal place.
std::vector<TimeBin> binsOfGoodTimes(const GoodTimes& goodTimes, double axisx, double axisy);

// What each off-axis bin has of the bins, which must be in time order. Each gets the exposure of
// the good time that is nearest to its own time:

/// The bins whose own time lies in the good times.
std::vector<std::vector<TimeBin>> binsInside(const GoodTimes& goodTimes,
                                             const std::vector<TimeBin>& bins);
/// Here all good times count: a bin whose own time lies outside has what reaches into them.
std::vector<std::vector<TimeBin>> binsAround(const GoodTimes& goodTimes,
                                             const std::vector<TimeBin>& bins);

}  // namespace jvdrspeffimg
