/*
 * Computes azimuths, points on a photon's line, random directions within extended sources and
 * changes between frames. The functions keep no state of their own; only the two that pick a point
 * of a source draw from the random generator. Their offsets become directions by way of
 * getDirectionFromAngles and are then turned to the source's place in the sky.
 */
#include "geometry.h"

#include <cmath>
#include <iomanip>
#include <ostream>
#include <sstream>

#include "libqorgen_1.0/qorrandom.h"

namespace model {

PolarPosition getRadiusAndAzimuth(double x, double y) {
    const double radius = std::hypot(x, y);
    // On the axis the quotient below would be 0 / 0.
    if (radius == 0) return {};
    const double fromXAxis = std::acos(x / radius);
    // The arc cosine covers half a turn, and the sign of y picks the half: (0, -1) gives a quarter
    // turn and so an azimuth of three quarters. On the positive x axis this yields a full turn,
    // which the next line makes 0.
    const double azimuth = y > 0 ? fromXAxis : fullTurn - fromXAxis;
    return {radius, azimuth < fullTurn ? azimuth : 0};
}

bool isInArc(double azimuth, double start, double width, double turn) {
    // fmod keeps the sign of the difference. In degrees, azimuth 10 with start 350 gives -340,
    // then 20, which is within a width of 30.
    const double beyond = std::fmod(azimuth - start, turn);
    return (beyond < 0 ? beyond + turn : beyond) <= width;
}

double distanceToZPlane(const CartesianCoord& start, const DirectionVector& direction, double z) {
    return direction.z == 0 ? 0 : (z - start.z) / direction.z;
}

CartesianCoord pointAlong(const CartesianCoord& start, const DirectionVector& direction,
                          double distance) {
    return {start + distance * direction};
}

CartesianCoord getZPlaneIntercept(const CartesianCoord& start, const DirectionVector& direction,
                                  double z) {
    CartesianCoord point = pointAlong(start, direction, distanceToZPlane(start, direction, z));
    // Set outright, because the sum may miss the plane by a rounding error, and a line parallel to
    // the plane hasn't moved at all.
    point.z = z;
    return point;
}

DirectionVector getDirectionFromAngles(double theta, double phi) {
    return {std::sin(theta) * std::cos(phi), std::sin(theta) * std::sin(phi), std::cos(theta)};
}

SourceOffset getFlatCircleAngles(double radius) {
    const double cosRadius = std::cos(singleRadiansPerArcmin * radius);
    // A cosine drawn evenly between cosRadius and 1 gives equal areas of the sky equal chances. A
    // draw of 0 falls on the rim, one near 1 close to the centre.
    const double theta = std::acos(cosRadius + qorgen::getRandom() * (1 - cosRadius));
    return {theta, fullTurn * qorgen::getRandom()};
}

SourceOffset getBetaModelAngles(double coreRadius, double beta, double maxRadius) {
    // The exponent of the brightness plus 1, from integrating over rings. A beta of 0.5 makes it
    // 0, which needs the logarithmic limit below.
    const double power = 1.5 - 3 * beta;
    const double edge = 1 + std::pow(maxRadius / coreRadius, 2);
    const double share = qorgen::getRandom();
    // The share of the photons within r is (x^power - 1) / (edge^power - 1), with
    // x = 1 + (r / coreRadius)^2; for a power of 0 its limit is log x / log edge.
    const double x = power == 0 ? std::pow(edge, share)
                                : std::pow(1 + share * (std::pow(edge, power) - 1), 1 / power);
    // Solves x for the radius: a share of 0 gives x = 1 and the centre, a share of 1 gives x =
    // edge and maxRadius.
    const double theta = singleRadiansPerArcmin * coreRadius * std::sqrt(x - 1);
    return {theta, fullTurn * qorgen::getRandom()};
}

DirectionVector getExtendedSourceDirection(double cosOffaxis, double sinOffaxis, double cosRoll,
                                           double sinRoll, const SourceOffset& offset) {
    const DirectionVector fromCentre = getDirectionFromAngles(offset.theta, offset.phi);
    // Tilts about the y axis by the off-axis angle; the roll about z follows in the result. An
    // offset of 0 ends at (cosRoll * sinOffaxis, sinRoll * sinOffaxis, cosOffaxis).
    const double x = cosOffaxis * fromCentre.x + sinOffaxis * fromCentre.z;
    const double z = cosOffaxis * fromCentre.z - sinOffaxis * fromCentre.x;
    return {cosRoll * x - sinRoll * fromCentre.y, sinRoll * x + cosRoll * fromCentre.y, z};
}

namespace {
// The first nine elements are the rotation matrix, row by row; the three after them are a shift.
vector3::Vector rotate(const Transform& t, const vector3::Vector& v) {
    return {t[0] * v.x + t[1] * v.y + t[2] * v.z, t[3] * v.x + t[4] * v.y + t[5] * v.z,
            t[6] * v.x + t[7] * v.y + t[8] * v.z};
}
}  // namespace

CartesianCoord applyVMQTransform(const Transform& transform, const CartesianCoord& position) {
    return {rotate(transform, position) + vector3::fromArray(&transform[9])};
}

// A direction has no place, so the shift is left out.
DirectionVector applyVMQTransform(const Transform& transform, const DirectionVector& direction) {
    return {rotate(transform, direction)};
}

namespace {
std::string textOf(const char* x, const char* y, const char* z, double vx, double vy, double vz) {
    std::ostringstream text;
    // The precision is set on a stream of its own, which leaves the format of the caller's stream
    // as it was.
    text << std::setprecision(16) << x << vx << y << vy << z << vz;
    return text.str();
}
}  // namespace

std::ostream& operator<<(std::ostream& stream, const CartesianCoord& position) {
    return stream << textOf("x: ", " y: ", " z: ", position.x, position.y, position.z);
}

std::ostream& operator<<(std::ostream& stream, const DirectionVector& direction) {
    return stream << textOf("xDir: ", " yDir: ", " zDir: ", direction.x, direction.y, direction.z);
}

}  // namespace model
