/*
 * Computes the Sun's position from a short series and uses it to shift directions for the Earth's
 * motion. The series gives a vector in the B1950 frame, which a matrix made once turns to J2000.
 * Aberration works in the frame of date: directions go there from J2000, are shifted, and come
 * back.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "atframes.h"
#include "atsolarsystem.h"
#include "b1950.h"

using angles::radiansPerDegree;

const AtRotMat& kelvaro::fromB1950() {
    // Made at the first call and kept; the language lets only one thread initialise it.
    static const AtRotMat rm = [] {
        AtRotMat made;
        atPrecessRMJ2000(mjdB1950, &made);
        return made;
    }();
    return rm;
}

int atSun(double mjd, AtVect* position) {
    const double days = mjd - 45000;
    // fmod drops whole turns before the small terms are added, which keeps the angles small far
    // from the starting day.
    const double anomaly = (27.26464 + std::fmod(0.985600267 * days, 360)) * radiansPerDegree;
    const double sine = std::sin(anomaly), sineOfTwice = std::sin(2 * anomaly);
    const double longitude =
        (std::fmod(0.985609104 * days, 360) - 50.55138 + 1.91553 * sine + 0.0201 * sineOfTwice) *
        radiansPerDegree;
    const double distance = 1.00014 - 0.01672 * std::cos(anomaly) - 0.00014 * sineOfTwice;
    const AtVect old{distance * std::cos(longitude), 0.91744 * distance * std::sin(longitude),
                     0.39788 * distance * std::sin(longitude)};
    return atRotVect(&kelvaro::fromB1950(), &old, position);
}

namespace {

/// Moves a direction by the Earth's motion, or with a negative sign back.
int shift(double mjd, double sign, const AtVect* from, AtVect* to) {
    constexpr double aberration = 9.936508e-5;
    constexpr double cosObliquity = 0.9174734816711007, sinObliquity = 0.39779694623049655;
    AtRotMat toJ2000, toDate;
    atPrecessRMJ2000(mjd, &toJ2000);
    atInvRotMat(&toJ2000, &toDate);

    AtVect sun, sunOfDate, direction;
    atSun(mjd, &sun);
    atRotVect(&toDate, &sun, &sunOfDate);
    // Turning the Sun back about the x axis by the obliquity gives its ecliptic longitude. The
    // Earth moves 90 degrees behind that: for longitude 0 the motion is (0, -cosObliquity,
    // -sinObliquity).
    const double longitude =
        std::atan2(cosObliquity * sunOfDate.y + sinObliquity * sunOfDate.z, sunOfDate.x);
    const AtVect motion{std::sin(longitude), -cosObliquity * std::cos(longitude),
                        -sinObliquity * std::cos(longitude)};

    atRotVect(&toDate, from, &direction);
    // Only what is across the line of sight shifts the direction.
    const double along = atScalProd(&direction, &motion);
    AtVect across, shifted;
    // This removes the part along the direction only if the direction has length 1, so callers
    // must pass unit vectors.
    atMulAddVect(1, &motion, -along, &direction, &across);
    atMulAddVect(1, &direction, sign * aberration, &across, &shifted);
    return atRotVect(&toJ2000, &shifted, to);
}

}  // namespace

int atAberration(double mjd, const AtVect* trueDirection, AtVect* apparent) {
    return shift(mjd, 1, trueDirection, apparent);
}

// The shift is taken at the apparent direction, not the true one, so a round trip agrees only to
// about aberration squared, 1e-8 radians.
int atInvAberration(double mjd, const AtVect* apparent, AtVect* trueDirection) {
    return shift(mjd, -1, apparent, trueDirection);
}
