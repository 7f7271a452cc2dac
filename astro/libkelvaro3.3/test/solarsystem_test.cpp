/*
 * Compares the library's positions of Sun, planets and Moon, and its aberration, with those of
 * ERFA on the dates that forDates supplies. Directions are compared by their angular separation
 * and distances separately, because an angle says nothing about length. ERFA's results are first
 * brought to the library's origin and units. Two tests use single dates with fixed expected
 * numbers instead. The tolerances reflect how far the simpler formulas may stray.
 */
#include <erfa.h>
#include <erfam.h>

#include <cmath>

#include "dates.h"
#include "records.h"

namespace {

constexpr double degree = M_PI / 180, arcsecond = degree / 3600;
constexpr double kmPerAstronomicalUnit = 149597870;

struct Earth {
    AtVect sun;          ///< from the Earth, astronomical units
    double velocity[3];  ///< barycentric, of light's
    double sunDistance;

    explicit Earth(double mjd) {
        double heliocentric[2][3], barycentric[2][3];
        // ERFA takes a Julian date in two parts; the constant is the offset of the modified Julian
        // date, and keeping it apart preserves precision.
        eraEpv00(2400000.5, mjd, heliocentric, barycentric);
        // ERFA gives the Earth as seen from the Sun, so the sign is reversed.
        sun = {-heliocentric[0][0], -heliocentric[0][1], -heliocentric[0][2]};
        // From astronomical units per day to a fraction of light's speed: ERFA_AULT is the light
        // time of one unit in seconds. About 0.0172 * 499 / 86400 gives 1e-4.
        for (int i = 0; i < 3; ++i) velocity[i] = barycentric[1][i] * ERFA_AULT / ERFA_DAYSEC;
        sunDistance = atNorm(&sun);
    }
};

double separation(const AtVect& a, const AtVect& b) {
    double angle;
    atAngDistance(&a, &b, &angle);
    return angle;
}

TEST(Sun, BothPositionsAgreeWithTheEphemeris) {
    forDates([](double mjd) {
        const Earth earth(mjd);
        AtVect sun, planets[AT_PLANETS];
        double sizes[AT_PLANETS], magnitudes[AT_PLANETS];
        atSun(mjd, &sun);
        atPlanet(mjd, planets, sizes, magnitudes);
        // atSun and atPlanet both have to meet the same limits.
        for (const AtVect& found : {sun, planets[AT_SUN]}) {
            EXPECT_LT(separation(found, earth.sun), 50 * arcsecond) << mjd;
            EXPECT_NEAR(atNorm(&found), earth.sunDistance, 4e-4) << mjd;
        }
        // The size shrinks with the distance of the date, while the magnitude below is one
        // constant for all dates.
        EXPECT_NEAR(sizes[AT_SUN], 0.00465247 / earth.sunDistance, 3e-6);
        EXPECT_EQ(magnitudes[AT_SUN], -26.55);
    });
}

TEST(Planets, OrbitsAgreeWithTheEphemeris) {
    // index is the place in the library's arrays, number the planet's number for ERFA.
    const struct {
        int index, number;
        double tolerance;
    } cases[] = {{AT_MERCURY, 1, 30 * arcsecond}, {AT_VENUS, 2, 30 * arcsecond},
                 {AT_MARS, 4, 100 * arcsecond},   {AT_JUPITER, 5, degree},
                 {AT_SATURN, 6, degree},          {AT_URANUS, 7, degree},
                 {AT_NEPTUNE, 8, degree}};
    forDates([&](double mjd) {
        AtVect planets[AT_PLANETS];
        double sizes[AT_PLANETS], magnitudes[AT_PLANETS];
        atPlanet(mjd, planets, sizes, magnitudes);
        for (const auto& [index, number, tolerance] : cases) {
            double expected[2][3];
            eraPlan94(2400000.5, mjd, number, expected);
            AtVect fromSun;
            // ERFA's planets are seen from the Sun and the library's from the Earth, so the Sun is
            // subtracted before comparing.
            atSubVect(&planets[index], &planets[AT_SUN], &fromSun);
            EXPECT_LT(separation(fromSun, {expected[0][0], expected[0][1], expected[0][2]}),
                      tolerance)
                << number << " at " << mjd;
        }
    });
}

TEST(Planets, SizesAndMagnitudesFollowTheDistances) {
    AtVect planets[AT_PLANETS];
    double sizes[AT_PLANETS], magnitudes[AT_PLANETS];
    // Opposition of Jupiter on 2010-09-21, 3.954 and 4.957 astronomical units from Earth and Sun.
    atPlanet(55460, planets, sizes, magnitudes);
    // The size is an angular radius, not a diameter: Jupiter's 71,500 km at 3.954 astronomical
    // units are 24.9 arcseconds.
    EXPECT_NEAR(sizes[AT_JUPITER] / arcsecond, 24.9, 0.1);
    EXPECT_NEAR(magnitudes[AT_JUPITER], -2.5, 0.1);
}

TEST(Moon, AgreesWithTheEphemeris) {
    forDates([](double mjd) {
        double expected[2][3];
        eraMoon98(2400000.5, mjd, expected);
        const AtVect moon{expected[0][0], expected[0][1], expected[0][2]};
        AtVect found;
        double size, phase, distance;
        EXPECT_EQ(atMoon(mjd, &found, &size, &phase, &distance), 0);
        EXPECT_LT(separation(found, moon), 70 * arcsecond) << mjd;
        // ERFA gives astronomical units and the library kilometres.
        EXPECT_NEAR(distance, atNorm(&moon) * kmPerAstronomicalUnit, 45) << mjd;
        EXPECT_NEAR(atNorm(&found), distance, 1e-6);
        // Again the angular radius, about 0.0045 at 384,400 km.
        EXPECT_NEAR(size, std::atan(1738 / distance), 1e-15);

        // Cosines are compared so that neither the sign of the phase nor whole turns matter. Near
        // a quarter moon 8 degrees change the cosine by 0.14, which fits into 0.2.
        AtVect sun;
        atSun(mjd, &sun);
        // The mean elongation runs up to 8 degrees beside the true one.
        EXPECT_NEAR(std::cos(phase), std::cos(separation(sun, found)), 0.2) << mjd;
    });
}

TEST(Moon, AtTheEpochOfJ2000) {
    AtVect moon;
    double size, phase, distance, r, ra, dec;
    atMoon(51544.5, &moon, &size, &phase, &distance);
    atVectToPolDeg(&moon, &r, &ra, &dec);
    EXPECT_NEAR(ra, 222.446, 5e-4);
    EXPECT_NEAR(dec, -10.899, 5e-4);
    EXPECT_NEAR(distance, 4.0243e5, 5);
}

TEST(Aberration, AgreesWithTheStandard) {
    // All are unit vectors, as eraAb requires.
    const AtVect stars[] = {{1, 0, 0}, {0, -0.6, 0.8}, {0.48, 0.64, -0.6}, {0, 0, 1}};
    forDates([&](double mjd) {
        Earth earth(mjd);
        const double speed = std::hypot(earth.velocity[0], earth.velocity[1], earth.velocity[2]);
        for (const AtVect& star : stars) {
            double natural[3] = {star.x, star.y, star.z}, proper[3];
            // The square root is the reciprocal of the Lorentz factor, which eraAb expects
            // ready-made along with the distance to the Sun.
            eraAb(natural, earth.velocity, earth.sunDistance, std::sqrt(1 - speed * speed), proper);
            AtVect apparent = star;
            // Input and output are the same vector, so this also shows that the call works in
            // place.
            atAberration(mjd, &apparent, &apparent);
            EXPECT_LT(separation(apparent, {proper[0], proper[1], proper[2]}), 0.4 * arcsecond)
                << mjd;
            atInvAberration(mjd, &apparent, &apparent);
            // The way back need not be exact: 2e-8 is about 0.004 arcseconds, of the order of the
            // squared velocity.
            EXPECT_THAT(apparent, VectorNear(star, 2e-8));
        }
    });
}

}  // namespace
