/// The time of an observation, in bins during which the detector keeps its place.
#pragma once

#include <cstddef>
#include <vector>

#include "arithmetic/intervals.h"

namespace jvdrspeffimg {

struct GoodTime {
    intervals::Interval time;    ///< s
    std::size_t offAxisBin = 0;  ///< in which the source was meanwhile
};

/// Coordinates are RAW pixels.
struct TimeBin {
    double time = 0;                      ///< s
    double axisx = 0, axisy = 0;          ///< where the optical axis met the detector
    double deltarawx = 0, deltarawy = 0;  ///< to be added to RAW, before it is turned
    double sinangle = 0, cosangle = 1;
    double exposure = 0;  ///< s; 0 outside the good times
};

/// A bin in the middle of each good time, with the optical axis at its nominal place.
std::vector<TimeBin> binsOfGoodTimes(const std::vector<GoodTime>& goodTimes, double axisx,
                                     double axisy);

/// Shares each good time among the bins inside it: a bin gets what is nearest to its own time. They
/// must be in time order.
/// Returns the bins of each of the off-axis bins; one on the edge of two good times counts twice.
std::vector<std::vector<std::size_t>> shareGoodTimes(const std::vector<GoodTime>& goodTimes,
                                                     std::size_t offAxisBins,
                                                     std::vector<TimeBin>& bins);

}  // namespace jvdrspeffimg
