/*
 * Compares the Earth's velocity with ERFA's ephemeris and checks signs, units and failures of the
 * aberration correction and the angle conversions. The function that reads orbit files is defined
 * here: the library calls it by name, and it hands out the status and speed set in reader and
 * notes its arguments there. A test must therefore set reader before it asks for an orbital part.
 */
#include "tolvek.h"

#include <erfa.h>
#include <erfam.h>
#include <gmock/gmock.h>

#include <cmath>

namespace {

/// What the orbit file's reader delivers next, and what it was asked for.
struct OrbitReader {
    int status = 0;
    double speed = 0;
    void* orbit = nullptr;
    double time = 0;
} reader;

}  // namespace

#pragma GCC visibility push(default)
extern "C" int findSplitOrbVelocityInGenOrbFile(void* orbit, double* speed, double* direction,
                                                double time) {
    reader.orbit = orbit;
    reader.time = time;
    // On failure speed and direction stay untouched, so the values the caller gave them beforehand
    // decide the result.
    if (reader.status != 0) return reader.status;
    *speed = reader.speed;
    // 0.6 and 0.8 make a unit vector, so the speed alone carries the magnitude.
    direction[0] = 0;
    direction[1] = 0.6;
    direction[2] = 0.8;
    return 0;
}
#pragma GCC visibility pop

namespace {

using testing::DoubleNear, testing::ElementsAre;

auto vectorNear(double x, double y, double z, double tolerance) {
    return ElementsAre(DoubleNear(x, tolerance), DoubleNear(y, tolerance),
                       DoubleNear(z, tolerance));
}

TEST(EarthVelocity, AgreesWithTheEphemeris) {
    for (double mjd = 40952; mjd < 62137; mjd += 40.7) {
        double heliocentric[2][3], barycentric[2][3], velocity[3];
        // The Julian date is passed in two parts, the zero point of the MJD and mjd itself. Row 1
        // of each result is a velocity in au per day; the light time of one au over the seconds of
        // a day turns it into a fraction of the speed of light.
        eraEpv00(2400000.5, mjd, heliocentric, barycentric);
        earthVelcAtMJD(mjd, velocity);
        double difference = 0;
        for (int i = 0; i < 3; ++i)
            difference =
                std::hypot(difference, velocity[i] - barycentric[1][i] * ERFA_AULT / ERFA_DAYSEC);
        // 1.5e-7 of the speed of light is about 45 m/s, against roughly 30 km/s for the Earth.
        ASSERT_LT(difference, 1.5e-7) << mjd;
    }
}

TEST(Correction, PointsAgainstTheMotionUnlessInverted) {
    const double mjd = 57000.25, mjdref = 57000, light = 299792.458;
    double earth[3];
    earthVelcAtMJD(mjd, earth);
    const struct {
        const char* name;
        int annual, orbital, invertAnnual, invertOrbital;
        double earth, orbit;  ///< their parts in the correction
    } cases[] = {
        {"none", 0, 0, 0, 0, 0, 0},
        {"annual", 1, 0, 0, 0, -1, 0},
        {"annual, inverted", 1, 0, 1, 0, 1, 0},
        {"orbital", 0, 1, 0, 0, 0, -1},
        {"both", 1, 1, 0, 0, -1, -1},
        {"both, orbital inverted", 1, 1, 0, 1, -1, 1},
    };
    int file = 0;
    // Only status and speed are given, so orbit and time go back to null and 0 and must be set by
    // the calls below.
    reader = {0, 7.5};
    for (const auto& test : cases) {
        double speed = 7, direction[3] = {7, 7, 7};
        EXPECT_EQ(findAberrationCorrection(&file, test.annual, test.orbital, test.invertAnnual,
                                           test.invertOrbital, &speed, mjd, mjdref, direction),
                  0);
        const double orbit = test.orbit * 7.5 / light;
        // Speed times direction gives the vector back, which can be compared even when the speed
        // is 0 and there is no direction.
        for (double& component : direction) component *= speed;
        EXPECT_THAT(direction,
                    vectorNear(test.earth * earth[0], test.earth * earth[1] + 0.6 * orbit,
                               test.earth * earth[2] + 0.8 * orbit, 1e-18))
            << test.name;
    }
    EXPECT_EQ(reader.orbit, &file);
    // 57000.25 - 57000 is a quarter of a day, and 0.25 * 86400 = 21600 seconds.
    EXPECT_EQ(reader.time, 21600);
}

TEST(Correction, WithoutAnOrbitalVelocityTellsSoAndKeepsTheAnnualPart) {
    reader = {4, 0};
    double speed, direction[3], annualSpeed, annualDirection[3];
    // The reader's 4 must reach the caller, while the result equals that of the call below, which
    // asks for the annual part alone.
    EXPECT_EQ(findAberrationCorrection(nullptr, 1, 1, 0, 0, &speed, 57000, 0, direction), 4);
    findAberrationCorrection(nullptr, 1, 0, 0, 0, &annualSpeed, 57000, 0, annualDirection);
    EXPECT_EQ(speed, annualSpeed);
    EXPECT_THAT(direction, testing::ElementsAreArray(annualDirection));
    EXPECT_EQ(reader.orbit, nullptr);
}

TEST(Velocities, ThatCancelHaveNoDirection) {
    const double east[3] = {0, 1, 0}, west[3] = {0, -1, 0};
    double speed = 7, direction[3] = {1, 2, 3};
    // 2 * {0, 1, 0} + 2 * {0, -1, 0} is exactly zero, so there is no length to divide by.
    EXPECT_EQ(calcTotalSatVelocity(&speed, direction, east, west, 2, 2), 1);
    EXPECT_EQ(speed, 0);
    EXPECT_THAT(direction, ElementsAre(1, 2, 3));
}

TEST(Angles, OfVectorsAndBack) {
    const struct {
        double v[3], lon, lat;
    } cases[] = {{{0, 0, 1}, 0, 90},
                 {{-1, 0, 0}, 180, 0},
                 {{0, -1, 0}, 270, 0},
                 {{1, 0, 0}, 0, 0},
                 {{2, 2, -std::sqrt(8.)}, 45, -45},
                 {{1, -1e-14, 0}, 0, 0},
                 {{-1, -1, 0}, 225, 0}};
    // The case with y = -1e-14 must give longitude 0 and not almost 360.
    for (const auto& [v, expectedLon, expectedLat] : cases) {
        double lon, lat, back[3];
        EXPECT_EQ(convertUnitvToLongLatDeg(v, &lon, &lat), 0);
        EXPECT_NEAR(lon, expectedLon, 1e-13);
        EXPECT_NEAR(lat, expectedLat, 1e-13);
        convertLongLatDegToUnitv(lon, lat, back);
        // The input need not be a unit vector: {2, 2, -sqrt(8)} has length 4, and only its
        // direction survives the round trip.
        const double length = std::hypot(v[0], v[1], v[2]);
        EXPECT_THAT(back, vectorNear(v[0] / length, v[1] / length, v[2] / length, 1e-13));
    }
    const double zero[3] = {0, 0, 0};
    double lon = 7, lat = 7;
    testing::internal::CaptureStderr();
    EXPECT_EQ(convertUnitvToLongLatDeg(zero, &lon, &lat), 1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Cannot convert null unit vector to long and lat\n");
    EXPECT_EQ(lon, 0);
    EXPECT_EQ(lat, 0);
}

}  // namespace
