#pragma once

#include <cmath>
#include <numbers>

namespace kelvaro {

inline constexpr double pi = std::numbers::pi;
inline constexpr double twoPi = 2 * std::numbers::pi;
inline constexpr double radiansPerDegree = 0.017453292519943295;
inline constexpr double degreesPerRadian = 57.29577951308232;

/// The angle's place in [0, turn), however far outside it lies.
inline double wrapped(double angle, double turn = twoPi) {
    const double rest = std::fmod(angle, turn);
    if (rest >= 0) return rest;
    // Barely below zero the sum rounds up to a whole turn.
    return rest + turn >= turn ? 0 : rest + turn;
}

}  // namespace kelvaro
