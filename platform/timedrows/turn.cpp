#include "turn.h"

#include <cmath>

using rotation::Quaternion;

namespace {
/// Below this, rounding decides which way the axis of a turn points.
constexpr double smallestSine = 1e-12;
}  // namespace

// Unit quaternions a half angle h apart are points of a sphere, h apart on a great circle. Its
// points are cos(x) from + sin(x) across, with across at right angles to from.
timedrows::Turn::Turn(const Quaternion& from, const Quaternion& to) : from_(from) {
    double cosine = 0;
    for (int i = 0; i < 4; ++i) cosine += from.p[i] * to.p[i];
    const double sign = cosine < 0 ? -1 : 1;
    double squares = 0;
    for (int i = 0; i < 4; ++i) {
        across_.p[i] = sign * to.p[i] - std::abs(cosine) * from.p[i];
        squares += across_.p[i] * across_.p[i];
    }
    const double sine = std::sqrt(squares);
    if (sine < smallestSine) {
        across_ = {};
        return;
    }
    for (double& component : across_.p) component /= sine;
    halfAngle_ = std::atan2(sine, std::abs(cosine));
}

Quaternion timedrows::Turn::at(double fraction) const {
    const double angle = fraction * halfAngle_;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    Quaternion result;
    for (int i = 0; i < 4; ++i) result.p[i] = cosine * from_.p[i] + sine * across_.p[i];
    return result;
}
