/// Vectors and directions. The conventions of all functions are in kelvaro.h.
#pragma once

#include "arithmetic/vector3.h"

using AtVect = vector3::Vector;

/// A vector in polar form.
struct AtPolVect {
    double r, lon, lat;
};

#pragma GCC visibility push(default)
extern "C" {

// z may be one of the inputs.
int atAddVect(const AtVect* x, const AtVect* y, AtVect* z);
int atSubVect(const AtVect* x, const AtVect* y, AtVect* z);
int atMulVect(double f, const AtVect* x, AtVect* z);
/// -1 for a zero divisor, with z left as it was.
int atDivVect(double divisor, const AtVect* x, AtVect* z);
/// z = f x + g y
int atMulAddVect(double f, const AtVect* x, double g, const AtVect* y, AtVect* z);
int atCopyVect(const AtVect* x, AtVect* z);
int atInvVect(const AtVect* x, AtVect* z);
/// -1 for the zero vector, which z then is too.
int atNormVect(const AtVect* x, AtVect* z);

double atNorm(const AtVect* x);
double atScalProd(const AtVect* x, const AtVect* y);
/// z must be neither x nor y.
int atVectProd(const AtVect* x, const AtVect* y, AtVect* z);

/// The angle between two vectors of any length, precise near 0 and pi too; 0 and status -1 when one
/// is zero.
int atAngDistance(const AtVect* x, const AtVect* y, double* angle);
/// The two points where the circles of radius r1 around x and r2 around y cross on the unit sphere,
/// the one on the side of x cross y first. Status -1 for parallel centres, 10 when the circles
/// don't meet; z is then left as it was.
int atCrossPts(const AtVect* x, double r1, const AtVect* y, double r2, AtVect z[2]);

int atPolToVect(const AtPolVect* p, AtVect* x);
int atPolDegToVect(double r, double lonDeg, double latDeg, AtVect* x);
/// -1 for the zero vector, whose angles are 0.
int atVectToPol(const AtVect* x, AtPolVect* p);
int atVectToPolDeg(const AtVect* x, double* r, double* lonDeg, double* latDeg);
}
#pragma GCC visibility pop
