/*
 * Checks the ephemeris against two fixed values and against ERFA's Earth positions and velocities
 * over some 58 years.
 */
#include "ephemeris.h"

#include <erfa.h>
#include <erfam.h>
#include <gmock/gmock.h>

#include <cmath>

namespace {

TEST(Ephemeris, LongitudeAtKnownDates) {
    EXPECT_NEAR(earth_longitude(51545.5), 11.180403, 5e-7);
    // Here the mean longitude's remainder is negative, about -5.22.
    EXPECT_NEAR(earth_longitude(40000), 1.07793, 5e-6);
}

TEST(Ephemeris, FollowsTheSunADegreeBehindAndPointsAgainstTheMotion) {
    for (double mjd = 40952; mjd < 62137; mjd += 40.7) {
        double earth[2][3], barycentric[2][3], sun[3], against[3];
        eraEpv00(2400000.5, mjd, earth, barycentric);
        const double longitude = earth_longitude(mjd);
        sun_position(longitude, sun);
        const double speed = earth_velocity(longitude, against);
        // earth[0] points from the Sun to the Earth, hence the angle near pi.
        EXPECT_LT(M_PI - eraSepp(sun, earth[0]), 0.03) << mjd;
        // The orbit is taken as a circle, which is another degree.
        EXPECT_LT(M_PI - eraSepp(against, earth[1]), 0.05) << mjd;
        // ERFA gives au per day; light time per au over seconds per day makes that a fraction of
        // light speed.
        EXPECT_NEAR(speed, eraPm(earth[1]) * ERFA_AULT / ERFA_DAYSEC, 2e-6) << mjd;
        EXPECT_NEAR(eraPm(sun), 1, 2e-7);
        EXPECT_NEAR(eraPm(against), 1, 2e-7);
    }
}

}  // namespace
