#pragma once

#include <memory>
#include <string>

#include "ccdcalibrationtable/observation.h"
#include "libqorfits_1.0/openfile.h"

namespace zrprmf {

/// Where on the detector the events of a spectrum were counted.
struct WeightMap {
    ccdcalibrationtable::Observation observation;
    qorfits::Img2d<double> counts;     ///< rows of pixels
    long long lowerX = 0, lowerY = 0;  ///< the map's corners, in detector pixels
    long long upperX = 0, upperY = 0;
    long long rebin = 0;  ///< detector pixels that a pixel of the map spans in each direction
    std::shared_ptr<qorfits::OpenFile> file = {};  ///< that the observation was read from
};

/// Reads the map of a spectrum file.
WeightMap readWeightMap(const std::string& infile);

}  // namespace zrprmf
