#include <cmath>

#include "arithmetic/angles.h"
#include "atvector.h"

int atAddVect(const AtVect* x, const AtVect* y, AtVect* z) {
    *z = {x->x + y->x, x->y + y->y, x->z + y->z};
    return 0;
}

int atSubVect(const AtVect* x, const AtVect* y, AtVect* z) {
    *z = {x->x - y->x, x->y - y->y, x->z - y->z};
    return 0;
}

int atMulVect(double f, const AtVect* x, AtVect* z) {
    *z = {f * x->x, f * x->y, f * x->z};
    return 0;
}

int atDivVect(double divisor, const AtVect* x, AtVect* z) {
    if (divisor == 0) return -1;
    *z = {x->x / divisor, x->y / divisor, x->z / divisor};
    return 0;
}

int atMulAddVect(double f, const AtVect* x, double g, const AtVect* y, AtVect* z) {
    *z = {f * x->x + g * y->x, f * x->y + g * y->y, f * x->z + g * y->z};
    return 0;
}

int atCopyVect(const AtVect* x, AtVect* z) {
    *z = *x;
    return 0;
}

int atInvVect(const AtVect* x, AtVect* z) {
    *z = {-x->x, -x->y, -x->z};
    return 0;
}

double atNorm(const AtVect* x) { return std::sqrt(atScalProd(x, x)); }

double atScalProd(const AtVect* x, const AtVect* y) {
    return x->x * y->x + x->y * y->y + x->z * y->z;
}

int atNormVect(const AtVect* x, AtVect* z) {
    const double square = atScalProd(x, x);
    if (square == 0) {
        *z = {0, 0, 0};
        return -1;
    }
    return square == 1 ? atCopyVect(x, z) : atDivVect(std::sqrt(square), x, z);
}

int atVectProd(const AtVect* x, const AtVect* y, AtVect* z) {
    *z = {x->y * y->z - x->z * y->y, x->z * y->x - x->x * y->z, x->x * y->y - x->y * y->x};
    return 0;
}

int atAngDistance(const AtVect* x, const AtVect* y, double* angle) {
    *angle = 0;
    AtVect a, b, sum, difference;
    if (atNormVect(x, &a) != 0 || atNormVect(y, &b) != 0) return -1;
    atAddVect(&a, &b, &sum);
    atSubVect(&a, &b, &difference);
    *angle = 2 * std::atan2(atNorm(&difference), atNorm(&sum));
    return 0;
}

int atCrossPts(const AtVect* x, double r1, const AtVect* y, double r2, AtVect z[2]) {
    AtVect normal;
    atVectProd(x, y, &normal);
    const double length = atNorm(&normal);
    if (length < 1e-12) return -1;
    // The point of the centres' plane that is above both circles' planes: its products with the
    // centres are those of all points of the circles.
    AtVect alongFirst, alongSecond, foot;
    atVectProd(y, &normal, &alongFirst);
    atVectProd(&normal, x, &alongSecond);
    atMulAddVect(atNorm(x) * std::cos(r1) / (length * length), &alongFirst,
                 atNorm(y) * std::cos(r2) / (length * length), &alongSecond, &foot);
    const double distance = atNorm(&foot);
    if (distance > 1.000000000001) return 10;
    if (distance > 0.999999999999) {
        atNormVect(&foot, &z[0]);
        z[1] = z[0];
        return 0;
    }
    const double offset = std::sqrt(1 - distance * distance) / length;
    atMulAddVect(1, &foot, offset, &normal, &z[0]);
    atMulAddVect(1, &foot, -offset, &normal, &z[1]);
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
