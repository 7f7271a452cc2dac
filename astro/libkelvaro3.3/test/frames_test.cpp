/*
 * Compares precession, sky coordinate frames and star catalogue conversions with ERFA, known
 * places and their own inverses. forDates and forDirections supply the samples, and distance()
 * reduces two places to one angle on the sky. The functions prefixed at take MJDs as dates, and
 * their frame conversions work in degrees, while the ones prefixed sla_ receive every argument by
 * address, angles in radians. No test depends on another one having run.
 */
#include <erfa.h>

#include <cmath>

#include "dates.h"
#include "fk4fk5.h"
#include "records.h"

namespace {

constexpr double pi = M_PI, degree = M_PI / 180, arcsecond = degree / 3600;

// An angle on the sky is compared instead of coordinates, since near a pole a tiny shift changes
// the longitude greatly, and 0 and 2 pi are the same direction.
double distance(double lonA, double latA, double lonB, double latB) {
    return eraSeps(lonA, latA, lonB, latB);
}

/// Calls check(lon, lat) for directions all over the sky, in radians.
template <class Check>
void forDirections(Check check) {
    // The lowest latitude is 0.0008 rad from the south pole, which exercises the nearly singular
    // case; the northernmost is 1.33.
    for (double lon = 0; lon < 2 * pi; lon += 0.31)
        for (double lat = -1.57; lat < pi / 2; lat += 0.29) check(lon, lat);
}

TEST(Precession, AgreesWithTheStandard) {
    const AtRotMat identity{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    AtRotMat rm;
    atPrecessRMJ2000(51544.5, &rm);
    // From J2000 to J2000 the matrix must be the exact identity, without rounding.
    EXPECT_THAT(rm, MatrixNear(identity, 0));
    forDates([&](double mjd) {
        double expected[3][3];
        // ERFA takes the date in two parts, here the zero point of the MJD and the MJD itself, and
        // precesses from J2000 to it.
        eraPmat76(2400000.5, mjd, expected);
        atPrecessRM(51544.5, mjd, &rm);
        EXPECT_THAT(rm, MatrixNear(expected, 1e-14)) << mjd;
    });
}

TEST(Precession, BetweenTwoDatesIsTheStepOverJ2000) {
    const AtVect x{0.6, 0, 0.8};
    AtVect atJ2000, stepwise, atOnce;
    atPrecession(33282, &x, 51544.5, &atJ2000);
    atPrecession(51544.5, &atJ2000, 60000, &stepwise);
    atPrecession(33282, &x, 60000, &atOnce);
    EXPECT_THAT(atOnce, VectorNear(stepwise, 1e-15));

    AtEuler ea;
    AtRotMat rm;
    // The same rotation by way of Euler angles, as a check that both routes use the same sense and
    // order.
    atPrecessEuler(33282, 60000, &ea);
    atEulerToRM(&ea, &rm);
    atRotVect(&rm, &x, &stepwise);
    // An angle from its cosine near 1 keeps half of the digits.
    EXPECT_THAT(atOnce, VectorNear(stepwise, 1e-13));
}

TEST(Precession, AfterNewcombStaysCloseToTheModernOne) {
    forDirections([](double lon, double lat) {
        const AtPolVect before{7, lon, lat};
        // Input and output have different radii to show that the output keeps its own 8 and
        // receives just the two angles.
        AtPolVect after{8, 0, 0}, modern;
        EXPECT_EQ(atSaisa(&before, &after, 33282, 51544), 0);
        EXPECT_EQ(after.r, 8);
        EXPECT_GE(after.lon, 0);
        EXPECT_LT(after.lon, 2 * pi);
        const AtPolVect unit{1, lon, lat};
        AtVect x, y;
        atPolToVect(&unit, &x);
        atPrecession(33282, &x, 51544, &y);
        atVectToPol(&y, &modern);
        // The two theories may differ, but by less than an arcsecond over these 50 years.
        EXPECT_LT(distance(after.lon, after.lat, modern.lon, modern.lat), arcsecond) << lon;
    });
    AtPolVect place{1, pi / 2, 0.5};
    // Input and output are the same object, so the function must read both angles before it
    // writes. Equal dates must leave the place as it was.
    atSaisa(&place, &place, 50000, 50000);
    EXPECT_NEAR(place.lon, pi / 2, 1e-15);
    EXPECT_NEAR(place.lat, 0.5, 1e-15);
}

TEST(Frames, EclipticPlacesAndTheirSingularPoints) {
    // The solstice points lie 23.4392911111 degrees, the obliquity, from the equator, and the
    // ecliptic poles at declinations of 90 minus that, 66.5607088889.
    const double cases[][4] = {{0, 0, 0, 0},
                               {90, 0, 90, -23.4392911111},
                               {90, 23.4392911111, 90, 0},
                               {180, 0, 180, 0},
                               {270, 0, 270, 23.4392911111},
                               {270, 66.5607088889, 0, 90},
                               {90, -66.5607088889, 0, -90}};
    for (const auto& [ra, dec, lon, lat] : cases) {
        double foundLon, foundLat, foundRa, foundDec;
        atJ2000ToEcliptic(ra, dec, &foundLon, &foundLat);
        EXPECT_NEAR(foundLat, lat, 1e-9) << ra << " " << dec;
        // At a pole the longitude depends on the last digit of the declination.
        if (std::abs(lat) < 90) {
            EXPECT_NEAR(foundLon, lon, 1e-9) << ra << " " << dec;
        }
        // The way back is checked at the poles too, since there the result does not depend on the
        // longitude.
        atEclipticToJ2000(lon, lat, &foundRa, &foundDec);
        EXPECT_NEAR(foundRa, ra, 1e-9) << lon << " " << lat;
        EXPECT_NEAR(foundDec, dec, 1e-9) << lon << " " << lat;
    }
}

TEST(Frames, ReturnInDegreesToWhereTheyStarted) {
    const struct {
        const char* name;
        void (*there)(double, double, double*, double*);
        void (*back)(double, double, double*, double*);
        double tolerance;
    } cases[] = {{"ecliptic", atJ2000ToEcliptic, atEclipticToJ2000, 1e-12},
                 {"B1950", atB1950toJ2000, atJ2000toB1950, 1e-7},
                 {"galactic of J2000", atJ2000toGal, atGaltoJ2000, 1e-8},
                 {"galactic of B1950", atB1950toGal, atGaltoB1950, 1e-7}};
    for (const auto& [name, there, back, tolerance] : cases)
        forDirections([&](double lon, double lat) {
            double a, b, c, d;
            there(lon / degree, lat / degree, &a, &b);
            // Longitudes must be in the half-open range from 0 to 360, so 360 itself is wrong.
            EXPECT_TRUE(a >= 0 && a < 360 && std::abs(b) <= 90) << name << a << b;
            back(a, b, &c, &d);
            EXPECT_LT(distance(c * degree, d * degree, lon, lat) / degree, tolerance) << name;
        });
}

TEST(Frames, KnownPlacesInDegrees) {
    double a, b;
    atB1950toJ2000(10, 20, &a, &b);
    EXPECT_NEAR(a, 10.65898, 5e-6);
    EXPECT_NEAR(b, 20.27387, 5e-6);
    atGaltoJ2000(0, 0, &a, &b);
    EXPECT_NEAR(a, 266.404996, 1e-6);
    EXPECT_NEAR(b, -28.936172, 1e-6);
    // This is the galactic north pole, so just the latitude is compared; the longitude has no
    // meaning there.
    atB1950toGal(192.25, 27.4, &a, &b);
    EXPECT_NEAR(b, 90, 1e-3);  // the pole is defined without the E-terms
}

TEST(StarPlaces, AgreeWithTheStandard) {
    forDirections([](double ra, double dec) {
        double a, b, pmA, pmB, expectedA, expectedB, ignored[4];
        // The second epoch matters because a star without proper motion in one system has an
        // apparent one in the other, so the place depends on the date.
        for (const double epoch : {1950., 1983.5}) {
            sla_fk45z__(&ra, &dec, &epoch, &a, &b);
            eraFk45z(ra, dec, epoch, &expectedA, &expectedB);
            EXPECT_LT(distance(a, b, expectedA, expectedB), 1e-14) << ra << " " << dec;
            sla_fk54z__(&ra, &dec, &epoch, &a, &b, &pmA, &pmB);
            eraFk54z(ra, dec, epoch, &expectedA, &expectedB, &ignored[0], &ignored[1]);
            EXPECT_LT(distance(a, b, expectedA, expectedB), 1e-14) << ra << " " << dec;
        }
        const double pmRa = 3e-6, pmDec = -4e-6, parallax = 0.2, velocity = 30;
        double parallax1950, velocity1950;
        sla_fk524__(&ra, &dec, &pmRa, &pmDec, &parallax, &velocity, &a, &b, &pmA, &pmB,
                    &parallax1950, &velocity1950);
        eraFk524(ra, dec, pmRa, pmDec, parallax, velocity, &expectedA, &expectedB, &ignored[0],
                 &ignored[1], &ignored[2], &ignored[3]);
        EXPECT_LT(distance(a, b, expectedA, expectedB), 1e-14) << ra << " " << dec;
        // Motion in right ascension is a change of coordinate that grows without bound towards the
        // pole. Multiplied by the cosine of the declination it is a motion on the sky, for which
        // one tolerance fits everywhere.
        EXPECT_NEAR(pmA * std::cos(b), ignored[0] * std::cos(b), 1e-11);
        EXPECT_NEAR(pmB, ignored[1], 1e-11);
        EXPECT_NEAR(parallax1950, ignored[2], 1e-6);
        EXPECT_NEAR(velocity1950, ignored[3], 1e-3);

        sla_eqgal__(&ra, &dec, &a, &b);
        eraIcrs2g(ra, dec, &expectedA, &expectedB);
        // ERFA starts from ICRS, whose axes are turned by some hundredths of an arcsecond against
        // those of J2000, hence the wider tolerance.
        EXPECT_LT(distance(a, b, expectedA, expectedB), 0.02 * arcsecond) << ra << " " << dec;
    });
}

// With no parallax the radial velocity drops out of the space motion and cannot be computed back
// by division, so it has to be handed through unchanged.
TEST(StarPlaces, StarsAtRestKeepParallaxAndVelocity) {
    const double ra = 1, dec = 0.5, none = 0, velocity = 20;
    double a, b, pmA, pmB, parallax1950, velocity1950;
    sla_fk524__(&ra, &dec, &none, &none, &none, &velocity, &a, &b, &pmA, &pmB, &parallax1950,
                &velocity1950);
    EXPECT_EQ(parallax1950, 0);
    EXPECT_EQ(velocity1950, 20);
}

TEST(StarPlaces, ProperMotionCarriesAStar) {
    // In 50 years the right ascension grows by 0.005 to 6.285, past 2 pi, and must wrap to about
    // 0.0018; the declination reaches 0.51.
    const double ra = 6.28, dec = 0.5, pmRa = 1e-4, pmDec = 2e-4, none = 0;
    const double epoch0 = 1950, epoch1 = 2000;
    double a, b;
    sla_pm__(&ra, &dec, &pmRa, &pmDec, &none, &none, &epoch0, &epoch1, &a, &b);
    EXPECT_NEAR(a, 6.285 - 2 * pi, 1e-4);
    EXPECT_NEAR(b, 0.51, 1e-4);
    // A star that comes closer moves faster: a tenth of the way in 50 years.
    const double parallax = 0.75, approach = -0.002 / (0.75 * 1.0226903165792469e-06);
    sla_pm__(&ra, &dec, &none, &pmDec, &parallax, &approach, &epoch0, &epoch1, &a, &b);
    EXPECT_NEAR(b, 0.5 + std::atan(0.01 / 0.9), 1e-12);
}

TEST(StarPlaces, ETermsAreWhatFk4Contains) {
    const double epoch = 1950;
    double terms[3];
    sla_etrms__(&epoch, terms);
    EXPECT_NEAR(terms[0], -1.62557e-6, 1e-10);
    EXPECT_NEAR(terms[1], -3.1919e-7, 1e-10);
    EXPECT_NEAR(terms[2], -1.3843e-7, 1e-10);
    forDirections([&](double ra, double dec) {
        double with[2], without[2];
        sla_addet__(&ra, &dec, &epoch, &with[0], &with[1]);
        sla_subet__(&with[0], &with[1], &epoch, &without[0], &without[1]);
        EXPECT_LT(distance(without[0], without[1], ra, dec), 1e-11);
        const AtPolVect polar{1, ra, dec};
        AtVect place;
        atPolToVect(&polar, &place);
        // Adding a small vector to a direction turns it by the part of the vector that is
        // perpendicular to it. Pythagoras gives that part, at most about 1.66e-6 rad; the
        // neglected second order is near 3e-12.
        const double along = place.x * terms[0] + place.y * terms[1] + place.z * terms[2];
        const double size = std::hypot(terms[0], terms[1], terms[2]);
        EXPECT_NEAR(distance(with[0], with[1], ra, dec), std::sqrt(size * size - along * along),
                    1e-11);
    });
}

TEST(ByAddress, AnglesEpochsVectorsAndMatrices) {
    // The first result lies from 0 to 2 pi, the second from -pi to pi: 4 stays 4 or becomes -2.28.
    // For -1e-17, adding a turn would round to 2 pi itself, yet 0 is wanted.
    const struct {
        double angle, normal, nearest;
    } angles[] = {{-0.1, 2 * pi - 0.1, -0.1},   {2 * pi, 0, 0},       {4, 4, 4 - 2 * pi},
                  {-4, 2 * pi - 4, 2 * pi - 4}, {1e6 * pi + 1, 1, 1}, {-1e-17, 0, -1e-17}};
    for (const auto& [angle, normal, nearest] : angles) {
        EXPECT_NEAR(sla_dranrm__(&angle), normal, 1e-9) << angle;
        EXPECT_NEAR(sla_drange__(&angle), nearest, 1e-9) << angle;
    }
    const double b1950 = 1950, j2000 = 51544.5;
    EXPECT_NEAR(sla_epb2d__(&b1950), 33281.92345905, 1e-8);
    EXPECT_EQ(sla_epj__(&j2000), 2000);

    const double matrix[9] = {1, 2, 3, 4, 5, 6, 7, 8, 9};  // its first column is 1, 2, 3
    const double v[3] = {1, 10, 100};
    double product[3];
    // By columns the first element is 1 * 1 + 4 * 10 + 7 * 100 = 741. The transposed product
    // further down gives 1 + 20 + 300 = 321.
    sla_dmxv__(matrix, v, product);
    EXPECT_THAT(product, testing::ElementsAre(741, 852, 963));
    EXPECT_EQ(sla_dvdv__(v, product), 741 + 8520 + 96300);
    sla_dimxv__(matrix, v, product);
    EXPECT_THAT(product, testing::ElementsAre(321, 654, 987));

    // Neither the pole nor the zero vector has a longitude, and both must give 0 instead of NAN.
    // The third vector has length 2, which drops out: turned back it yields -1.
    const double pole[3] = {0, 0, 1}, zero[3] = {0, 0, 0}, south[3] = {0, -2, 0};
    double lon, lat;
    sla_dcc2s__(pole, &lon, &lat);
    EXPECT_EQ(lon, 0);
    EXPECT_EQ(lat, pi / 2);
    sla_dcc2s__(zero, &lon, &lat);
    EXPECT_EQ(lon, 0);
    EXPECT_EQ(lat, 0);
    sla_dcc2s__(south, &lon, &lat);
    EXPECT_EQ(lon, -pi / 2);
    sla_dcs2c__(&lon, &lat, product);
    EXPECT_NEAR(product[1], -1, 1e-15);
}

}  // namespace
