#pragma once

#include "arithmetic/vector3.h"

namespace trasvfits {

/// Between two vectors on a path that bends, as an orbit does: the direction turns from one to the
/// other at a steady rate, the length changes steadily. fraction is 0 at from and 1 at to.
vector3::Vector turnBetween(const vector3::Vector& from, const vector3::Vector& to,
                            double fraction);

/// An unperturbed ellipse about the Earth: km and degrees.
struct OrbitElements {
    double semiMajorAxis, eccentricity, inclination, ascendingNode, perigee, meanAnomaly;
};
struct OrbitState {
    vector3::Vector position;  ///< km
    vector3::Vector velocity;  ///< km/s
};
/// Some seconds after the time of the elements, whose eccentricity is below 1.
OrbitState propagate(const OrbitElements& elements, double seconds);

}  // namespace trasvfits
