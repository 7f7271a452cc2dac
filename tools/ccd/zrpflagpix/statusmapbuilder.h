#pragma once

#include "parameters.h"
#include "pixelstatusmap.h"
#include "qorfits.h"

namespace zrpflagpixlib {

/// Applies every rule for which the header of the event table and the parameters say enough. Names
/// of calibration files that were looked up replace the parameters' values.
void buildStatusMap(qorfits::FilePtr events, Params& par, PixelStatusMap& map);

}  // namespace zrpflagpixlib
