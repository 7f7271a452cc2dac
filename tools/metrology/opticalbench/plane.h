/// Vectors and turns in the plane across the optical axis.
#pragma once

#include <cmath>
#include <numbers>

namespace opticalbench {

struct Vector {
    double x = 0, y = 0;
};

inline Vector operator+(Vector a, Vector b) { return {a.x + b.x, a.y + b.y}; }
inline Vector operator-(Vector a, Vector b) { return {a.x - b.x, a.y - b.y}; }
inline Vector operator*(double factor, Vector a) { return {factor * a.x, factor * a.y}; }

/// Counter-clockwise.
struct Turn {
    // The default is the turn by zero, which leaves a vector as it is.
    double cosine = 1, sine = 0;

    Vector operator()(Vector a) const {
        // For a quarter turn, with cosine 0 and sine 1, (1, 0) becomes (0, 1).
        return {cosine * a.x - sine * a.y, sine * a.x + cosine * a.y};
    }
    // Changing the sine's sign undoes the turn only while cosine² + sine² = 1, as turnByRadians
    // gives it.
    Turn reversed() const { return {cosine, -sine}; }
};

inline Turn turnByRadians(double angle) { return {std::cos(angle), std::sin(angle)}; }
inline Turn turnByDegrees(double angle) { return turnByRadians(angle * std::numbers::pi / 180); }

}  // namespace opticalbench
