#include "turn.h"

#include <cmath>

namespace {
/// Below this, rounding decides which way the axis of a turn points.
constexpr double smallestSine = 1e-12;
}  // namespace

// Unit quaternions a half angle h apart are points of a sphere, h apart on a great circle. Its
// points are cos(x) from + sin(x) across, with across at right angles to from.
Turn::Turn(const UnitQuaternion& from, const UnitQuaternion& to) : from_(from) {
    double cosine = 0;
    for (int i = 0; i < 4; ++i) cosine += from[i] * to[i];
    const double sign = cosine < 0 ? -1 : 1;
    double squares = 0;
    for (int i = 0; i < 4; ++i) {
        across_[i] = sign * to[i] - std::abs(cosine) * from[i];
        squares += across_[i] * across_[i];
    }
    const double sine = std::sqrt(squares);
    if (sine < smallestSine) {
        across_ = {};
        return;
    }
    for (double& component : across_) component /= sine;
    halfAngle_ = std::atan2(sine, std::abs(cosine));
}

UnitQuaternion Turn::at(double fraction) const {
    const double angle = fraction * halfAngle_;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    UnitQuaternion result;
    for (int i = 0; i < 4; ++i) result[i] = cosine * from_[i] + sine * across_[i];
    return result;
}
