#pragma once

#include <array>

using Vector = std::array<double, 3>;

double length(const Vector& vector);

/// Between two vectors on a path that bends, as an orbit does: the direction turns from one to the
/// other at a steady rate, the length changes steadily. fraction is 0 at from and 1 at to.
Vector turnBetween(const Vector& from, const Vector& to, double fraction);

/// An unperturbed ellipse about the Earth: km and degrees.
struct OrbitElements {
    double semiMajorAxis, eccentricity, inclination, ascendingNode, perigee, meanAnomaly;
};
struct OrbitState {
    Vector position;  ///< km
    Vector velocity;  ///< km/s
};
/// Some seconds after the time of the elements, whose eccentricity is below 1.
OrbitState propagate(const OrbitElements& elements, double seconds);
