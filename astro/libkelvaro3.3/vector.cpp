/*
 * Does vector arithmetic, geometry on the unit sphere and polar conversion behind C-style
 * functions that write through pointers and return a status. A zero divisor or a missing direction
 * gives -1, circles that do not meet give 10. The functions in degrees only convert units around
 * those in radians, so the zero vector is handled in one place.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "atvector.h"

int atAddVect(const AtVect* x, const AtVect* y, AtVect* z) {
    *z = *x + *y;
    return 0;
}

int atSubVect(const AtVect* x, const AtVect* y, AtVect* z) {
    *z = *x - *y;
    return 0;
}

int atMulVect(double f, const AtVect* x, AtVect* z) {
    *z = f * *x;
    return 0;
}

int atDivVect(double divisor, const AtVect* x, AtVect* z) {
    if (divisor == 0) return -1;
    *z = *x / divisor;
    return 0;
}

int atMulAddVect(double f, const AtVect* x, double g, const AtVect* y, AtVect* z) {
    *z = f * *x + g * *y;
    return 0;
}

int atCopyVect(const AtVect* x, AtVect* z) {
    *z = *x;
    return 0;
}

int atInvVect(const AtVect* x, AtVect* z) {
    *z = -*x;
    return 0;
}

double atNorm(const AtVect* x) { return length(*x); }
double atScalProd(const AtVect* x, const AtVect* y) { return dot(*x, *y); }

int atNormVect(const AtVect* x, AtVect* z) {
    const double square = dot(*x, *x);
    if (square == 0) {
        *z = {0, 0, 0};
        return -1;
    }
    return square == 1 ? atCopyVect(x, z) : atDivVect(std::sqrt(square), x, z);
}

int atVectProd(const AtVect* x, const AtVect* y, AtVect* z) {
    *z = cross(*x, *y);
    return 0;
}

int atAngDistance(const AtVect* x, const AtVect* y, double* angle) {
    *angle = 0;
    // For unit vectors at an angle t the difference has length 2 sin(t/2) and the sum 2 cos(t/2).
    // At a right angle both are sqrt(2), atan2 gives pi/4 and doubling pi/2. Unlike an arc cosine
    // this stays accurate near 0 and pi.
    AtVect a, b;
    if (atNormVect(x, &a) != 0 || atNormVect(y, &b) != 0) return -1;
    *angle = 2 * std::atan2(length(a - b), length(a + b));
    return 0;
}

int atCrossPts(const AtVect* x, double r1, const AtVect* y, double r2, AtVect z[2]) {
    const AtVect normal = cross(*x, *y);
    const double sine = length(normal);
    // Equal or opposite centres span no plane, and the divisions by sine below would blow up.
    if (sine < 1e-12) return -1;
    // The point of the centres' plane that is above both circles' planes: its products with the
    // centres are those of all points of the circles.
    const AtVect foot = length(*x) * std::cos(r1) / (sine * sine) * cross(*y, normal) +
                        length(*y) * std::cos(r2) / (sine * sine) * cross(normal, *x);
    const double distance = length(foot);
    if (distance > 1.000000000001) return 10;
    // Within 1e-12 of the sphere counts as touching; a distance just over 1 would otherwise give
    // the root below a negative argument.
    if (distance > 0.999999999999) {
        z[0] = z[1] = unit(foot);
        return 0;
    }
    // By Pythagoras the crossing points lie sqrt(1 - distance^2) from foot along the normal, whose
    // own length, sine, is divided out.
    const double offset = std::sqrt(1 - distance * distance) / sine;
    z[0] = foot + offset * normal;
    z[1] = foot - offset * normal;
    return 0;
}

int atPolToVect(const AtPolVect* p, AtVect* x) {
    const double cosLat = std::cos(p->lat);
    *x = {p->r * cosLat * std::cos(p->lon), p->r * cosLat * std::sin(p->lon),
          p->r * std::sin(p->lat)};
    return 0;
}

int atPolDegToVect(double r, double lonDeg, double latDeg, AtVect* x) {
    const AtPolVect p{r, lonDeg * angles::radiansPerDegree, latDeg * angles::radiansPerDegree};
    return atPolToVect(&p, x);
}

int atVectToPol(const AtVect* x, AtPolVect* p) {
    // The longitude from atan2 lies between -pi and pi; wrapped moves it to the range from 0 to 2
    // pi, so {0, -1, 0} gets 3 pi / 2.
    const double r = atNorm(x);
    if (r == 0) {
        *p = {0, 0, 0};
        return -1;
    }
    *p = {r, angles::wrapped(std::atan2(x->y, x->x)),
          std::atan2(x->z, std::sqrt(x->x * x->x + x->y * x->y))};
    return 0;
}

int atVectToPolDeg(const AtVect* x, double* r, double* lonDeg, double* latDeg) {
    AtPolVect p;
    const int status = atVectToPol(x, &p);
    *r = p.r;
    *lonDeg = p.lon * angles::degreesPerRadian;
    *latDeg = p.lat * angles::degreesPerRadian;
    return status;
}
