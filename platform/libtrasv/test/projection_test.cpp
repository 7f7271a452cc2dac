/*
 * Checks projections between pointings against ERFA's tangent-plane routines and against positions
 * worked out by hand. Attitudes come from pointingAt, go through setProjection or getQuatOfChange,
 * and are then applied to points near the centre. The later tests cover the linear transforms
 * derived from them, up to the whole chain from detector to sky.
 */
#include "projection.h"

#include <erfa.h>
#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "detsky.h"
#include "pointing.h"

namespace {

constexpr double degree = std::numbers::pi / 180;
// Goes with speed 0, for which setProjection ignores the direction.
constexpr double noDirection[3] = {};

// With no alignment turn and roll sign -1, the roll is the position angle of the plane's y axis,
// from north through east.
QUAT pointingAt(double ra, double dec, double roll) {
    const ALIGN align{{{0, 0, 0, 1}}, {{0, 0, 0, 1}}, -1, 0};
    QUAT q;
    convertRADecRollToQuat(&align, &q, ra, dec, roll);
    return q;
}

}  // namespace

// ERFA's xi grows towards the east while x here grows towards the west, so xi changes sign on the
// way in and out.
TEST(Projection, ShowsDirectionsWhereTheTangentPlaneHasThem) {
    const QUAT from = pointingAt(83.7, 22.3, 77), to = pointingAt(83.2, 21.9, 0);
    PROJECTION projection;
    setProjection(&projection, &from, &to, noDirection, 0);
    for (const auto& [x, y] : {std::pair{0.0, 0.0}, {0.01, -0.02}, {-0.1, 0.3}}) {
        // The first plane's axes are turned by the roll against north and west.
        const double roll = 77 * degree;
        // At a roll of 90 degrees, for comparison, the y axis would run east, giving west = -y and
        // north = x.
        const double west = x * std::cos(roll) - y * std::sin(roll);
        const double north = x * std::sin(roll) + y * std::cos(roll);
        double ra, dec, xi, eta, xOut, yOut;
        eraTpsts(-west, north, 83.7 * degree, 22.3 * degree, &ra, &dec);
        ASSERT_EQ(eraTpxes(ra, dec, 83.2 * degree, 21.9 * degree, &xi, &eta), 0);
        ASSERT_EQ(projectForward(&projection, &xOut, &yOut, x, y), 0);
        EXPECT_NEAR(xOut, -xi, 1e-14);
        EXPECT_NEAR(yOut, eta, 1e-14);
    }
}

// Both planes look at declination 0, where north is at right angles to the line of sight. The
// centre's unit vector (0, 0, 1) thus gains 1e-4 along y and nothing along z.
TEST(Projection, AberrationIsAddedToUnitVectorsAndTakenAwayAgain) {
    const QUAT from = pointingAt(10, 0, 30), to = pointingAt(10, 0, 0);
    const double north[3] = {0, 0, 1};
    PROJECTION projection;
    setProjection(&projection, &from, &to, north, 1e-4);
    double x, y;
    ASSERT_EQ(projectForward(&projection, &x, &y, 0, 0), 0);
    EXPECT_NEAR(x, 0, 1e-16);
    EXPECT_NEAR(y, 1e-4, 1e-16);
    ASSERT_EQ(projectForward(&projection, &x, &y, 0.2, -0.1), 0);
    // Feeds the forward result back in, which must restore the point (0.2, -0.1).
    ASSERT_EQ(projectBackward(&projection, &x, &y, x, y), 0);
    EXPECT_NEAR(x, 0.2, 1e-15);
    EXPECT_NEAR(y, -0.1, 1e-15);
}

// The two pointings are opposite, so the centre of one has z = -1 in the frame of the other. A NaN
// position must be refused as well, and 5 and 6 must survive all three calls.
TEST(Projection, RefusesWhatLiesBehindThePlane) {
    const QUAT from = pointingAt(10, 0, 0), to = pointingAt(190, 0, 0);
    PROJECTION projection;
    setProjection(&projection, &from, &to, noDirection, 0);
    double x = 5, y = 6;
    EXPECT_NE(projectForward(&projection, &x, &y, 0, 0), 0);
    EXPECT_NE(projectBackward(&projection, &x, &y, 0, 0), 0);
    EXPECT_NE(projectForward(&projection, &x, &y, NAN, 0), 0);
    EXPECT_EQ(x, 5);
    EXPECT_EQ(y, 6);
}

