/*
 * Checks the geometry helpers against values worked out by hand or from closed formulas. Single
 * points and lines are compared directly. The random sources are judged by statistics: many
 * offsets are drawn, and the share within a radius is held against the integral of the profile.
 */
#include "geometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "libqorgen_1.0/qorrandom.h"

using model::getBetaModelAngles;

// Azimuths run from 0 up to fullTurn, so points below the x axis get their negative angle plus
// fullTurn. The expected value for (0, -1) is about 1.7e-7 above 3/2 pi because fullTurn carries
// the rounding of single precision.
TEST(Geometry, AzimuthsCoverOneTurn) {
    const struct {
        double x, y, radius, azimuth;
    } cases[] = {
        {0, 0, 0, 0},
        {2, 0, 2, 0},
        {0, 1, 1, 1.5707963267948966},
        {0, -1, 1, 4.712389155230249},
        {3, -4, 5, model::fullTurn - std::acos(0.6)},
    };
    for (const auto& [x, y, radius, azimuth] : cases) {
        const model::PolarPosition polar = model::getRadiusAndAzimuth(x, y);
        EXPECT_DOUBLE_EQ(polar.radius, radius) << x << " " << y;
        EXPECT_DOUBLE_EQ(polar.azimuth, azimuth) << x << " " << y;
    }
}

// From z = 10 down to 2 at -0.8 a step takes 10 steps, so y goes from 2 to 2 + 10 * 0.6 = 8. A
// horizontal line never gets there, and the point must stay put instead of becoming infinite.
TEST(Geometry, LineMeetsAPlane) {
    const model::CartesianCoord point = model::getZPlaneIntercept({1, 2, 10}, {0, 0.6, -0.8}, 2);
    EXPECT_DOUBLE_EQ(point.x, 1);
    EXPECT_DOUBLE_EQ(point.y, 8);
    const model::CartesianCoord horizontal = model::getZPlaneIntercept({1, 2, 10}, {1, 0, 0}, 2);
    EXPECT_EQ(horizontal.x, 1);
}

// The share of the photons within a radius, in arcmin.
TEST(Geometry, SourcesHaveTheirProfiles) {
    // The integral of a beta profile with core radius 2, scaled to 1 at radius 10. At beta 0.5 the
    // power is 0 and this would be 0 / 0, so that case has the logarithm instead: ln 3.25 / ln 26,
    // or 0.36, within radius 3.
    const auto betaShare = [](double beta) {
        return [beta](double r) {
            const double power = 1.5 - 3 * beta;
            return (1 - std::pow(1 + r * r / 4, power)) / (1 - std::pow(1 + 100.0 / 4, power));
        };
    };
    const struct {
        const char* name;
        std::function<model::SourceOffset()> draw;
        std::function<double(double)> share;
    } cases[] = {
        {"flat", [] { return model::getFlatCircleAngles(10); },
         [](double r) { return r * r / 100; }},
        {"beta 0.7", [] { return getBetaModelAngles(2, 0.7, 10); }, betaShare(0.7)},
        {"beta 0.4", [] { return getBetaModelAngles(2, 0.4, 10); }, betaShare(0.4)},
        {"beta 0.5", [] { return getBetaModelAngles(2, 0.5, 10); },
         [](double r) { return std::log(1 + r * r / 4) / std::log(26.0); }},
    };
    // A share then scatters by 0.0035 at most (one standard deviation), so 0.015 leaves room for
    // more than four of them.
    const int photons = 20000;
    for (const auto& [name, draw, share] : cases) {
        // Seeding for each case keeps its result independent of the cases before it.
        qorgen::seedRandom(1);
        int within3 = 0, within10 = 0, firstQuadrant = 0;
        for (int i = 0; i < photons; ++i) {
            const auto [theta, phi] = draw();
            within3 += theta < 3 * model::singleRadiansPerArcmin;
            // The little margin is for rounding at the source's very edge.
            within10 += theta <= 10.0001 * model::singleRadiansPerArcmin;
            firstQuadrant += phi < model::fullTurn / 4;
        }
        EXPECT_NEAR(1.0 * within3 / photons, share(3), 0.015) << name;
        EXPECT_EQ(within10, photons) << name;
        EXPECT_NEAR(1.0 * firstQuadrant / photons, 0.25, 0.015) << name;
    }
}

TEST(Geometry, ExtendedSourceLiesAroundItsCentre) {
    const double offaxis = 0.1, roll = 0.8;
    const auto direction = [&](double theta, double phi) {
        return model::getExtendedSourceDirection(std::cos(offaxis), std::sin(offaxis),
                                                 std::cos(roll), std::sin(roll), {theta, phi});
    };
    const model::DirectionVector centre = model::getDirectionFromAngles(offaxis, roll);
    // Without an offset from the centre its azimuth, here 3, must not matter.
    EXPECT_NEAR(direction(0, 3).x, centre.x, 1e-15);
    EXPECT_NEAR(direction(0, 3).y, centre.y, 1e-15);
    const model::DirectionVector aside = direction(0.01, 1);
    // The product of two unit vectors is the cosine of the angle between them, which has to be the
    // offset of 0.01.
    EXPECT_NEAR(aside.x * centre.x + aside.y * centre.y + aside.z * centre.z, std::cos(0.01),
                1e-14);
}
