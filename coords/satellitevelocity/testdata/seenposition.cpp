/*
 * Gives the position at which a moving observer sees a true one, with ERFA's rigorous aberration,
 * and the angle between two positions, both in degrees.
 */
#include "seenposition.h"

#include <erfa.h>
#include <erfam.h>

#include <cmath>

Position seenFrom(const Motion& motion, const Position& position) {
    constexpr double lightDay = 173.1446327, lightSpeed = 299792.458;  // AU/day, km/s
    double heliocentric[2][3], earth[2][3], velocity[3], natural[3], proper[3];
    eraEpv00(ERFA_DJM0, motion.mjd, heliocentric, earth);
    for (int i = 0; i < 3; ++i)
        velocity[i] = motion.annual * earth[1][i] / lightDay + motion.orbital[i] / lightSpeed;
    eraS2c(position.ra * ERFA_DD2R, position.dec * ERFA_DD2R, natural);
    // eraAb takes the velocity in units of the speed of light, the distance to the Sun in AU, here
    // 1, and the inverse Lorentz factor.
    eraAb(natural, velocity, 1, std::sqrt(1 - eraPdp(velocity, velocity)), proper);
    double ra = 0, dec = 0;
    eraC2s(proper, &ra, &dec);
    return {eraAnp(ra) * ERFA_DR2D, dec * ERFA_DR2D};
}

double distance(const Position& one, const Position& other) {
    return eraSeps(one.ra * ERFA_DD2R, one.dec * ERFA_DD2R, other.ra * ERFA_DD2R,
                   other.dec * ERFA_DD2R) *
           ERFA_DR2AS;
}
