/*
 * Compares the rotation and pointing functions with results computed through ERFA, an independent
 * library. Sample Euler angles go through the conversions between angles, quaternions and
 * matrices, and the outcomes are compared as matrices. The pointing test goes from sky coordinates
 * to a quaternion, checks where the focal plane then points, and goes back.
 */
#include "rotation.h"

#include <erfa.h>
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pointing.h"

using std::numbers::pi;
using testing::DoubleNear;

namespace {

/// ERFA's rotations turn the frame, as these do.
ROTMATRIX turned(const EULER& e) {
    // Each ERFA call multiplies its turn onto the left, so phi is applied first and psi last:
    // Rz(psi) Ry(theta) Rz(phi).
    ROTMATRIX m;
    eraIr(m.elem);
    eraRz(e.phi, m.elem);
    eraRy(e.theta, m.elem);
    eraRz(e.psi, m.elem);
    return m;
}

double largestDifference(const ROTMATRIX& a, const ROTMATRIX& b) {
    double largest = 0;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            largest = std::max(largest, std::abs(a.elem[i][j] - b.elem[i][j]));
    return largest;
}

// With theta at or near 0 or pi, phi and psi turn about almost the same axis and are hard to
// separate again. Entries 1 and 6 are also picked by index below.
const EULER attitudes[] = {{0, 0, 0},         {1, 2, 3},  {0.3, 1e-7, 0.2}, {0.3, 1e-13, 0.2},
                           {4, pi - 1e-9, 5}, {2, pi, 0}, {6, 0.5, 0},      {0, pi / 2, pi / 2}};

}  // namespace

TEST(Rotation, FormsDescribeTheSameTurn) {
    for (const EULER& e : attitudes) {
        SCOPED_TRACE(testing::Message() << e.phi << " " << e.theta << " " << e.psi);
        const ROTMATRIX expected = turned(e);
        ROTMATRIX m;
        convertEulerToRotMatrix(&m, &e);
        EXPECT_LT(largestDifference(m, expected), 1e-15);

        QUAT q;
        convertEulerToQuat(&q, &e);
        convertQuatToRotMatrix(&m, &q);
        EXPECT_LT(largestDifference(m, expected), 1e-15);

        // The angles themselves aren't compared with e: at theta 0, phi and psi with the same sum
        // give the same turn.
        EULER back;
        convertQuatToEuler(&back, &q);
        convertEulerToRotMatrix(&m, &back);
        EXPECT_LT(largestDifference(m, expected), 1e-12);
        EXPECT_THAT(back.phi, testing::AllOf(testing::Ge(0), testing::Lt(2 * pi)));
        EXPECT_THAT(back.psi, testing::AllOf(testing::Ge(0), testing::Lt(2 * pi)));
    }
}

TEST(Rotation, ProductsAndChangesFollowTheirOrder) {
    QUAT first, second, product, change;
    convertEulerToQuat(&first, &attitudes[1]);
    convertEulerToQuat(&second, &attitudes[6]);
    ROTMATRIX firstMatrix = turned(attitudes[1]), secondMatrix = turned(attitudes[6]), both, m;
    // In a matrix product the turn applied first stands on the right, whereas productOfQuats takes
    // it as its first input.
    eraRxr(secondMatrix.elem, firstMatrix.elem, both.elem);
    productOfQuats(&product, &first, &second);
    convertQuatToRotMatrix(&m, &product);
    EXPECT_LT(largestDifference(m, both), 1e-15);
    getQuatOfChange(&change, &first, &product);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(change.p[i], second.p[i], 1e-15);
}

TEST(Rotation, AnglesAreBroughtIntoOneTurn) {
    EULER e{-pi / 2, -1, 5 * pi / 2};
    normalizeEulerAngles(&e);
    EXPECT_DOUBLE_EQ(e.phi, 3 * pi / 2);
    EXPECT_EQ(e.theta, -1);
    EXPECT_DOUBLE_EQ(e.psi, pi / 2);
    // Adding 2 pi to -1e-20 rounds to 2 pi itself, which is outside the half-open range, so 0 is
    // expected.
    e.phi = -1e-20;
    normalizeEulerAngles(&e);
    EXPECT_EQ(e.phi, 0);
}

TEST(Rotation, QuaternionsAreScaledToUnitLengthButForNullOnes) {
    QUAT q{{0, 3, 0, -4}};
    forceRenormalizeQuat(&q);
    EXPECT_THAT(q.p, testing::ElementsAre(0, 0.6, 0, -0.8));
    setNullQuat(&q);
    forceRenormalizeQuat(&q);
    EXPECT_TRUE(isQuatNull(&q));
}

// The roll is checked against the direction in which the focal plane's y axis really runs.
TEST(Pointing, TellsWhereTheAlignedFocalPlanePoints) {
    // The position angle is -sign * (roll + offset), up to whole turns: sign 1, offset 15 and roll
    // 200 give -215, which is 145.
    const struct {
        int sign;
        double offset, ra, dec, roll, positionAngle;
    } cases[] = {
        {-1, 0, 120, 35, 40, 40},  {-1, 15, 120, 35, 40, 55},  {1, 0, 120, 35, 40, -40},
        {1, 15, 0, -89, 200, 145}, {-1, 0, 359.5, 89.9, 7, 7},
    };
    ALIGN* align = allocateDefaultAlign();
    const ROTMATRIX tilt = turned({0.5, 0.01, 5.5});
    ASSERT_EQ(setAlignMatrix(align, &tilt), 0);
    for (const auto& [sign, offset, ra, dec, roll, positionAngle] : cases) {
        SCOPED_TRACE(testing::Message() << ra << " " << dec << " " << roll << ", sign " << sign);
        align->roll_sign = sign;
        align->roll_offset = offset;
        QUAT q;
        convertRADecRollToQuat(align, &q, ra, dec, roll);

        ROTMATRIX satellite, plane;
        convertQuatToRotMatrix(&satellite, &q);
        // Satellite axes come first, then the tilt, so the rows of plane are the focal plane's
        // axes in sky coordinates, and row 2 is where it points.
        eraRxr(const_cast<double(*)[3]>(tilt.elem), satellite.elem, plane.elem);
        double expected[3], a, b;
        eraS2c(ra * pi / 180, dec * pi / 180, expected);
        EXPECT_LT(eraSepp(plane.elem[2], expected), 1e-14);
        // A small step along the y axis gives a second point, whose position angle seen from the
        // first is the direction of y. The remainder makes a difference of 360 degrees count as 0.
        double above[3];
        eraPpsp(plane.elem[2], 1e-3, plane.elem[1], above);
        a = eraPap(plane.elem[2], above);
        b = std::remainder(a * 180 / pi - positionAngle, 360);
        EXPECT_NEAR(b, 0, 1e-9);

        POINTING pointing;
        convertQuatToPointing(&pointing, &q, align);
        EXPECT_NEAR(pointing.ra, ra, 1e-10);
        EXPECT_NEAR(pointing.dec, dec, 1e-10);
        EXPECT_NEAR(pointing.roll, roll, 1e-10);
    }
    // A mirror keeps lengths, but its determinant is -1, so it isn't a rotation.
    const ROTMATRIX mirror{{{1, 0, 0}, {0, -1, 0}, {0, 0, 1}}};
    EXPECT_NE(setAlignMatrix(align, &mirror), 0);
    destroyAlign(align);
}
