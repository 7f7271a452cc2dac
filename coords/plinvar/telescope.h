/// Coordinates about the optical axis, and the pixels of the system that holds it.
#pragma once

#include "coordchain/chain.h"

namespace plinvar {

// Polar: arcminutes from the axis and degrees around it, from 0 to 360. Null where there is no such
// place. The definition must have a SKY system, whose step tells the focal length.
coordchain::Position polarToPixel(const TELDEF2& teldef, const coordchain::Position& polar);
coordchain::Position pixelToPolar(const TELDEF2& teldef, const coordchain::Position& pixel);

/// From pixels to mm from the axis.
XFORM2D pixelToMillimetres(const TELDEF2& teldef);

}  // namespace plinvar
