/// Between directions of the sky and places on the detector.
#pragma once

#include <array>
#include <optional>

#include "arithmetic/vector3.h"

namespace quicklook {

/// z-y-z angles of the satellite, in degrees.
using EulerAngles = std::array<double, 3>;

struct SkyDirection {
    double ra, dec;  ///< degrees
};
/// From the optical axis, in the unit of the focal length.
struct DetectorPlace {
    double x, y;
};

// The coordinates of a vector in a frame that is turned by an angle in degrees.
vector3::Vector turnAroundZ(const vector3::Vector& v, double angle);
vector3::Vector turnAroundY(const vector3::Vector& v, double angle);

/// Nothing for a direction behind the detector.
std::optional<DetectorPlace> placeOf(const SkyDirection& direction, const EulerAngles& euler,
                                     double focalLength);
SkyDirection directionOf(const DetectorPlace& place, const EulerAngles& euler, double focalLength);

/// How steep a line rises, in degrees.
float segmentAngle(float x1, float y1, float x2, float y2);

struct Window {
    double xmin, xmax, ymin, ymax;
};

/// The directions of the window's corners, its sides' middles and its centre: three rows of three.
using Border = std::array<SkyDirection, 9>;
Border borderOf(const Window& window, const EulerAngles& euler, double focalLength);

/// The part of the sky that the border encloses. ramin is below 0 where it holds the 0 of right
/// ascension; around a pole the range is the whole circle.
struct SkyRange {
    double ramin, ramax, decmin, decmax;
};
SkyRange rangeOf(const Border& border);

}  // namespace quicklook
