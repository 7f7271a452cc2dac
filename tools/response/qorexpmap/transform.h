/// The way from the detector to the coordinates of the image.
#pragma once

#include <string>

#include "attitude.h"
#include "keywordvalues.h"
#include "trasv.h"

namespace qorexpmap {

enum class StopSystem { det, foc, sky };

/// The parameter stopsys, in any case.
StopSystem findStopSystem(const std::string& stopsys);

/// From DET pixels to those of FOC or SKY; exposure is where the satellite pointed meanwhile.
XFORM2D computeXform2dDetToFocOrSky(StopSystem system, const KeywordValues& values,
                                    const Pointing& exposure);

}  // namespace qorexpmap
