/*
 * Checks the matrix inverse, the polynomial evaluation and the parabola fit against results worked
 * out by hand. The functions answer through reference arguments, which the tests preset so that a
 * refusal that leaves them alone can be told from one that writes.
 */
#include <gmock/gmock.h>

#include "qormath.h"

using namespace qormath;

TEST(Inverse, UndoesTheMatrix) {
    double i[9] = {};
    bool ok = false;
    // Determinant 1 and a whole-numbered inverse.
    inverse3x3(2, 3, 1, 1, 2, 1, 1, 1, 1, i[0], i[1], i[2], i[3], i[4], i[5], i[6], i[7], i[8], ok);
    EXPECT_TRUE(ok);
    EXPECT_THAT(i, testing::ElementsAre(1, -2, 1, 0, 1, -1, -1, 1, 1));

    // Rows one and three are equal, so the determinant is 0: ok turns false and the array keeps
    // the inverse from the call before.
    inverse3x3(1, 2, 3, 4, 5, 6, 1, 2, 3, i[0], i[1], i[2], i[3], i[4], i[5], i[6], i[7], i[8], ok);
    EXPECT_FALSE(ok);
    EXPECT_THAT(i, testing::ElementsAre(1, -2, 1, 0, 1, -1, -1, 1, 1));
}

TEST(Polynomial, StartsWithTheLowestPower) {
    double coefficients[] = {1, 2, 3}, result = 99;
    evaluatepoly(2, result, 2, coefficients);
    EXPECT_EQ(result, 17);
    // Degree -1 means no terms, so the sum is 0; the call above gave 1 + 2 * 2 + 3 * 4.
    evaluatepoly(2, result, -1, coefficients);
    EXPECT_EQ(result, 0);
}

TEST(QuadraticCoefficients, GiveTheParabolaThroughThreePoints) {
    double a = 0, b = 0, c = 0;
    bool ok = false;
    getQuadraticCoefficients(0, 1, 1, 3, 2, 7, a, b, c, ok);
    EXPECT_TRUE(ok);
    EXPECT_DOUBLE_EQ(a, 1);
    EXPECT_DOUBLE_EQ(b, 1);
    EXPECT_DOUBLE_EQ(c, 1);
}

TEST(QuadraticCoefficients, HoldFarFromZero) {
    const double day = 57000;
    double a = 0, b = 0, c = 0;
    bool ok = false;
    getQuadraticCoefficients(day + 1, 1, day + 2, 4, day + 3, 9, a, b, c, ok);
    EXPECT_DOUBLE_EQ(a, 1);
    for (const double x : {1, 2, 3, 10}) {
        // The fit hands back the highest power first, while evaluatepoly reads the lowest first.
        double y = 0, coefficients[] = {c, b, a};
        evaluatepoly(day + x, y, 2, coefficients);
        // c is near 57000^2, about 3.2e9, where neighbouring doubles lie some 5e-7 apart, hence
        // the wide tolerance.
        EXPECT_NEAR(y, x * x, 1e-5);
    }
}

TEST(QuadraticCoefficients, RefuseEqualAbscissae) {
    const double cases[][3] = {{1, 1, 2}, {1, 2, 1}, {2, 1, 1}};
    for (const auto& x : cases) {
        double a = 4, b = 5, c = 6;
        bool ok = true;
        getQuadraticCoefficients(x[0], 1, x[1], 2, x[2], 3, a, b, c, ok);
        EXPECT_FALSE(ok);
        EXPECT_THAT((std::vector{a, b, c}), testing::ElementsAre(4, 5, 6));
    }
}
