/// Positions, directions and angles of the ray-trace tool. Its frame: z along the optical axis, the
/// focal plane at z = 0, photons travel towards smaller z; azimuths rise from +x towards +y.
/// Lengths are in mm, angles in radians.
#pragma once

#include <vector>

namespace model {

struct CartesianCoord {
    double x = 0, y = 0, z = 0;
};

/// A unit vector.
struct DirectionVector {
    double x = 0, y = 0, z = 0;
};

using vector1Ddbl = std::vector<double>;
using vector2Ddbl = std::vector<vector1Ddbl>;
using vector3Ddbl = std::vector<vector2Ddbl>;
using vector2Dint = std::vector<std::vector<int>>;

// All angles of the tool, and the tables that it reads, come from a pi of single precision.
inline constexpr double singlePi = 3.1415927410125732;
/// Barely below 2 singlePi.
inline constexpr double fullTurn = 6.283185482025146;
inline constexpr double radiansPerDegree = singlePi / 180;
inline constexpr double radiansPerArcmin = singlePi / 10800;
inline constexpr double radiansPerArcsec = singlePi / 648000;

}  // namespace model
