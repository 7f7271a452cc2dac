#pragma once

#include <cmath>
#include <numbers>

namespace angles {

inline constexpr double pi = std::numbers::pi;
inline constexpr double twoPi = 2 * pi;
inline constexpr double radiansPerDegree = pi / 180;
inline constexpr double degreesPerRadian = 180 / pi;
inline constexpr double radiansPerArcmin = pi / 10800;
inline constexpr double radiansPerArcsec = pi / 648000;

constexpr double degrees(double radians) { return radians * degreesPerRadian; }
constexpr double radians(double degrees) { return degrees * radiansPerDegree; }

/// The angle's place in [0, turn), however far outside it lies.
inline double wrapped(double angle, double turn = twoPi) {
    const double rest = std::fmod(angle, turn);
    if (rest >= 0) return rest;
    // Barely below zero the sum rounds up to a whole turn.
    return rest + turn >= turn ? 0 : rest + turn;
}

/// The angle's place within half a turn of zero.
inline double centred(double angle, double turn = twoPi) {
    return std::abs(angle) <= turn / 2 ? angle : std::remainder(angle, turn);
}

}  // namespace angles
