/*
 * Combines, repairs, builds and interpolates rotations, and applies them to Cartesian and polar
 * vectors. Work on one form often passes through another: polar vectors through Cartesian ones, a
 * damaged matrix through a normalised quaternion, Euler angles through quaternions. Results go out
 * through pointers, and the returned int is 0 or a negative status.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "atrotation.h"

namespace {

rotation::Quaternion valueOf(const AtQuat& q) { return {{q.q0, q.q1, q.q2, q.q3}}; }
AtQuat recordOf(const rotation::Quaternion& q) { return {q.p[0], q.p[1], q.p[2], q.p[3]}; }

}  // namespace

int atQuatProd(const AtQuat* first, const AtQuat* second, AtQuat* both) {
    *both = recordOf(valueOf(*first).then(valueOf(*second)));
    return 0;
}

// As a matrix this is b times a, so the product turns by first and then by second. Elements are
// stored while a and b are still being read, so both must not be one of the factors.
int atRMProd(const AtRotMat* first, const AtRotMat* second, AtRotMat* both) {
    const AtRotMat &a = *first, &b = *second;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            (*both)[i][j] = b[i][0] * a[0][j] + b[i][1] * a[1][j] + b[i][2] * a[2][j];
    return 0;
}

int atInvRotMat(const AtRotMat* rm, AtRotMat* inverse) {
    *inverse = rm->inverse();
    return 0;
}

int atRMCheck(AtRotMat* rm) {
    AtRotMat inverse, product;
    atInvRotMat(rm, &inverse);
    atRMProd(rm, &inverse, &product);
    double error = 0;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) error += std::pow(product[i][j] - (i == j), 2);
    if (error < 1e-12) return 0;
    AtQuat q;
    atRMToQuat(rm, &q);
    const double length = std::sqrt(q.q0 * q.q0 + q.q1 * q.q1 + q.q2 * q.q2 + q.q3 * q.q3);
    // atQuatToRM does not divide by the length, so a quaternion of another length would give a
    // scaled matrix.
    q = {q.q0 / length, q.q1 / length, q.q2 / length, q.q3 / length};
    atQuatToRM(&q, rm);
    return -2;
}

int atRotVect(const AtRotMat* rm, const AtVect* x, AtVect* y) {
    *y = *rm * *x;
    return 0;
}

int atRotPVect(const AtEuler* ea, const AtPolVect* p, AtPolVect* q) {
    AtRotMat rm;
    AtVect before, after;
    atEulerToRM(ea, &rm);
    atPolToVect(p, &before);
    atRotVect(&rm, &before, &after);
    atVectToPol(&after, q);
    return 0;
}

// Spherical trigonometry instead of matrices. Only lon and lat of q are written; r keeps what it
// held.
int atRotEuler2(const AtEuler* ea, const AtPolVect* p, AtPolVect* q) {
    const double cosTheta = std::cos(ea->theta), sinTheta = std::sin(ea->theta);
    const double alongNode = std::cos(p->lat) * std::cos(p->lon - ea->phi);
    const double sinLat = sinTheta * alongNode + cosTheta * std::sin(p->lat);
    // At a pole the longitude has no meaning and becomes 0. The test also keeps rounding from
    // handing asin a value beyond 1.
    if (std::fabs(sinLat) >= 0.999999999999) {
        q->lon = 0;
        q->lat = std::copysign(angles::pi / 2, sinLat);
        return 0;
    }
    const double x = cosTheta * alongNode - sinTheta * std::sin(p->lat);
    const double y = std::cos(p->lat) * std::sin(p->lon - ea->phi);
    q->lat = std::asin(sinLat);
    q->lon = angles::wrapped(angles::pi - std::atan2(y, x) - ea->psi);
    return 0;
}

// With psi still 0, y should land at longitude 90 degrees; what it has beyond that is the missing
// roll. Landing at 120 degrees gives psi = 30.
int atSetEuler(const AtPolVect* z, const AtPolVect* y, AtEuler* ea) {
    *ea = {z->lon, angles::pi / 2 - z->lat, 0};
    AtPolVect unrolled;
    atRotPVect(ea, y, &unrolled);
    ea->psi = unrolled.lon - angles::pi / 2;
    return 0;
}

int atSetRotMat(const AtVect* axis, double angle, AtRotMat* rm) {
    AtVect n;
    if (atNormVect(axis, &n) != 0) return -1;
    const double c = std::cos(angle), s = std::sin(angle), u = 1 - c;
    *rm = {{{n.x * n.x * u + c, n.x * n.y * u + n.z * s, n.x * n.z * u - n.y * s},
            {n.x * n.y * u - n.z * s, n.y * n.y * u + c, n.y * n.z * u + n.x * s},
            {n.x * n.z * u + n.y * s, n.y * n.z * u - n.x * s, n.z * n.z * u + c}}};
    return 0;
}

// The z axis is kept exactly, while xAxis only fixes the plane: z (0, 0, 1) with x (1, 0, 1) gives
// the x axis (1, 0, 0).
int atSetRotMatZX(const AtVect* zAxis, const AtVect* xAxis, AtRotMat* rm) {
    const AtVect across = cross(*zAxis, *xAxis);
    // The product of parallel vectors is rounding noise, with a direction of its own.
    if (length(across) <= 1e-12 * length(*zAxis) * length(*xAxis)) return -1;
    const AtVect y = unit(across), z = unit(*zAxis);
    *rm = rotation::fromAxes(cross(y, z), y, z);
    return 0;
}

// Applies a fraction of the turn from q0 to q1, about its one fixed axis; t outside t0 to t1
// extrapolates. q is written before q1 is read, so they must be different records.
int atInterpolateQuat(double t0, const AtQuat* q0, double t1, const AtQuat* q1, double t,
                      AtQuat* q) {
    *q = *q0;
    if (t0 == t1) return 0;
    const AtQuat turn = recordOf(valueOf(*q0).inverse().then(valueOf(*q1)));
    const double length = std::hypot(turn.q0, turn.q1, turn.q2);
    if (length < 1e-12) return 0;
    double halfAngle = std::atan2(length, turn.q3);
    // A half angle of 170 degrees becomes -10, a turn by -20 degrees instead of 340.
    if (halfAngle > angles::pi / 2) halfAngle -= angles::pi;  // the other way round is shorter
    const double part = halfAngle * (t - t0) / (t1 - t0);
    const double f = std::sin(part) / length;
    const AtQuat partialTurn{turn.q0 * f, turn.q1 * f, turn.q2 * f, std::cos(part)};
    return atQuatProd(q0, &partialTurn, q);
}

int atInterpolateEuler(double t0, const AtEuler* ea0, double t1, const AtEuler* ea1, double t,
                       AtEuler* ea) {
    AtQuat q0, q1, q;
    atEulerToQuat(ea0, &q0);
    atEulerToQuat(ea1, &q1);
    atInterpolateQuat(t0, &q0, t1, &q1, t, &q);
    atQuatToEuler(&q, ea);
    return 0;
}
