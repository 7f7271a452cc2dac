#include "rotation.h"

#include <algorithm>
#include <cmath>

#include "allocate.h"
#include "arithmetic/angles.h"
#include "arithmetic/rotationmatrix.h"

QUAT* allocateQuat() { return allocate(QUAT{}); }
void destroyQuat(QUAT* q) { std::free(q); }
void setQuat(QUAT* q, double p0, double p1, double p2, double p3) { *q = {{p0, p1, p2, p3}}; }
void setQuatToIdentity(QUAT* q) { *q = {{0, 0, 0, 1}}; }
void setNullQuat(QUAT* q) { *q = {}; }
int isQuatNull(const QUAT* q) {
    return std::all_of(q->p, q->p + 4, [](double component) { return component == 0; });
}
void copyQuat(QUAT* copy, const QUAT* q) { *copy = *q; }

void forceRenormalizeQuat(QUAT* q) {
    const double length = std::hypot(std::hypot(q->p[0], q->p[1]), std::hypot(q->p[2], q->p[3]));
    if (length == 0) return;
    for (double& component : q->p) component /= length;
}

void invertQuat(QUAT* inverse, const QUAT* q) {
    *inverse = {{-q->p[0], -q->p[1], -q->p[2], q->p[3]}};
}

void productOfQuats(QUAT* product, const QUAT* first, const QUAT* second) {
    const double* a = first->p;
    const double* b = second->p;
    *product = {{b[3] * a[0] + b[2] * a[1] - b[1] * a[2] + b[0] * a[3],
                 -b[2] * a[0] + b[3] * a[1] + b[0] * a[2] + b[1] * a[3],
                 b[1] * a[0] - b[0] * a[1] + b[3] * a[2] + b[2] * a[3],
                 -b[0] * a[0] - b[1] * a[1] - b[2] * a[2] + b[3] * a[3]}};
}

void getQuatOfChange(QUAT* change, const QUAT* from, const QUAT* to) {
    QUAT back;
    invertQuat(&back, from);
    productOfQuats(change, &back, to);
}

EULER* allocateEuler() { return allocate(EULER{}); }
void destroyEuler(EULER* e) { std::free(e); }
void setEulerAngles(EULER* e, double phi, double theta, double psi) { *e = {phi, theta, psi}; }

void normalizeEulerAngles(EULER* e) {
    e->phi = angles::wrapped(e->phi);
    e->psi = angles::wrapped(e->psi);
}

void convertQuatToRotMatrix(ROTMATRIX* m, const QUAT* q) {
    const auto& [x, y, z, w] = q->p;
    const double scale = 2 / (x * x + y * y + z * z + w * w);
    *m = {{{1 - scale * (y * y + z * z), scale * (x * y + z * w), scale * (x * z - y * w)},
           {scale * (x * y - z * w), 1 - scale * (x * x + z * z), scale * (y * z + x * w)},
           {scale * (x * z + y * w), scale * (y * z - x * w), 1 - scale * (x * x + y * y)}}};
}

void convertRotMatrixToQuat(QUAT* q, const ROTMATRIX* m) {
    std::ranges::copy(rotationmatrix::toQuaternion(m->elem), q->p);
}

void convertEulerToRotMatrix(ROTMATRIX* m, const EULER* e) {
    rotationmatrix::setEulerAngles(m->elem, e->phi, e->theta, e->psi);
}

void convertRotMatrixToEuler(EULER* e, const ROTMATRIX* m) {
    const auto& r = m->elem;
    const double sinTheta = std::hypot(r[2][0], r[2][1]);
    EULER result{0, std::atan2(sinTheta, r[2][2]), 0};
    if (sinTheta < 1e-12) {  // only the sum or the difference of phi and psi is defined
        const double sign = r[2][2] < 0 ? -1 : 1;
        result.phi = std::atan2(sign * r[0][1], sign * r[0][0]);
    } else {
        result.phi = std::atan2(r[2][1], r[2][0]);
        // Measured against phi's own direction, psi makes good what rounding does to phi near the
        // poles.
        const double cosPhi = std::cos(result.phi), sinPhi = std::sin(result.phi);
        result.psi =
            std::atan2(r[0][1] * cosPhi - r[0][0] * sinPhi, r[1][1] * cosPhi - r[1][0] * sinPhi);
    }
    *e = result;
    normalizeEulerAngles(e);
}

void convertQuatToEuler(EULER* e, const QUAT* q) {
    ROTMATRIX m;
    convertQuatToRotMatrix(&m, q);
    convertRotMatrixToEuler(e, &m);
}

void convertEulerToQuat(QUAT* q, const EULER* e) {
    ROTMATRIX m;
    convertEulerToRotMatrix(&m, e);
    convertRotMatrixToQuat(q, &m);
}

void applyRotMatrixToVector(const ROTMATRIX* m, double* vectorOut, const double* vector) {
    const auto& r = m->elem;
    const double x = vector[0], y = vector[1], z = vector[2];
    for (int i = 0; i < 3; ++i) vectorOut[i] = r[i][0] * x + r[i][1] * y + r[i][2] * z;
}

void applyInverseRotMatrixToVector(const ROTMATRIX* m, double* vectorOut, const double* vector) {
    const auto& r = m->elem;
    const double x = vector[0], y = vector[1], z = vector[2];
    for (int i = 0; i < 3; ++i) vectorOut[i] = r[0][i] * x + r[1][i] * y + r[2][i] * z;
}

void printQuat(const QUAT* q, FILE* stream) {
    std::fprintf(stream, "%.15g %.15g %.15g %.15g", q->p[0], q->p[1], q->p[2], q->p[3]);
}

void printEulerDeg(const EULER* e, FILE* stream) {
    std::fprintf(stream, "%.15g %.15g %.15g", angles::degrees(e->phi), angles::degrees(e->theta),
                 angles::degrees(e->psi));
}
