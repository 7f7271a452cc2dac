/*
 * Offers the rotation types of arithmetic/rotation.h to C callers, who pass pointers and get
 * results written through the first argument. The functions forward to the C++ operations, in
 * which a.then(b) means a first and b after it. Angles are in radians throughout, except in what
 * printEulerDeg prints.
 */
#include "rotation.h"

#include "allocate.h"
#include "arithmetic/angles.h"

using vector3::fromArray, vector3::toArray;

QUAT* allocateQuat() { return trasv::allocate(QUAT{}); }
// The memory comes from malloc through trasv::allocate, so free() is the right release.
void destroyQuat(QUAT* q) { std::free(q); }
void setQuat(QUAT* q, double p0, double p1, double p2, double p3) { *q = {{p0, p1, p2, p3}}; }
void setQuatToIdentity(QUAT* q) { *q = rotation::identity; }
void setNullQuat(QUAT* q) { *q = {}; }
int isQuatNull(const QUAT* q) { return q->isNull(); }
void copyQuat(QUAT* copy, const QUAT* q) { *copy = *q; }
void forceRenormalizeQuat(QUAT* q) { *q = q->normalized(); }
void invertQuat(QUAT* inverse, const QUAT* q) { *inverse = q->inverse(); }
void productOfQuats(QUAT* product, const QUAT* first, const QUAT* second) {
    *product = first->then(*second);
}
// Undoing from leads back to the celestial frame, and to goes on from there. If from is the
// identity, the change is to itself.
void getQuatOfChange(QUAT* change, const QUAT* from, const QUAT* to) {
    *change = from->inverse().then(*to);
}

EULER* allocateEuler() { return trasv::allocate(EULER{}); }
void destroyEuler(EULER* e) { std::free(e); }
void setEulerAngles(EULER* e, double phi, double theta, double psi) { *e = {phi, theta, psi}; }
// Theta is passed on as it is, because wrapping it by whole turns would not bring it into its
// range from 0 to pi. A phi of -pi/2 becomes 3 pi/2.
void normalizeEulerAngles(EULER* e) {
    *e = {angles::wrapped(e->phi), e->theta, angles::wrapped(e->psi)};
}

void convertQuatToRotMatrix(ROTMATRIX* m, const QUAT* q) { *m = toMatrix(*q); }
void convertRotMatrixToQuat(QUAT* q, const ROTMATRIX* m) { *q = toQuaternion(*m); }
void convertEulerToRotMatrix(ROTMATRIX* m, const EULER* e) { *m = toMatrix(*e); }
void convertRotMatrixToEuler(EULER* e, const ROTMATRIX* m) { *e = toEulerAngles(*m); }
void convertQuatToEuler(EULER* e, const QUAT* q) { *e = toEulerAngles(*q); }
void convertEulerToQuat(QUAT* q, const EULER* e) { *q = toQuaternion(*e); }

// The product is formed before toArray writes, so vectorOut may be the same array as vector.
void applyRotMatrixToVector(const ROTMATRIX* m, double* vectorOut, const double* vector) {
    toArray(*m * fromArray(vector), vectorOut);
}
void applyInverseRotMatrixToVector(const ROTMATRIX* m, double* vectorOut, const double* vector) {
    toArray(m->inverse() * fromArray(vector), vectorOut);
}

void printQuat(const QUAT* q, FILE* stream) {
    std::fprintf(stream, "%.15g %.15g %.15g %.15g", q->p[0], q->p[1], q->p[2], q->p[3]);
}

void printEulerDeg(const EULER* e, FILE* stream) {
    std::fprintf(stream, "%.15g %.15g %.15g", angles::degrees(e->phi), angles::degrees(e->theta),
                 angles::degrees(e->psi));
}
