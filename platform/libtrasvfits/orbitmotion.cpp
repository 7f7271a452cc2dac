/*
 * Blends two vectors along an arc, and carries an elliptical orbit to another time. For the
 * latter, propagate solves Kepler's equation for the eccentric anomaly, derives position and
 * velocity within the orbit's plane, and then turns both into the celestial frame. No state is
 * kept between calls.
 */
#include "orbitmotion.h"

#include <cmath>

#include "arithmetic/angles.h"

using vector3::Vector;

namespace {
constexpr double gravitationalParameter = 398600.4418;  // of the Earth, km^3/s^2

/// The eccentric anomaly E with mean = E - eccentricity * sin(E), by Newton's method.
double eccentricAnomaly(double mean, double eccentricity) {
    // Whole revolutions are dropped, leaving -pi to pi: 6.0 becomes about -0.283. The solution
    // lies between this mean and the starting point below.
    mean = std::remainder(mean, angles::twoPi);
    // From there the steps never overshoot, however long the ellipse is.
    double anomaly = mean + std::copysign(eccentricity, mean);
    for (int i = 0; i < 50; ++i) {
        // The divisor is the derivative of the equation, and is at least 1 - eccentricity, so it
        // stays positive.
        const double step = (anomaly - eccentricity * std::sin(anomaly) - mean) /
                            (1 - eccentricity * std::cos(anomaly));
        anomaly -= step;
        if (std::abs(step) < 1e-14) break;
    }
    return anomaly;
}
}  // namespace

Vector trasvfits::turnBetween(const Vector& from, const Vector& to, double fraction) {
    const double fromLength = length(from), toLength = length(to);
    const double nowLength = fromLength + fraction * (toLength - fromLength);
    // This needs no unit vectors and stays accurate at small angles, where an arc cosine would
    // not.
    const double angle = std::atan2(length(cross(from, to)), dot(from, to));
    const double sine = std::sin(angle);
    double fromPart = 1 - fraction, toPart = fraction;
    // Nearly parallel vectors keep the linear weights, as the sine would be too small a divisor.
    // At 90 degrees and fraction 0.5 both weights are 0.7071, which gives a unit vector halfway.
    if (sine > 1e-9) {
        fromPart = std::sin((1 - fraction) * angle) / sine;
        toPart = std::sin(fraction * angle) / sine;
    }
    return nowLength * (fromPart * from / fromLength + toPart * to / toLength);
}

trasvfits::OrbitState trasvfits::propagate(const OrbitElements& elements, double seconds) {
    const double axis = elements.semiMajorAxis, eccentricity = elements.eccentricity;
    // Radians per second: an axis of 7000 km gives about 0.001078, a revolution in some 97
    // minutes.
    const double motion = std::sqrt(gravitationalParameter / axis) / axis;
    const double anomaly =
        eccentricAnomaly(angles::radians(elements.meanAnomaly) + motion * seconds, eccentricity);
    const double cosine = std::cos(anomaly), sine = std::sin(anomaly);
    const double flattening = std::sqrt(1 - eccentricity * eccentricity);
    const double anomalyRate = motion / (1 - eccentricity * cosine);

    // Along the perigee and at right angles to it, in the plane of the orbit.
    const double along = axis * (cosine - eccentricity), across = axis * flattening * sine;
    const double alongRate = -axis * sine * anomalyRate;
    const double acrossRate = axis * flattening * cosine * anomalyRate;

    const double node = angles::radians(elements.ascendingNode),
                 tilt = angles::radians(elements.inclination);
    const double perigee = angles::radians(elements.perigee);
    const double cosNode = std::cos(node), sinNode = std::sin(node);
    const double cosTilt = std::cos(tilt), sinTilt = std::sin(tilt);
    const double cosPerigee = std::cos(perigee), sinPerigee = std::sin(perigee);
    // With all three angles 0 these axes are (1, 0, 0) and (0, 1, 0).
    const Vector alongAxis{cosNode * cosPerigee - sinNode * sinPerigee * cosTilt,
                           sinNode * cosPerigee + cosNode * sinPerigee * cosTilt,
                           sinPerigee * sinTilt};
    const Vector acrossAxis{-cosNode * sinPerigee - sinNode * cosPerigee * cosTilt,
                            -sinNode * sinPerigee + cosNode * cosPerigee * cosTilt,
                            cosPerigee * sinTilt};
    return {along * alongAxis + across * acrossAxis,
            alongRate * alongAxis + acrossRate * acrossAxis};
}
