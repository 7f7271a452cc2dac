/// Directions, points on a photon's line, and changes of frame.
#pragma once

#include <iosfwd>

#include "telescope.h"
#include "vectors.h"

namespace model {

struct PolarPosition {
    double radius = 0;   ///< distance from the z axis
    double azimuth = 0;  ///< from 0 up to, but not including, fullTurn; 0 on the axis
};
PolarPosition getRadiusAndAzimuth(double x, double y);
/// Whether an azimuth lies in the arc of that width from the start on, also across azimuth 0. turn
/// is the full turn in their unit.
bool isInArc(double azimuth, double start, double width, double turn);

/// How far along a direction the plane at z lies, negative for one behind the start; 0 when the
/// direction doesn't cross it.
double distanceToZPlane(const CartesianCoord& start, const DirectionVector& direction, double z);
CartesianCoord pointAlong(const CartesianCoord& start, const DirectionVector& direction,
                          double distance);
/// Where the line meets the plane at z. A line within such planes keeps its x and y.
CartesianCoord getZPlaneIntercept(const CartesianCoord& start, const DirectionVector& direction,
                                  double z);

// --- Sources ------------------------------------------------------------------------------------

DirectionVector getDirectionFromAngles(double theta, double phi);

/// Where in an extended source a photon comes from: distance and azimuth from its centre.
struct SourceOffset {
    double theta = 0, phi = 0;
};
// Radii are in arcmin. Each draws two random numbers.
/// Uniform within the radius.
SourceOffset getFlatCircleAngles(double radius);
/// Brightness (1 + (r / coreRadius)^2)^(0.5 - 3 beta), up to maxRadius.
SourceOffset getBetaModelAngles(double coreRadius, double beta, double maxRadius);
/// Towards the point of the sky at that offset from a source at the given off-axis and roll angle.
/// Photons travel the other way.
DirectionVector getExtendedSourceDirection(double cosOffaxis, double sinOffaxis, double cosRoll,
                                           double sinRoll, const SourceOffset& offset);

// --- Frames -------------------------------------------------------------------------------------

CartesianCoord applyVMQTransform(const Transform& transform, const CartesianCoord& position);
DirectionVector applyVMQTransform(const Transform& transform, const DirectionVector& direction);

// --- Debug texts --------------------------------------------------------------------------------

std::ostream& operator<<(std::ostream& stream, const CartesianCoord& position);
std::ostream& operator<<(std::ostream& stream, const DirectionVector& direction);

}  // namespace model