TEST(Projection, LinearTransformsTouchItAtTheCentre) {
    const QUAT from = pointingAt(83.7, 22.3, 77), to = pointingAt(82.2, 24.9, 0);
    const double north[3] = {0, 0, 1};
    PROJECTION projection;
    setProjection(&projection, &from, &to, north, 1e-4);
    XFORM2D linear;
    convertProjectionToXform2d(&linear, &projection);
    // The centre checks the shift, and a small step along each axis checks the matrix. The square
    // of 1e-6 is 1e-12, so curvature stays within the tolerance while a wrong slope doesn't.
    for (const auto& [x, y] : {std::pair{0.0, 0.0}, {1e-6, 0.0}, {0.0, 1e-6}}) {
        double xLinear, yLinear, xOut, yOut;
        applyXform2dToContinuousCoords(&linear, &xLinear, &yLinear, x, y);
        ASSERT_EQ(projectForward(&projection, &xOut, &yOut, x, y), 0);
        EXPECT_NEAR(xLinear, xOut, 1e-12);
        EXPECT_NEAR(yLinear, yOut, 1e-12);
    }
}

TEST(Projection, ChangesOfAttitudeAndTransformsTurnIntoEachOther) {
    const QUAT nominal = pointingAt(83.7, 22.3, 0), exposure = pointingAt(83.8, 22.1, 33);
    QUAT change, back;
    getQuatOfChange(&change, &nominal, &exposure);
    XFORM2D xform;
    // The exposure's centre, pixel 768.5, must land where its pointing lies on the nominal plane,
    // whose centre is pixel 400.5.
    convertQuatToXform2d(&xform, &change, 768.5, 768.5, 400.5, 400.5, 60000);
    double x, y, xi, eta;
    applyXform2dToContinuousCoords(&xform, &x, &y, 768.5, 768.5);
    eraTpxes(83.8 * degree, 22.1 * degree, 83.7 * degree, 22.3 * degree, &xi, &eta);
    EXPECT_NEAR(x, 400.5 - 60000 * xi, 1e-9);
    EXPECT_NEAR(y, 400.5 + 60000 * eta, 1e-9);
    convertXform2dToQuat(&back, &xform, 768.5, 768.5, 400.5, 400.5, 60000);
    // Compares the elements themselves, so even the overall sign must agree, though it makes no
    // difference to the rotation.
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(back.p[i], change.p[i], 1e-14);

    // A shift alone, which no change of attitude gives exactly, still puts the centre in its place.
    setXform2dToTranslation(&xform, 300, -200);
    convertXform2dToQuat(&back, &xform, 500, 500, 500, 500, 60000);
    convertQuatToXform2d(&xform, &back, 500, 500, 500, 500, 60000);
    applyXform2dToContinuousCoords(&xform, &x, &y, 500, 500);
    // The centre at 500 moves by 300 and -200, to (800, 300).
    EXPECT_NEAR(x, 800, 1e-9);
    EXPECT_NEAR(y, 300, 1e-9);
    EXPECT_NEAR(xform.rot[0][1], 0, 1e-4);
}

TEST(DetToSky, LeadsThroughTheFocalPlane) {
    const DETINFOC foc{180.5, 2, -3, 1.5, 90, 500.5};
    SKYVIEW sky{-1, 150, -40, 150, -40, 0, 600.5, 60000};
    DETTOSKY steps;
    findDetToSky(&steps, &foc, &sky);
    double x, y;
    // The offsets put FOC's centre at DET (182.5, 177.5). One DET pixel to the right is 1.5 FOC
    // pixels, which the turn by 90 degrees lays along y, giving (500.5, 502).
    applyXform2dToContinuousCoords(&steps.det_to_foc, &x, &y, 183.5, 177.5);  // 1 to the right
    EXPECT_NEAR(x, 500.5, 1e-9);
    EXPECT_NEAR(y, 502, 1e-9);
    // The image has the nominal pointing and roll 0, so only the centre changes, from 500.5 to
    // 600.5.
    applyXform2dToContinuousCoords(&steps.det_to_sky, &x, &y, 183.5, 177.5);
    EXPECT_NEAR(x, 600.5, 1e-9);
    EXPECT_NEAR(y, 602, 1e-9);

    sky.dec = -40.1;  // the image lies further south
    sky.roll = 90;    // and its y axis runs east, to the left
    findDetToSky(&steps, &foc, &sky);
    applyXform2dToContinuousCoords(&steps.det_to_sky, &x, &y, 183.5, 177.5);
    // The 1.5 pixels along FOC's y axis now point left, and 0.1 degrees south is about 104.7
    // pixels down. The tolerance is wider because the linear transform is exact only at the
    // centre.
    EXPECT_NEAR(x, 600.5 - 1.5, 1e-4);
    EXPECT_NEAR(y, 600.5 - 60000 * std::tan(0.1 * degree), 1e-4);
}
