/// Vectors in a plane, turns of them, and linear transforms as between pixel grids.
#pragma once

#include <cmath>

#include "angles.h"

namespace plane {

struct Vector {
    double x = 0, y = 0;

    constexpr bool operator==(const Vector&) const = default;
};

constexpr Vector operator+(Vector a, Vector b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vector operator-(Vector a, Vector b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vector operator*(double factor, Vector a) { return {factor * a.x, factor * a.y}; }

/// From x towards y.
struct Turn {
    double cosine = 1, sine = 0;

    constexpr Vector operator()(Vector a) const {
        return {cosine * a.x - sine * a.y, sine * a.x + cosine * a.y};
    }
    constexpr Turn reversed() const { return {cosine, -sine}; }
};

inline Turn turnByRadians(double angle) { return {std::cos(angle), std::sin(angle)}; }
inline Turn turnByDegrees(double angle) { return turnByRadians(angles::radians(angle)); }

/// x' = rot[0][0] x + rot[0][1] y + xshift, y' = rot[1][0] x + rot[1][1] y + yshift.
struct Transform {
    double rot[2][2];
    double xshift, yshift;

    constexpr Vector operator()(Vector a) const {
        return {rot[0][0] * a.x + rot[0][1] * a.y + xshift,
                rot[1][0] * a.x + rot[1][1] * a.y + yshift};
    }
    /// This transform, followed by another.
    constexpr Transform then(const Transform& next) const {
        const auto& [a, b] = next.rot;
        const auto [x, y] = next({xshift, yshift});
        return {{{a[0] * rot[0][0] + a[1] * rot[1][0], a[0] * rot[0][1] + a[1] * rot[1][1]},
                 {b[0] * rot[0][0] + b[1] * rot[1][0], b[0] * rot[0][1] + b[1] * rot[1][1]}},
                x,
                y};
    }
};

constexpr Transform translation(double x, double y) { return {{{1, 0}, {0, 1}}, x, y}; }
constexpr Transform scaling(double x, double y) { return {{{x, 0}, {0, y}}, 0, 0}; }
constexpr Transform rotation(Turn turn) {
    return {{{turn.cosine, -turn.sine}, {turn.sine, turn.cosine}}, 0, 0};
}

}  // namespace plane
