/// The calibration files that tell which pixels are special.
#pragma once

#include <string>

#include "pixarray.h"
#include "pixelstatusmap.h"
#include "qorfits.h"

namespace zrpflagpixlib {

// Times must count from the same date as those of the events, whose header tells when the
// observation was.

/// The bad pixels and columns in force when it began.
PixArray loadBadPix(const std::string& fileName, qorfits::FilePtr events);
/// The hot pixels seen within a day of it.
PixArray loadHotPix(const std::string& fileName, qorfits::FilePtr events);
/// The flickering pixels that started to flicker during it.
PixArray loadPix(const std::string& fileName, qorfits::FilePtr events);

/// Marks the calibration sources and the boundaries of CCDs and segments, with the neighbours of
/// these boundaries up to the given distance.
void copyMaskArray(const std::string& fileName, int distance, PixelStatusMap& map);

}  // namespace zrpflagpixlib
