/*
 * Converts turns between quaternions, matrices and Euler angles with the matrix as the hub:
 * quaternions and angles reach each other only through it. A round trip may change the form but
 * not the turn: a quaternion comes back with its largest component positive, and angles come back
 * in their standard ranges. Nothing is kept between calls.
 */
#include "rotation.h"

#include <algorithm>
#include <cmath>

#include "angles.h"

namespace rotation {

Quaternion Quaternion::normalized() const {
    const double length = std::hypot(std::hypot(p[0], p[1]), std::hypot(p[2], p[3]));
    if (length == 0) return *this;
    return {{p[0] / length, p[1] / length, p[2] / length, p[3] / length}};
}

// Dividing by the squared length lets a quaternion of any length but 0 serve; all zeros give a
// matrix of NaN. For (0, 0, 2, 2) the scale is 2 / 8, so elem[0][1] is 0.25 * 4 = 1 and elem[0][0]
// is 0: a quarter turn about z.
Matrix toMatrix(const Quaternion& quaternion) {
    const auto& [x, y, z, w] = quaternion.p;
    const double scale = 2 / (x * x + y * y + z * z + w * w);
    return {{{1 - scale * (y * y + z * z), scale * (x * y + z * w), scale * (x * z - y * w)},
             {scale * (x * y - z * w), 1 - scale * (x * x + z * z), scale * (y * z + x * w)},
             {scale * (x * z + y * w), scale * (y * z - x * w), 1 - scale * (x * x + y * y)}}};
}

Matrix toMatrix(const EulerAngles& angles) {
    const double cosPhi = std::cos(angles.phi), sinPhi = std::sin(angles.phi);
    const double cosTheta = std::cos(angles.theta), sinTheta = std::sin(angles.theta);
    const double cosPsi = std::cos(angles.psi), sinPsi = std::sin(angles.psi);
    return {{{cosPsi * cosTheta * cosPhi - sinPsi * sinPhi,
              cosPsi * cosTheta * sinPhi + sinPsi * cosPhi, -cosPsi * sinTheta},
             {-sinPsi * cosTheta * cosPhi - cosPsi * sinPhi,
              -sinPsi * cosTheta * sinPhi + cosPsi * cosPhi, sinPsi * sinTheta},
             {sinTheta * cosPhi, sinTheta * sinPhi, cosTheta}}};
}

Quaternion toQuaternion(const Matrix& matrix) {
    const auto& r = matrix.elem;
    // Four times the square of each component. The largest is safe to divide by.
    const double squares[4] = {1 + r[0][0] - r[1][1] - r[2][2], 1 - r[0][0] + r[1][1] - r[2][2],
                               1 - r[0][0] - r[1][1] + r[2][2], 1 + r[0][0] + r[1][1] + r[2][2]};
    // The four squares add up to 4, so the largest is at least 1. For half a turn about x, with
    // the diagonal 1, -1, -1, they are 4, 0, 0, 0, and the scalar part, which is 0 there, is not
    // the one divided by.
    const auto largest = std::max_element(squares, squares + 4) - squares;
    const double xy = r[0][1] + r[1][0], xz = r[2][0] + r[0][2], yz = r[1][2] + r[2][1];
    const double xw = r[1][2] - r[2][1], yw = r[2][0] - r[0][2], zw = r[0][1] - r[1][0];
    // Four times the products of each component with the largest one.
    const double products[4][4] = {{squares[0], xy, xz, xw},
                                   {xy, squares[1], yz, yw},
                                   {xz, yz, squares[2], zw},
                                   {xw, yw, zw, squares[3]}};
    // Four times the largest component, taken as positive, which cancels the factor 4 in the
    // products.
    const double divisor = 2 * std::sqrt(squares[largest]);
    const auto& [x, y, z, w] = products[largest];
    return {{x / divisor, y / divisor, z / divisor, w / divisor}};
}

Quaternion toQuaternion(const EulerAngles& angles) { return toQuaternion(toMatrix(angles)); }

EulerAngles toEulerAngles(const Matrix& matrix) {
    const auto& r = matrix.elem;
    const double sinTheta = std::hypot(r[2][0], r[2][1]);
    double phi, psi = 0;
    if (sinTheta < 1e-12) {  // only the sum or the difference of phi and psi is defined
        // At theta = 0 the first row starts with the cosine and sine of phi + psi, at theta = pi
        // with those of phi - psi negated. The sign undoes the negation.
        const double sign = r[2][2] < 0 ? -1 : 1;
        phi = std::atan2(sign * r[0][1], sign * r[0][0]);
    } else {
        phi = std::atan2(r[2][1], r[2][0]);
        // Measured against phi's own direction, psi makes good what rounding does to phi near the
        // poles.
        const double cosPhi = std::cos(phi), sinPhi = std::sin(phi);
        psi = std::atan2(r[0][1] * cosPhi - r[0][0] * sinPhi, r[1][1] * cosPhi - r[1][0] * sinPhi);
    }
    return {angles::wrapped(phi), std::atan2(sinTheta, r[2][2]), angles::wrapped(psi)};
}

EulerAngles toEulerAngles(const Quaternion& quaternion) {
    return toEulerAngles(toMatrix(quaternion));
}

}  // namespace rotation
