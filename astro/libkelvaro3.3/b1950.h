#pragma once

#include "atrotation.h"

namespace kelvaro {

inline constexpr double mjdB1950 = 33281.923;

/// Takes a vector of the mean equator and equinox of B1950 to J2000. Made on the first call.
const AtRotMat& fromB1950();

}  // namespace kelvaro
