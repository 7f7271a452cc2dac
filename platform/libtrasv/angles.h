#pragma once

#include <cmath>
#include <numbers>

inline double degrees(double radians) { return radians * (180 / std::numbers::pi); }
inline double radians(double degrees) { return degrees * (std::numbers::pi / 180); }

/// The angle in [0, turn).
inline double withinTurn(double angle, double turn) {
    const double rest = std::fmod(angle, turn);
    const double positive = rest < 0 ? rest + turn : rest;
    return positive < turn ? positive : 0;  // barely below 0 the sum rounds up to a whole turn
}
