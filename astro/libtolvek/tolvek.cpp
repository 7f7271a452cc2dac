/*
 * Adds the Earth's motion around the Sun to the satellite's around the Earth and gives the total
 * speed with the reversed direction. findAberrationCorrection brings each chosen part to a speed
 * in units of the speed of light and a unit vector, turns it round if asked, has
 * calcTotalSatVelocity add the two and negates the sum.
 */
#include "tolvek.h"

#include <cmath>
#include <cstdio>

#include "arithmetic/angles.h"
#include "arithmetic/day.h"
#include "arithmetic/vector3.h"
#include "atsolarsystem.h"

// The satellite's speed in km/s and its direction, at a time in seconds. Returns 0 for success.
extern "C" int findSplitOrbVelocityInGenOrbFile(void* orbit, double* speed, double* direction,
                                                double time);

using vector3::fromArray, vector3::toArray, vector3::Vector;

namespace {

constexpr double speedOfLight = 299792.458;  // km/s

Vector sunAt(double mjd) {
    AtVect positions[AT_PLANETS];
    double sizes[AT_PLANETS], magnitudes[AT_PLANETS];
    // The call takes arrays for all the bodies at once, though only the Sun's position is used.
    atPlanet(mjd, positions, sizes, magnitudes);
    return positions[AT_SUN];
}

}  // namespace

void negate3Vector(double v[3]) { toArray(-fromArray(v), v); }

void convertLongLatDegToUnitv(double lon, double lat, double v[3]) {
    const double lonRadians = angles::radians(lon), latRadians = angles::radians(lat);
    v[0] = std::cos(latRadians) * std::cos(lonRadians);
    v[1] = std::cos(latRadians) * std::sin(lonRadians);
    v[2] = std::sin(latRadians);
}

int convertUnitvToLongLatDeg(const double v[3], double* lon, double* lat) {
    *lon = *lat = 0;
    const double r = length(fromArray(v));
    if (r == 0) {
        std::fputs("Cannot convert null unit vector to long and lat\n", stderr);
        return 1;
    }
    const double fromAxis = std::sqrt(v[0] * v[0] + v[1] * v[1]);
    *lat = angles::degrees(std::asin(v[2] / r));
    // Beside a pole and beside the x axis a longitude would be rounding noise.
    if (fromAxis < 1e-12) return 0;
    // A tiny negative y would come out of the wrapping as almost 360 degrees, so the longitude is
    // set to exactly 0, or to 180 on the negative side of x.
    if (std::fabs(v[1] / fromAxis) < 1e-12)
        *lon = v[0] > 0 ? 0 : 180;
    else
        *lon = angles::degrees(angles::wrapped(std::atan2(v[1], v[0])));
    return 0;
}

void earthVelcAtMJD(double mjd, double velocity[3]) {
    // The two positions are one minute apart and centred on mjd. Their difference in astronomical
    // units becomes km, then km/s by the 60, then a fraction of the speed of light: a typical
    // 1.2e-5 gives about 1e-4.
    constexpr double halfMinute = 30 / day::seconds, kmPerAstronomicalUnit = 149597870;
    // The Sun seems to move the opposite way.
    const double scale = -kmPerAstronomicalUnit / 60 / speedOfLight;
    toArray(scale * (sunAt(mjd + halfMinute) - sunAt(mjd - halfMinute)), velocity);
}

int calcTotalSatVelocity(double* totalSpeed, double direction[3], const double earthDirection[3],
                         const double orbitDirection[3], double earthSpeed, double orbitSpeed) {
    const Vector sum =
        earthSpeed * fromArray(earthDirection) + orbitSpeed * fromArray(orbitDirection);
    *totalSpeed = length(sum);
    // Without a length the division below would yield no direction.
    if (*totalSpeed == 0) return 1;
    toArray(sum / *totalSpeed, direction);
    return 0;
}

int findAberrationCorrection(void* orbit, int annual, int orbital, int invertAnnual,
                             int invertOrbital, double* totalSpeed, double mjd, double mjdref,
                             double direction[3]) {
    // The zeros make a part that is not chosen add nothing to the sum.
    double earthSpeed = 0, earthDirection[3] = {}, orbitSpeed = 0, orbitDirection[3] = {};
    int status = 0;
    if (annual) {
        // The array first holds the whole velocity, which is then split into its length and a unit
        // vector.
        earthVelcAtMJD(mjd, earthDirection);
        earthSpeed = length(fromArray(earthDirection));
        toArray(fromArray(earthDirection) / earthSpeed, earthDirection);
    }
    if (invertAnnual) negate3Vector(earthDirection);
    if (orbital) {
        // A failure does not end the function: the sum is still formed, and the status is returned
        // after it.
        status = findSplitOrbVelocityInGenOrbFile(orbit, &orbitSpeed, orbitDirection,
                                                  (mjd - mjdref) * day::seconds);
        orbitSpeed /= speedOfLight;
    }
    if (invertOrbital) negate3Vector(orbitDirection);
    // calcTotalSatVelocity does not write direction when the sum is zero, so the zeros must be
    // there beforehand.
    for (int i = 0; i < 3; ++i) direction[i] = 0;
    calcTotalSatVelocity(totalSpeed, direction, earthDirection, orbitDirection, earthSpeed,
                         orbitSpeed);
    negate3Vector(direction);
    return status;
}
