/*
 * Carries directions from the mean equator and equinox of one date to those of another. The matrix
 * routines go through J2000: each date has a matrix leading there, and the second one is inverted
 * to lead out again. atSaisa stands apart, with older angles applied directly to longitude and
 * latitude.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "atframes.h"

using angles::radiansPerDegree;

void atPrecessRMJ2000(double mjd, AtRotMat* rm) {
    // Lieske et al. (1977), in centuries from J2000 and arcseconds.
    const double t = (mjd - 51544.5) / 36525;
    // The factor t outside makes all three angles vanish at J2000, where the matrix is the
    // identity.
    const double zeta = t * (2306.2181 + t * (0.30188 + 0.017998 * t)) * angles::radiansPerArcsec;
    const double z = t * (2306.2181 + t * (1.09468 + 0.018203 * t)) * angles::radiansPerArcsec;
    const double theta = t * (2004.3109 - t * (0.42665 + 0.041833 * t)) * angles::radiansPerArcsec;
    // These angles lead from J2000 to the date; the way back turns around the same axes.
    const AtEuler back{z, -theta, zeta};
    atEulerToRM(&back, rm);
}

int atPrecessRM(double mjd0, double mjd1, AtRotMat* rm) {
    AtRotMat toJ2000, other, fromJ2000;
    atPrecessRMJ2000(mjd0, &toJ2000);
    atPrecessRMJ2000(mjd1, &other);
    // The matrix for mjd1 leads to J2000 as well, and its inverse is the second half of the way.
    atInvRotMat(&other, &fromJ2000);
    return atRMProd(&toJ2000, &fromJ2000, rm);
}

int atPrecessEuler(double mjd0, double mjd1, AtEuler* ea) {
    AtRotMat rm;
    atPrecessRM(mjd0, mjd1, &rm);
    atRMToEuler(&rm, ea);
    return 0;
}

int atPrecession(double mjd0, const AtVect* x0, double mjd1, AtVect* x1) {
    AtRotMat rm;
    atPrecessRM(mjd0, mjd1, &rm);
    return atRotVect(&rm, x0, x1);
}

int atSaisa(const AtPolVect* before, AtPolVect* after, double mjdFrom, double mjdTo) {
    // Newcomb's angles in arcseconds, the centuries tropical ones from the start of 1900.
    const double start = (mjdFrom - 15020) / 36524.22, t = (mjdTo - mjdFrom) / 36524.22;
    const double zetaSeconds = (2304.25 + 1.396 * start + (0.302 + 0.018 * t) * t) * t;
    const double zeta = zetaSeconds * radiansPerDegree / 3600;
    const double z = (zetaSeconds + 0.791 * t * t) * radiansPerDegree / 3600;
    const double theta =
        (2004.682 - 0.853 * start + (-0.426 - 0.042 * t) * t) * t * radiansPerDegree / 3600;
    // All that is needed of before is read ahead of the first write to after, so both may be the
    // same record. The distance in after isn't set.
    const double cosDec = std::cos(before->lat), sinDec = std::sin(before->lat);
    const double ra = before->lon + zeta;
    const double a = cosDec * std::sin(ra);
    const double b = std::cos(theta) * cosDec * std::cos(ra) - std::sin(theta) * sinDec;
    const double c = std::sin(theta) * cosDec * std::cos(ra) + std::cos(theta) * sinDec;
    // With both components atan2 finds the right quadrant.
    after->lon = angles::wrapped(std::atan2(a, b) + z);
    // The hypotenuse is never negative, which keeps the latitude within a quarter turn, and near
    // the poles this stays more exact than an arcsine.
    after->lat = std::atan2(c, std::hypot(a, b));
    return 0;
}
