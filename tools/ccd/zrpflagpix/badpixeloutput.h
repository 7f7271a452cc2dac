#pragma once

#include "badpixelimage.h"
#include "parameters.h"
#include "qorfits.h"

namespace zrpflagpixlib {

/// Which CCDs the events' DETNAM keyword names. Throws for another detector.
CcdSelection includedCcds(qorfits::FilePtr events, const Params& par);

/// Draws the pixels of the calibration mask into the empty image file; in debug mode the status
/// words of each included CCD follow.
void writeBadPixelImage(const std::string& maskFile, const CcdSelection& included,
                        const PixelStatusMap& map, StatusWord badStatusMask,
                        qorfits::FilePtr imageFile);

}  // namespace zrpflagpixlib
