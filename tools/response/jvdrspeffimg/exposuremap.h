#pragma once

#include <string>
#include <vector>

#include "coordinates.h"
#include "parameters.h"
#include "qorfits.h"
#include "rawgrid.h"
#include "timebins.h"

namespace jvdrspeffimg {

/// What an exposure map of the imager tells.
struct ExposureMap {
    qorfits::FilePtr file = nullptr;
    std::vector<double> fractions;  ///< of the time, in each off-axis bin
    GoodTimes goodTimes;
    CRKeywords crkeys;
    RawGrid raw;
    // For a response alone:
    std::string detnam = "";
    double tstart = 0;  ///< s
};

/// Opens the map, which stays open.
void readExposureMap(const Par& par, ExposureMap& map);

/// When the detector was where, in time order: by the metrology files or, without them, in the
/// middle of each good time.
std::vector<TimeBin> readTimeBins(const Par& par, const ExposureMap& map);

}  // namespace jvdrspeffimg
