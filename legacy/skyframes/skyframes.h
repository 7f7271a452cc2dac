/// Directions on the sky, and the frames of older maps: equators of the FK4 system, and galactic
/// coordinates.
#pragma once

#include "arithmetic/rotation.h"

namespace skyframes {

// Angles are degrees; a longitude may also be a right ascension.

vector3::Vector direction(double longitude, double latitude);
/// From 0 up to but not including 360. The vector may have any length.
double longitude(const vector3::Vector& direction);
double latitude(const vector3::Vector& direction);

/// Rz(a) Rx(b) Rz(c), where Rz and Rx turn a direction about its axes z and x. In radians.
rotation::Matrix eulerTurn(double a, double b, double c);

/// From galactic directions to the equator of 1950.
const rotation::Matrix& galacticTo1950();

/// From the mean equator of one year to that of another.
rotation::Matrix precession(double fromYear, double toYear);

}  // namespace skyframes
