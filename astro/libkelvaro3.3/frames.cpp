/*
 * Converts sky positions in degrees between frames. The ecliptic pair is worked out here as a turn
 * around the x axis, while the B1950 and galactic conversions go through inDegrees to the radian
 * routines of fk4fk5.h. Nothing is kept between calls; results go straight to the caller's two
 * pointers, which must be distinct.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "atframes.h"
#include "fk4fk5.h"

using angles::degreesPerRadian, angles::radiansPerDegree;

namespace {

// The mean obliquity of J2000.
constexpr double cosObliquity = 0.917482062069259, sinObliquity = 0.3977771559317358;
constexpr double rounding = 1e-15;

/// A direction's longitude and latitude after a turn of the frame around the x axis, in degrees.
void turnAroundX(double sine, double lon, double lat, double* newLon, double* newLat) {
    const double cosLat = std::cos(lat * radiansPerDegree),
                 sinLat = std::sin(lat * radiansPerDegree);
    const double x = std::cos(lon * radiansPerDegree) * cosLat;
    const double across = std::sin(lon * radiansPerDegree) * cosLat;
    // With the positive sine, lon 90 and lat 0 give y = 0.917 and z = -0.398, a latitude of about
    // -23.44.
    const double y = across * cosObliquity + sinLat * sine;
    const double z = sinLat * cosObliquity - across * sine;
    // At a pole x and y are mere rounding noise, from which atan2 would make an arbitrary
    // longitude.
    if (std::fabs(x) < rounding && std::fabs(y) < rounding) {
        *newLon = 0;
        *newLat = z > 0 ? 90 : -90;
        return;
    }
    // Noise around zero is cut to exactly 0 before wrapping, so that a tiny negative angle can't
    // land at the far end of the circle.
    const double angle = std::atan2(y, x);
    *newLon = std::fabs(angle) < rounding ? 0 : angles::wrapped(angle * degreesPerRadian, 360);
    *newLat = std::fabs(z) < rounding ? 0 : std::atan2(z, std::hypot(x, y)) * degreesPerRadian;
}

/// Calls a conversion that works in radians, by address.
template <class Conversion>
void inDegrees(double lon, double lat, double* newLon, double* newLat, Conversion convert) {
    const double lonRadians = lon * radiansPerDegree, latRadians = lat * radiansPerDegree;
    // The outputs hold radians until they are scaled in place below.
    convert(&lonRadians, &latRadians, newLon, newLat);
    *newLon *= degreesPerRadian;
    *newLat *= degreesPerRadian;
}

constexpr double epoch1950 = 1950;

}  // namespace

void atJ2000ToEcliptic(double ra, double dec, double* lon, double* lat) {
    turnAroundX(sinObliquity, ra, dec, lon, lat);
}

void atEclipticToJ2000(double lon, double lat, double* ra, double* dec) {
    // The opposite sine transposes the rotation, which undoes atJ2000ToEcliptic.
    turnAroundX(-sinObliquity, lon, lat, ra, dec);
}

void atJ2000toB1950(double ra, double dec, double* ra1950, double* dec1950) {
    inDegrees(ra, dec, ra1950, dec1950, [](const double* a, const double* d, double* r, double* s) {
        double pmRa, pmDec;
        // A star at rest in FK5 moves in FK4; that motion is dropped, so the place holds for epoch
        // 1950.
        sla_fk54z__(a, d, &epoch1950, r, s, &pmRa, &pmDec);
    });
}

void atB1950toJ2000(double ra1950, double dec1950, double* ra, double* dec) {
    inDegrees(ra1950, dec1950, ra, dec, [](const double* a, const double* d, double* r, double* s) {
        sla_fk45z__(a, d, &epoch1950, r, s);
    });
}

void atJ2000toGal(double ra, double dec, double* l, double* b) {
    inDegrees(ra, dec, l, b, sla_eqgal__);
}

void atGaltoJ2000(double l, double b, double* ra, double* dec) {
    inDegrees(l, b, ra, dec, sla_galeq__);
}

void atB1950toGal(double ra1950, double dec1950, double* l, double* b) {
    inDegrees(ra1950, dec1950, l, b, sla_eg50__);
}

void atGaltoB1950(double l, double b, double* ra1950, double* dec1950) {
    inDegrees(l, b, ra1950, dec1950, sla_ge50__);
}
