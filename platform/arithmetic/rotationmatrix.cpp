/*
 * Fills and reads bare 3 by 3 arrays with the same formulas as rotation.cpp, so that equal angles
 * mean the same turn in both places. A change to the formulas here has to be made there too, or
 * the two disagree.
 */
#include "rotationmatrix.h"

#include <algorithm>
#include <cmath>

void rotationmatrix::setEulerAngles(double (&matrix)[3][3], double phi, double theta, double psi) {
    const double cosPhi = std::cos(phi), sinPhi = std::sin(phi);
    const double cosTheta = std::cos(theta), sinTheta = std::sin(theta);
    const double cosPsi = std::cos(psi), sinPsi = std::sin(psi);
    // The last row is the new z axis in the old frame, which psi doesn't move.
    const double rows[3][3] = {{cosPsi * cosTheta * cosPhi - sinPsi * sinPhi,
                                cosPsi * cosTheta * sinPhi + sinPsi * cosPhi, -cosPsi * sinTheta},
                               {-sinPsi * cosTheta * cosPhi - cosPsi * sinPhi,
                                -sinPsi * cosTheta * sinPhi + cosPsi * cosPhi, sinPsi * sinTheta},
                               {sinTheta * cosPhi, sinTheta * sinPhi, cosTheta}};
    std::copy_n(&rows[0][0], 9, &matrix[0][0]);
}

std::array<double, 4> rotationmatrix::toQuaternion(const double (&matrix)[3][3]) {
    const auto& r = matrix;
    // Four times the square of each component. The largest is safe to divide by.
    const double squares[4] = {1 + r[0][0] - r[1][1] - r[2][2], 1 - r[0][0] + r[1][1] - r[2][2],
                               1 - r[0][0] - r[1][1] + r[2][2], 1 + r[0][0] + r[1][1] + r[2][2]};
    // Of equal squares the first is taken. A quarter turn about z has the squares 0, 0, 2, 2, so z
    // is chosen; the divisor is 2 * sqrt(2), and z and w both become 2 / 2.828 = 0.7071.
    const auto largest = std::max_element(squares, squares + 4) - squares;
    const double xy = r[0][1] + r[1][0], xz = r[2][0] + r[0][2], yz = r[1][2] + r[2][1];
    const double xw = r[1][2] - r[2][1], yw = r[2][0] - r[0][2], zw = r[0][1] - r[1][0];
    // Four times the products of each component with the largest one.
    const double products[4][4] = {{squares[0], xy, xz, xw},
                                   {xy, squares[1], yz, yw},
                                   {xz, yz, squares[2], zw},
                                   {xw, yw, zw, squares[3]}};
    const double divisor = 2 * std::sqrt(squares[largest]);
    const auto& [x, y, z, w] = products[largest];
    return {x / divisor, y / divisor, z / divisor, w / divisor};
}
