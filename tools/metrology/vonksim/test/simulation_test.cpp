/*
 * Checks the calculations of motion, camera readings and event positions without any files. The
 * expected values are worked out by hand from simple angles and round lengths. Tests that call
 * invVONK or processEvent seed the generator first, because both functions draw random numbers
 * even when no random error is set.
 */
#include "simulation.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "libqorgen_1.0/qorrandom.h"

using namespace vonksim;
using testing::ElementsAre;

namespace {

/// What VONK2, at the origin, reads along x.
double reading(double position, double pixelSize, const CameraErrors& errors = {},
               double time = 0) {
    const Cameras cameras{.vonk1 = {}, .vonk2 = {}, .errors = errors, .pixelSize = pixelSize};
    // Without twist and with the camera at the origin, the displacement is the position itself, so
    // just the errors and the rounding to pixels act on it.
    return invVONK(cameras, {{position, 0}, 0}, time).vonk2.x;
}

}  // namespace

TEST(EOBmotion, MovesAsItsTypeSays) {
    // At time 1 the phases are 60 and 120 degrees. The cosines are then 0.5 and -0.5, and both
    // sines are root.
    const double third = std::numbers::pi / 3, root = std::sqrt(3) / 2;
    // Amplitudes that differ by a factor of ten show in the sum which term was paired with which
    // function.
    const MotionTerm first{third, {2, 4}, 2000}, second{2 * third, {20, 40}, 4000};
    const struct {
        int type;
        double x, y, twist;
    } cases[] = {
        {1, 1 + 20 * root, 2 + 40 * root, 1 + 4 * root},
        {2, -1 - 20 * root, 2 + 40 * root, 1 + 4 * root},
        {3, 1 - 10, 4 * root + 40 * root, 1 + 4 * root},
        {0, 0, 0, 0},
        {4, 0, 0, 0},
    };
    for (const auto& [type, x, y, twist] : cases) {
        const Motion motion = EOBmotion({type, first, second}, 1);
        EXPECT_NEAR(motion.shift.x, x, 1e-12) << type;
        EXPECT_NEAR(motion.shift.y, y, 1e-12) << type;
        EXPECT_NEAR(motion.twist, twist, 1e-12) << type;
    }
}

TEST(Cameras, MeasureAlongTheirOwnAxes) {
    qorgen::seedRandom(1);
    // The cameras sit on opposite sides of the axis, so a shift moves both alike while a twist
    // moves them in opposite directions.
    const Cameras cameras{{100, 0}, {-100, 0}, {}, 0.001};
    const auto read = [&](const Motion& motion) {
        const auto [vonk1, vonk2] = invVONK(cameras, motion, 0);
        return std::vector{vonk1.x, vonk1.y, vonk2.x, vonk2.y};
    };
    // With pixels of 0.001 mm, half a pixel is half a unit and truncation removes it again: -0.7
    // mm becomes -700.5 and then -700.
    EXPECT_THAT(read({{0.3, 0.7}, 0}), ElementsAre(-700, 300, 300, 700));
    // The camera's 0.05 thousandths towards the axis are below a pixel.
    EXPECT_THAT(read({{0, 0}, 0.001}), ElementsAre(-99, 0, 0, -99));
    EXPECT_THAT(read({}), ElementsAre(0, 0, 0, 0));
}

TEST(Cameras, ReadTheMiddleOfAPixel) {
    qorgen::seedRandom(1);
    // 0.25 mm with pixels of 0.1 mm is 2.5 pixels; cut to 2 and moved to the middle, that is again
    // 2.5, hence 250.
    const struct {
        double position, pixelSize, expected;
    } cases[] = {{0.0123, 0.01, 15}, {-0.0123, 0.01, -15}, {0, 0.01, 0},
                 {0.25, 0.1, 250},   {0.004, 0.01, 5},     {-0.004, 0.01, -5}};
    for (const auto& [position, pixelSize, expected] : cases)
        EXPECT_EQ(reading(position, pixelSize), expected) << position;
    // Products and quotients that rounding leaves just below a whole number, too.
    for (int pixel = 0; pixel < 1600; ++pixel) {
        EXPECT_EQ(reading((pixel + 0.3) * 0.01, 0.01), 10 * pixel + 5);
        // Pixel 0 is left out because position 0 reads 0, not 5.
        if (pixel > 0) {
            EXPECT_EQ(reading(pixel * 0.01, 0.01), 10 * pixel + 5);
        }
    }
}

TEST(Cameras, HaveErrorsOfThreeKinds) {
    qorgen::seedRandom(1);
    // 0.0105 mm is 10.5 pixels, which is the middle of its pixel already; truncation then leaves
    // 10.
    EXPECT_EQ(reading(0, 0.001, {.constant = 0.0105}), 10);
    // A quarter of a cycle a second puts the sine at 1 after 1 s and at -1 after 3 s.
    EXPECT_EQ(reading(0, 0.001, {.sinusoidal = 0.0105, .frequency = 0.25}, 1), 10);
    EXPECT_EQ(reading(0, 0.001, {.sinusoidal = 0.0105, .frequency = 0.25}, 3), -10);
    double lowest = 1000, highest = -1;
    for (int i = 0; i < 1000; ++i) {
        const double value = reading(0, 0.001, {.random = 0.1});
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
    }
    // 1000 draws should come close to both ends of 0 to 0.1 mm, and none may be negative or reach
    // 100.
    EXPECT_THAT((std::vector{lowest, highest}),
                ElementsAre(testing::AllOf(testing::Ge(0), testing::Lt(5)),
                            testing::AllOf(testing::Gt(95), testing::Lt(100))));
}

TEST(Cameras, HaveARange) {
    // Both limits belong to the range.
    EXPECT_TRUE(isInRange({16383, -16384}));
    for (double outside : {16384.0, -16385.0, double{NAN}}) {
        EXPECT_FALSE(isInRange({outside, 0})) << outside;
        EXPECT_FALSE(isInRange({0, outside})) << outside;
    }
}

TEST(Events, StayInTheirPixelsWithoutMotion) {
    qorgen::seedRandom(1);
    // Position, mounting and height factor are deliberately not trivial; without motion they must
    // drop out completely.
    const Detector detector{.position = {500, 300},
                            .mounting = plane::turnByDegrees(22.5),
                            .heightFactor = 1.1,
                            .pixelSize = 0.25,
                            .size = {32, 32},
                            .actPixels = {128, 128}};
    // The two coordinates run in opposite directions, so that mixing up x and y would show.
    for (int number : {1, 2, 64, 127, 128}) {
        const auto raw = processEvent(detector, {}, {number, 129 - number});
        ASSERT_TRUE(raw) << number;
        EXPECT_EQ(raw->x, number);
        EXPECT_EQ(raw->y, 129 - number);
    }
    // Pixels 0 and 129 are the first ones beyond the 128 on either side.
    for (const Pixel outside : {Pixel{0, 5}, {5, 0}, {129, 5}, {5, 129}})
        EXPECT_FALSE(processEvent(detector, {}, outside)) << outside.x << " " << outside.y;
}
