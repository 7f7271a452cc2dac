/// Positions, directions and angles of the ray-trace tool. Its frame: z along the optical axis, the
/// focal plane at z = 0, photons travel towards smaller z; azimuths rise from +x towards +y.
/// Lengths are in mm, angles in radians.
#pragma once

#include <vector>

#include "arithmetic/vector3.h"

namespace model {

// Types of their own, so that none is taken for the other.
struct CartesianCoord : vector3::Vector {};
/// A unit vector.
struct DirectionVector : vector3::Vector {};

using vector1Ddbl = std::vector<double>;
using vector2Ddbl = std::vector<vector1Ddbl>;
using vector3Ddbl = std::vector<vector2Ddbl>;
using vector2Dint = std::vector<std::vector<int>>;

// All angles of the tool, and the tables that it reads, come from a pi of single precision.
inline constexpr double singlePi = 3.1415927410125732;
/// Barely below 2 singlePi.
inline constexpr double fullTurn = 6.283185482025146;
inline constexpr double singleRadiansPerDegree = singlePi / 180;
inline constexpr double singleRadiansPerArcmin = singlePi / 10800;
inline constexpr double singleRadiansPerArcsec = singlePi / 648000;

}  // namespace model
