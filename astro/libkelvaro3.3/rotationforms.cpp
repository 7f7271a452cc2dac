// One form of an attitude from another.
#include <cmath>

#include "arithmetic/angles.h"
#include "arithmetic/rotation.h"
#include "atrotation.h"

namespace {

// Closer than this the z axes of both frames are taken for parallel.
constexpr double parallel = 0.999999999999;
// Two components both this small are taken to give atan2 no usable direction.
constexpr double noDirection = 1e-12;

bool isTiny(double a, double b) {
    return std::fabs(a) <= noDirection && std::fabs(b) <= noDirection;
}

}  // namespace

int atEulerToRM(const AtEuler* ea, AtRotMat* rm) {
    *rm = rotation::toMatrix(*ea);
    return 0;
}

int atEulerToQuat(const AtEuler* ea, AtQuat* q) {
    AtRotMat rm;
    atEulerToRM(ea, &rm);
    return atRMToQuat(&rm, q);
}

int atRMToEuler(const AtRotMat* rm, AtEuler* ea) {
    const AtRotMat& r = *rm;
    // Near the poles of theta, phi and psi turn about the same line and only their combination is
    // known, so phi takes all of it and psi is 0.
    if (std::fabs(r[2][2]) > parallel) {
        const double sign = r[2][2] > 0 ? 1 : -1;
        *ea = {angles::wrapped(std::atan2(sign * r[0][1], sign * r[0][0])),
               sign > 0 ? 0 : angles::pi, 0};
        return 0;
    }
    ea->theta = std::acos(r[2][2]);
    // In a proper rotation matrix this row has length 1, so with r[2][2] below the limit these two
    // cannot both be tiny. The status -2 therefore marks a matrix that is not a rotation.
    if (isTiny(r[2][0], r[2][1])) {
        ea->phi = 0;
        return -2;
    }
    ea->phi = std::atan2(r[2][1], r[2][0]);
    if (isTiny(r[0][2], r[1][2])) {
        ea->psi = 0;
        return -2;
    }
    ea->phi = angles::wrapped(ea->phi);
    ea->psi = angles::wrapped(std::atan2(r[1][2], -r[0][2]));
    return 0;
}

int atRMToQuat(const AtRotMat* rm, AtQuat* q) {
    const auto& [x, y, z, w] = rotation::toQuaternion(*rm).p;
    *q = {x, y, z, w};
    return 0;
}

// Expects a unit quaternion: the elements are quadratic in q, so length 2 would give a matrix four
// times too large.
int atQuatToRM(const AtQuat* q, AtRotMat* rm) {
    const auto [x, y, z, w] = *q;
    *rm = {{{x * x - y * y - z * z + w * w, 2 * (x * y + z * w), 2 * (x * z - y * w)},
            {2 * (x * y - z * w), -x * x + y * y - z * z + w * w, 2 * (y * z + x * w)},
            {2 * (x * z + y * w), 2 * (y * z - x * w), -x * x - y * y + z * z + w * w}}};
    return 0;
}

int atQuatToEuler(const AtQuat* q, AtEuler* ea) {
    AtRotMat rm;
    atQuatToRM(q, &rm);
    return atRMToEuler(&rm, ea);
}
