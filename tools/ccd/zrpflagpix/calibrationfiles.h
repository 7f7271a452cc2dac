/// The calibration files that tell which pixels are special.
#pragma once

#include <string>

#include "pixarray.h"
#include "pixelstatusmap.h"
#include "qorfits.h"

namespace zrpflagpixlib {

/// The bad pixels and columns in force at tstart.
PixArray loadBadPix(const std::string& fileName, double tstart);
/// The hot pixels seen within a day of the observation.
PixArray loadHotPix(const std::string& fileName, double tstart, double tstop);
/// The flickering pixels that started to flicker during the observation.
PixArray loadPix(const std::string& fileName, double tstart, double tstop);

/// Marks the calibration sources and the boundaries of CCDs and segments, with the neighbours of
/// these boundaries up to the given distance.
void copyMaskArray(const std::string& fileName, int distance, PixelStatusMap& map);

}  // namespace zrpflagpixlib
