/// The frames of older sky maps: equators of the FK4 system, and galactic coordinates.
#pragma once

#include "arithmetic/rotation.h"

namespace skyframes {

/// Rz(a) Rx(b) Rz(c), where Rz and Rx turn a direction about its axes z and x. In radians.
rotation::Matrix eulerTurn(double a, double b, double c);

/// From galactic directions to the equator of 1950.
const rotation::Matrix& galacticTo1950();

/// From the mean equator of one year to that of another.
rotation::Matrix precession(double fromYear, double toYear);

}  // namespace skyframes
