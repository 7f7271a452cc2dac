/// Turns of a frame, such as attitudes, in three forms. Each gives a fixed vector's coordinates in
/// the new frame.
#pragma once

#include "vector3.h"

namespace rotation {

/// A turn by the angle a about the unit axis n is (n sin(a / 2), cos(a / 2)), and so is its
/// negative. All zeros stand for an unknown turn.
struct Quaternion {
    double p[4];  ///< the scalar part last

    constexpr bool isNull() const { return p[0] == 0 && p[1] == 0 && p[2] == 0 && p[3] == 0; }
    constexpr Quaternion inverse() const { return {{-p[0], -p[1], -p[2], p[3]}}; }
    /// This turn, followed by another.
    constexpr Quaternion then(const Quaternion& next) const {
        const auto& [a0, a1, a2, a3] = p;
        const auto& [b0, b1, b2, b3] = next.p;
        return {{b3 * a0 + b2 * a1 - b1 * a2 + b0 * a3, -b2 * a0 + b3 * a1 + b0 * a2 + b1 * a3,
                 b1 * a0 - b0 * a1 + b3 * a2 + b2 * a3, -b0 * a0 - b1 * a1 - b2 * a2 + b3 * a3}};
    }
    /// The same rotation with unit length; a null quaternion stays null.
    Quaternion normalized() const;
};

inline constexpr Quaternion identity{{0, 0, 0, 1}};

struct Matrix {
    double elem[3][3];  ///< row, column

    constexpr const double* operator[](int row) const { return elem[row]; }
    constexpr double* operator[](int row) { return elem[row]; }
    constexpr vector3::Vector operator*(const vector3::Vector& v) const {
        const auto& [a, b, c] = elem;
        return {a[0] * v.x + a[1] * v.y + a[2] * v.z, b[0] * v.x + b[1] * v.y + b[2] * v.z,
                c[0] * v.x + c[1] * v.y + c[2] * v.z};
    }
    constexpr Matrix inverse() const {
        const auto& [a, b, c] = elem;
        return {{{a[0], b[0], c[0]}, {a[1], b[1], c[1]}, {a[2], b[2], c[2]}}};
    }
};

/// By the new frame's axes in the old one.
constexpr Matrix fromAxes(const vector3::Vector& x, const vector3::Vector& y,
                          const vector3::Vector& z) {
    return {{{x.x, x.y, x.z}, {y.x, y.y, y.z}, {z.x, z.y, z.z}}};
}

/// Turns about z, the new y and the new z, in radians: phi is the longitude of the new z axis and
/// pi / 2 - theta its latitude.
struct EulerAngles {
    double phi, theta, psi;
};

/// A quaternion of another length than 1 gives the matrix of its direction.
Matrix toMatrix(const Quaternion& quaternion);
Matrix toMatrix(const EulerAngles& angles);
/// A matrix that is no rotation gives a length other than 1.
Quaternion toQuaternion(const Matrix& matrix);
Quaternion toQuaternion(const EulerAngles& angles);
/// phi and psi are in [0, 2 pi). With the new z axis at a pole psi is 0.
EulerAngles toEulerAngles(const Matrix& matrix);
EulerAngles toEulerAngles(const Quaternion& quaternion);

}  // namespace rotation
