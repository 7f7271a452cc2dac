/// Quaternions and the matrices of their attitudes, in the precision that a caller needs.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

namespace qvz {

/// The scalar part comes last.
template <typename Real>
using Quaternion = std::array<Real, 4>;
/// Rows are the spacecraft's axes.
template <typename Real>
using Matrix = std::array<std::array<Real, 3>, 3>;

template <typename Real>
Matrix<Real> attitudeMatrix(const Quaternion<Real>& q) {
    const auto [a, b, c, d] = q;
    return {{{a * a - b * b - c * c + d * d, 2 * (a * b + c * d), 2 * (a * c - b * d)},
             {2 * (a * b - c * d), -a * a + b * b - c * c + d * d, 2 * (b * c + a * d)},
             {2 * (a * c + b * d), 2 * (b * c - a * d), -a * a - b * b + c * c + d * d}}};
}

template <typename Real>
Real dot(const Quaternion<Real>& a, const Quaternion<Real>& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3];
}

/// The same attitude as that of a quaternion, in the form that lies nearer to another one. Between
/// the two forms interpolation would lead through zero.
template <typename Real>
Quaternion<Real> alignedWith(const Quaternion<Real>& other, Quaternion<Real> q) {
    if (dot(other, q) < 0)
        for (Real& part : q) part = -part;
    return q;
}

constexpr float degreesPerRadian = 57.295776F;

/// Degrees. An axis without a direction in the equator's plane has 0, and one that begins it 360.
template <typename Real>
Real rightAscension(const std::array<Real, 3>& axis) {
    constexpr Real pi = 3.14159265358979323846L;
    const auto [x, y, z] = axis;
    Real angle = 0;
    if (x == 0) {
        if (y != 0) angle = y > 0 ? pi / 2 : 3 * pi / 2;
    } else {
        const Real acute = std::atan(std::abs(y) / std::abs(x));
        if (x > 0)
            angle = y > 0 ? acute : 2 * pi - acute;
        else
            angle = y > 0 ? pi - acute : pi + acute;
    }
    return degreesPerRadian * angle;
}

template <typename Real>
Real declination(const std::array<Real, 3>& axis) {
    return degreesPerRadian * std::asin(std::clamp(axis[2], Real(-1), Real(1)));
}

}  // namespace qvz
