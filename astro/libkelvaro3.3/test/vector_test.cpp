/*
 * Exercises the vector functions with exact results where the arithmetic allows them and with
 * properties such as a round trip through polar form where it does not. The tables include nearly
 * degenerate inputs, at which a less careful formula would lose its digits. Outputs are often
 * preset to 7, a value none of the expected results has, so that an output left unwritten shows.
 */
#include <algorithm>
#include <cmath>

#include "records.h"

namespace {

constexpr double pi = M_PI;

TEST(Vector, ComponentFunctionsWorkInPlace) {
    AtVect x{1, 2, 3};
    const AtVect y{10, 20, 30};
    // The output is also an input, here and in the calls below, so no component may be overwritten
    // before it has been read.
    atAddVect(&x, &y, &x);
    EXPECT_THAT(x, VectorNear(AtVect{11, 22, 33}, 0));
    atSubVect(&y, &x, &x);
    EXPECT_THAT(x, VectorNear(AtVect{-1, -2, -3}, 0));
    // For the first component 2 * -1 + 0.5 * 10 = 3.
    atMulAddVect(2, &x, 0.5, &y, &x);
    EXPECT_THAT(x, VectorNear(AtVect{3, 6, 9}, 0));
    EXPECT_EQ(atDivVect(3, &x, &x), 0);
    atInvVect(&x, &x);
    EXPECT_THAT(x, VectorNear(AtVect{-1, -2, -3}, 0));
    // A zero divisor is refused before the output is written, so x keeps its value.
    EXPECT_EQ(atDivVect(0, &y, &x), -1);
    EXPECT_THAT(x, VectorNear(AtVect{-1, -2, -3}, 0));
}

TEST(Vector, ProductIsRightHanded) {
    const AtVect x{1, 2, 3}, y{4, 5, 6};
    AtVect z;
    atVectProd(&x, &y, &z);
    EXPECT_THAT(z, VectorNear(AtVect{-3, 6, -3}, 0));
    EXPECT_EQ(atScalProd(&x, &y), 32);
}

TEST(Vector, NormalisedKeepsUnitVectorsAndTellsZero) {
    const struct {
        AtVect x, unit;
        int status;
    } cases[] = {
        {{3, 0, 4}, {0.6, 0, 0.8}, 0}, {{0, 0, 1}, {0, 0, 1}, 0}, {{0, 0, 0}, {0, 0, 0}, -1}};
    for (const auto& [x, unit, status] : cases) {
        // The zero vector must replace the sevens by zeros although the status is -1.
        AtVect z{7, 7, 7};
        EXPECT_EQ(atNormVect(&x, &z), status);
        EXPECT_THAT(z, VectorNear(unit, 0));
    }
}

TEST(Vector, AngularDistance) {
    const struct {
        const char* name;
        AtVect x, y;
        double angle;
        int status;
    } cases[] = {
        {"opposite", {1, 0, 0}, {-5, 0, 0}, pi, 0},
        {"opposite but for rounding", {0.1, 0.2, 0.3}, {-0.7, -1.4, -2.1}, pi, 0},
        {"nearly opposite", {1, 0, 0}, {-1, 1e-9, 0}, pi - 1e-9, 0},
        {"right angle", {0, 0, 2}, {3, 4, 0}, pi / 2, 0},
        {"nearly the same", {1, 0, 0}, {1, 1e-9, 0}, 1e-9, 0},
        {"no direction", {1, 0, 0}, {0, 0, 0}, 0, -1},
    };
    for (const auto& [name, x, y, expected, status] : cases) {
        double angle = 7;
        EXPECT_EQ(atAngDistance(&x, &y, &angle), status) << name;
        // The tolerance follows the angle: 1e-24 for 1e-9, about 3e-15 for pi. An arc cosine of
        // the scalar product could not meet it, because the cosine of 1e-9 rounds to 1.
        EXPECT_NEAR(angle, expected, 1e-15 * std::max(expected, 1e-9)) << name;
    }
}

TEST(Vector, CirclesCrossWhereBothRadiiHold) {
    const AtVect x{0.6, 0, 0.8}, y{0, 1, 0};
    AtVect z[2], normal;
    ASSERT_EQ(atCrossPts(&x, 0.9, &y, 1.2, z), 0);
    for (const AtVect& point : z) {
        double toX, toY;
        atAngDistance(&x, &point, &toX);
        atAngDistance(&y, &point, &toY);
        EXPECT_NEAR(atNorm(&point), 1, 1e-15);
        EXPECT_NEAR(toX, 0.9, 1e-14);
        EXPECT_NEAR(toY, 1.2, 1e-14);
    }
    atVectProd(&x, &y, &normal);
    EXPECT_GT(atScalProd(&z[0], &normal), 0.1);
    EXPECT_LT(atScalProd(&z[1], &normal), -0.1);
}

TEST(Vector, CirclesThatTouchOrMiss) {
    const AtVect x{1, 0, 0}, y{0, 1, 0};
    AtVect z[2]{{7, 7, 7}, {7, 7, 7}};
    EXPECT_EQ(atCrossPts(&x, 0.5, &x, 0.5, z), -1);
    // Two radii of 30 degrees cannot bridge centres 90 degrees apart, so z keeps its sevens. With
    // 30 and 60 degrees, below, the circles just touch and both points coincide.
    EXPECT_EQ(atCrossPts(&x, pi / 6, &y, pi / 6, z), 10);
    EXPECT_THAT(z[0], VectorNear(AtVect{7, 7, 7}, 0));
    ASSERT_EQ(atCrossPts(&x, pi / 6, &y, pi / 3, z), 0);
    EXPECT_THAT(z[0], VectorNear(AtVect{std::sqrt(0.75), 0.5, 0}, 1e-12));
    EXPECT_THAT(z[1], VectorNear(z[0], 0));
}

TEST(Vector, PolarForm) {
    const struct {
        AtVect x;
        AtPolVect p;
        int status;
    } cases[] = {
        {{-1, 0, 0}, {1, pi, 0}, 0},
        {{0, -1, 0}, {1, 3 * pi / 2, 0}, 0},
        {{0, 0, -2}, {2, 0, -pi / 2}, 0},
        {{3, 3, std::sqrt(18.)}, {6, pi / 4, pi / 4}, 0},
        {{0, 0, 0}, {0, 0, 0}, -1},
        // The longitude must not round up to a whole turn.
        {{1, -1e-17, 0}, {1, 0, 0}, 0},
    };
    for (const auto& [x, expected, status] : cases) {
        AtPolVect p{7, 7, 7};
        EXPECT_EQ(atVectToPol(&x, &p), status);
        EXPECT_NEAR(p.r, expected.r, 1e-15);
        EXPECT_NEAR(p.lon, expected.lon, 1e-15);
        EXPECT_NEAR(p.lat, expected.lat, 1e-15);
        AtVect back;
        // For the zero vector p is all zeros, which converts back to zero, so the round trip holds
        // there too.
        atPolToVect(&p, &back);
        EXPECT_THAT(back, VectorNear(x, 1e-14));

        double r, lon, lat;
        EXPECT_EQ(atVectToPolDeg(&x, &r, &lon, &lat), status);
        EXPECT_NEAR(lon, expected.lon * 180 / pi, 1e-13);
        atPolDegToVect(r, lon, lat, &back);
        EXPECT_THAT(back, VectorNear(x, 1e-14));
    }
}

TEST(Vector, LongitudeInDegreesStaysBelowAWholeTurn) {
    // Doubles just below 2 pi lie about 9e-16 apart, so these offsets put the longitude at or next
    // to a whole turn, where the change to degrees could round up to 360.
    for (double y = 1e-15; y > 1e-17; y /= 1.01) {
        const AtVect x{1, -y, 0};
        double r, lon, lat;
        atVectToPolDeg(&x, &r, &lon, &lat);
        ASSERT_LT(lon, 360) << y;
    }
}

}  // namespace
