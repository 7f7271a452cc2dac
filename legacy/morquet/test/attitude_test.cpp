/*
 * Checks the attitude, separation and Sun routines through the pointers that callers pass.
 * Expected values come from simple geometry, from going there and back, and from reference
 * positions of the Sun. The attitude tests share the global misalignment_, which their fixture
 * sets to no misalignment before each test and clears afterwards. Where a routine works in single
 * precision, the tolerances leave room for it.
 */
#include "attitude.h"

#include <gmock/gmock.h>

#include <cmath>

#include "arithmetic/angles.h"
#include "stateblocks.h"

using angles::degrees;
using angles::pi;
using angles::radians;
using testing::ElementsAre;
using testing::FloatNear;

namespace {

constexpr double identity[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

class Attitude : public testing::Test {
protected:
    Attitude() { align(identity); }
    // The block is global and outlives the fixture, so a matrix set by one test would otherwise
    // reach the next.
    ~Attitude() override { misalignment_ = {}; }

    /// Columns; the transpose goes along.
    static void align(const double (&matrix)[9]) {
        for (int i = 0; i < 9; ++i) {
            // Both matrices are filled from the same element: i = 1 goes to align[0][1] and to
            // align_t[1][0].
            misalignment_.align[i / 3][i % 3] = matrix[i];
            misalignment_.align_t[i % 3][i / 3] = matrix[i];
        }
    }
};

}  // namespace

// The scalar part of the quaternion comes last. Both parts are the root of 0.5, the sine and
// cosine of 45 degrees, which is half of the turn.
TEST_F(Attitude, TurnsTheSkyIntoTheSatellite) {
    // A quarter turn about z takes the direction y to the new x.
    const double quaternion[4] = {0, 0, std::sqrt(0.5), std::sqrt(0.5)}, y[3] = {0, 1, 0};
    double matrix[9], inverse[9], turned[3], back[9];
    dir_cos_(quaternion, matrix);
    dir_cos_inv_(quaternion, inverse);
    matrix_proj3_(matrix, y, turned);
    EXPECT_NEAR(turned[0], 1, 1e-15);
    EXPECT_NEAR(turned[1], 0, 1e-15);
    matrix_mult3_(matrix, inverse, back);
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(back[i], identity[i], 1e-15) << i;
}

TEST_F(Attitude, GivesEulerAngles) {
    const double half[9] = {-1, 0, 0, 0, 1, 0, 0, 0, -1}, nothing[9] = {};
    // 9 is none of the expected angles, so an output that wasn't written shows.
    double phi = 9, theta = 9, psi = 9;
    int flag = 0;
    cosine2euler_(identity, &phi, &theta, &psi, &flag);
    EXPECT_THAT((std::array{phi, theta, psi}), ElementsAre(0, 0, 0));
    cosine2euler_(half, &phi, &theta, &psi, &flag);
    // This is pi rounded to single precision, about 8.7e-8 more than pi. The comparison is exact,
    // so a change to the double value fails here.
    EXPECT_EQ(theta, 3.1415927410125732);
    EXPECT_EQ(phi, 0);
    EXPECT_EQ(flag, 0);
    // Zeros are no rotation: the flag is raised, but theta is still set.
    cosine2euler_(nothing, &phi, &theta, &psi, &flag);
    EXPECT_EQ(theta, pi / 2);
    EXPECT_EQ(flag, 1);
}

// The declination is 90 - theta, and the roll is psi - 90. The range of the roll isn't uniform: 45
// gives 315 rather than -45, while 330 gives -120 rather than 240. Callers see these values, so
// both are held fast.
TEST_F(Attitude, GivesThePointingOfEulerAngles) {
    const struct {
        float psi, roll;
    } cases[] = {{135, 45}, {45, 315}, {330, -120}};
    for (const auto& [psi, expected] : cases) {
        const float phi = 30, theta = 60;
        float ra = 0, dec = 0, roll = 0;
        // Starts raised, to show that the routine clears it.
        int flag = 1;
        euler2vmq_(identity, &phi, &theta, &psi, &ra, &dec, &roll, &flag);
        EXPECT_THAT(
            (std::array{ra, dec, roll}),
            ElementsAre(FloatNear(30, 1e-4F), FloatNear(30, 1e-4F), FloatNear(expected, 1e-4F)))
            << psi;
        EXPECT_EQ(flag, 0);
    }
}

TEST_F(Attitude, GoesToTheTelescopeAndBack) {
    // With a matrix that differs from its transpose, mixing up the two directions can't go
    // unnoticed.
    align({0, 0, -1, 0, 1, 0, 1, 0, 0});  // a quarter turn about y
    // Of length 1: 0.01 + 0.25 + 0.25 + 0.49.
    const double quaternion[4] = {0.1, -0.5, 0.5, 0.7};
    for (const float ra : {0.F, 1.F, 4.F, 6.2831F}) {
        // Declinations run from -0.3 to 0.96, clear of the poles, where the right ascension would
        // be lost.
        const float dec = ra / 5 - 0.3F;
        float theta = 0, phi = 0, roll = 0, sameRoll = 0, ra2 = 0, dec2 = 0;
        int flag = 0;
        rd2sat_(&ra, &dec, quaternion, &theta, &phi, &roll, &flag);
        roll_angle_(quaternion, &sameRoll);
        sat2rd_(&ra2, &dec2, quaternion, &theta, &phi);
        // A right ascension of 0 may come back as almost 2 pi, and remainder takes both as
        // neighbours.
        EXPECT_NEAR(std::remainder(ra2 - ra, 2 * pi), 0, 2e-6);
        EXPECT_NEAR(dec2, dec, 2e-6);
        // The roll belongs to the attitude and not to the direction, so both routines must give
        // the same float.
        EXPECT_EQ(roll, sameRoll);
        EXPECT_EQ(flag, 0);
    }
}

// Without a turn the telescope looks at the north pole. In that direction and the opposite one phi
// can have any value, so theta and the flag are checked and phi isn't.
TEST_F(Attitude, HasNoAzimuthOnTheAxis) {
    const double quaternion[4] = {0, 0, 0, 1};
    for (const bool isBehind : {false, true}) {
        const float ra = 1, dec = static_cast<float>(isBehind ? -pi / 2 : pi / 2);
        float theta = 9, phi = 9, roll = 9;
        int flag = 0;
        rd2sat_(&ra, &dec, quaternion, &theta, &phi, &roll, &flag);
        EXPECT_NEAR(theta, isBehind ? pi : 0, 1e-6);
        EXPECT_EQ(flag, 0);
    }
}

// The hard cases are near 0 and 180 degrees, where an arc cosine loses digits. At declination 60,
// 0.01 degrees of right ascension are 0.005 degrees in the sky; (180, -10.001) is 0.001 degrees
// from the point opposite (0, 10).
TEST(Separation, IsAccurateAtAllDistances) {
    const struct {
        double ra1, dec1, ra2, dec2, expected;
    } cases[] = {{10, 20, 10, 20, 0}, {0, 0, 0.1, 0, 0.1},        {0, 0, 90, 0, 90},
                 {0, 0, 180, 0, 180}, {0, 60, 359.99, 60, 0.005}, {0, 10, 180, -10.001, 179.999}};
    for (const auto& [ra1, dec1, ra2, dec2, expected] : cases) {
        const auto angle = [](double value) { return static_cast<float>(radians(value)); };
        const float a = angle(ra1), b = angle(dec1), c = angle(ra2), d = angle(dec2);
        EXPECT_NEAR(degrees(sep_ang_rad_(&a, &b, &c, &d)), expected, 3e-5) << ra2 << ' ' << dec2;
    }
}

TEST(Sun, StandsWhereErfaHasIt) {
    // Geometric, for the equinox of date.
    const struct {
        double jd, ra, dec, longitude;
    } cases[] = {{2449000.5, 294.6295, -21.5110, 292.8127},
                 {2449200.5, 131.1952, 18.0689, 128.7663},
                 {2451545.0, 281.2882, -23.0333, 280.3778},
                 {2453000.5, 275.2338, -23.3517, 274.8040}};
    for (const auto& [jd, ra, dec, longitude] : cases) {
        float sun[3];
        solar_(&jd, sun);
        // The series is good to 0.01 degrees, and the limit is twice that. For J2000 it gives
        // 280.376 against 280.378.
        EXPECT_NEAR(degrees(sun[0]), ra, 0.02) << jd;
        EXPECT_NEAR(degrees(sun[1]), dec, 0.02) << jd;
        EXPECT_NEAR(degrees(sun[2]), longitude, 0.02) << jd;
    }
}

TEST(Sun, AberratesAsErfaDoes) {
    const struct {
        double time, ra, dec, shiftRa, shiftDec;  // the shifts in arcsec
    } cases[] = {
        {0, 10, 20, 0.06, 5.66}, {1e+08, 200, -60, 29.66, 6.54}, {2.3e+08, 300, 80, -4.97, -20.02}};
    for (const auto& [time, raDegrees, decDegrees, shiftRa, shiftDec] : cases) {
        const auto ra = static_cast<float>(radians(raDegrees)),
                   dec = static_cast<float>(radians(decDegrees));
        float dra = 0, ddec = 0, longitude = 0;
        aberration_(&time, &ra, &dec, &dra, &ddec, &longitude);
        // Times the cosine of the declination, the shift is a distance in the sky. At declination
        // 80, -4.97 arcsec of right ascension are just -0.86.
        EXPECT_NEAR(dra / angles::radiansPerArcsec * std::cos(dec), shiftRa * std::cos(dec), 0.8);
        EXPECT_NEAR(ddec / angles::radiansPerArcsec, shiftDec, 0.8);
    }
}

TEST(Sun, IsNextToItself) {
    for (int day = 0; day < 365; ++day) {
        const double time = day * 86400.;
        float ra = 0, dec = 0, longitude = 0, angle = -1;
        // The first call is made for the longitude. From it the lines below build the Sun's
        // direction with the routine's own constants, and the second call must then find an angle
        // near 0.
        sun_src_ang_(&time, &ra, &dec, &longitude, &angle);
        ra = std::atan2(0.917434F * std::sin(longitude), std::cos(longitude));
        dec = std::asin(0.397888F * std::sin(longitude));
        sun_src_ang_(&time, &ra, &dec, &longitude, &angle);
        EXPECT_NEAR(angle, 0, 2e-3) << day;
    }
}

TEST(Sun, IsSeenFromTheSatellitesAxes) {
    const double time = 1e8;
    const float euler[3] = {1, 0.5F, -2};
    float x[3], y[3], z[3], sun[3], shift[3];
    sun_sat_ang_(&time, euler, x, y, z, sun, shift);
    // The z axis is where the satellite looks: its right ascension is the first Euler angle, its
    // declination a quarter turn less the second.
    EXPECT_NEAR(z[0], 1, 1e-6);
    EXPECT_NEAR(z[1], pi / 2 - 0.5, 1e-6);
    EXPECT_NEAR(z[2], sep_ang_rad_(&z[0], &z[1], &sun[0], &sun[1]), 1e-6);
    EXPECT_NEAR(sep_ang_rad_(&x[0], &x[1], &y[0], &y[1]), pi / 2, 1e-6);
    // Three right angles between the axes.
    const double cosines =
        std::pow(std::cos(x[2]), 2) + std::pow(std::cos(y[2]), 2) + std::pow(std::cos(z[2]), 2);
    // The cosines are the parts of the Sun's unit vector along three perpendicular axes, so their
    // squares add up to 1.
    EXPECT_NEAR(cosines, 1, 1e-6);
    EXPECT_EQ(shift[2], sun[2]);
}
