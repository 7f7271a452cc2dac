/*
 * Checks cubic splines in one and two dimensions, in double and float. A first call computes
 * second derivatives at the given points, and a second call uses them to interpolate, so the same
 * points have to go to both. The functions are chosen so that the spline reproduces them exactly
 * or its equations can be solved by hand. Periodic splines also have to join smoothly at their
 * ends. Points that do not rise give an error status, some only at evaluation.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "records.h"

namespace {

double cube(double x) { return x * x * x - 2 * x; }
double cubeSlope(double x) { return 3 * x * x - 2; }

TEST(Spline, FollowsACubicWithItsEndSlopes) {
    const double x[] = {-1, 0.5, 1, 3}, last = 3;
    const float xf[] = {-1, 0.5, 1, 3};
    double y[4], y2[4], work[4], value = 0;
    float yf[4], y2f[4], valuef = 0;
    std::transform(x, x + 4, y, cube);
    std::transform(x, x + 4, yf, cube);
    // With the true slopes at both ends the spline is the cubic itself, not an approximation.
    ASSERT_EQ(atSplineD(x, y, 4, cubeSlope(-1), cubeSlope(last), y2, work), 0);
    atSpline(xf, yf, 4, cubeSlope(-1), cubeSlope(last), y2f);
    // -1.5 and 4.0 lie outside the points: the end pieces are continued there, which for one cubic
    // is still exact.
    for (const double place : {-1.5, -1.0, 0.0, 0.5, 0.75, 2.0, 3.0, 4.0}) {
        EXPECT_EQ(atSplintD(x, y, y2, 4, place, &value), 0);
        EXPECT_NEAR(value, cube(place), 1e-12);
        EXPECT_EQ(atSplint(xf, yf, y2f, 4, place, &valuef), 0);
        EXPECT_NEAR(valuef, cube(place), 1e-4);
    }
}

TEST(Spline, FreeEndsHaveNoCurvature) {
    const double x[] = {0, 1, 3, 4}, y[] = {0, 1, -1, 2};
    double y2[4], work[4];
    // A slope of 1e30 stands for no given slope and makes the second derivative at that end zero.
    atSplineD(x, y, 4, 1e30, 1e30, y2, work);
    EXPECT_EQ(y2[0], 0);
    EXPECT_EQ(y2[3], 0);
    // The equations of both inner points, solved by hand: 6 a + 2 b = -12, 2 a + 6 b = 24.
    EXPECT_NEAR(y2[1], -3.75, 1e-14);
    EXPECT_NEAR(y2[2], 5.25, 1e-14);
}

/// The slope of the spline's piece i, at its lower or upper end.
double slope(const std::vector<double>& x, const std::vector<double>& y,
             const std::vector<double>& y2, std::size_t i, bool isUpper) {
    const double h = x[i + 1] - x[i];
    // The second derivative is linear within a piece. Integrating it and fitting both end values
    // gives the chord's slope plus this correction.
    return (y[i + 1] - y[i]) / h +
           (isUpper ? y2[i] + 2 * y2[i + 1] : -2 * y2[i] - y2[i + 1]) * h / 6;
}

TEST(PeriodicSpline, IsSmoothEverywhere) {
    const struct {
        // The last y repeats the first, as a period requires. Three points, the smallest case, are
        // tried with equal and unequal pieces.
        std::vector<double> x, y;
    } cases[] = {
        {{0, 2, 3}, {5, 7, 5}},
        {{0, 1, 3}, {5, 7, 5}},
        {{1, 2, 4, 5}, {0, 3, -1, 0}},
        {{0, 1, 3, 4, 4.5, 7}, {2, 3, -1, 0, 8, 2}},
    };
    for (const auto& [x, y] : cases) {
        const int n = x.size();
        std::vector<double> y2(n), work(3 * n);
        ASSERT_EQ(atSplineP(x.data(), y.data(), n, y2.data(), work.data()), 0);
        EXPECT_EQ(y2[0], y2[n - 1]);
        // Compares the start of each piece with the end of the one before. For piece 0 of four
        // points the index is (0 + 2) % 3 = 2, the last piece, so the seam is checked too.
        for (int i = 0; i < n - 1; ++i)
            EXPECT_NEAR(slope(x, y, y2, i, false), slope(x, y, y2, (i + n - 2) % (n - 1), true),
                        1e-13)
                << n << " points, piece " << i;
        const double period = x[n - 1] - x[0];
        double value = 0, later = 0;
        atSplintP(x.data(), y.data(), y2.data(), n, x[0] + 0.25, &value);
        // A million periods away the place is still reduced to the same point.
        for (const double turns : {1., -1., 1e6}) {
            atSplintP(x.data(), y.data(), y2.data(), n, x[0] + 0.25 + turns * period, &later);
            EXPECT_NEAR(later, value, 1e-12);
        }
    }
}

TEST(Spline, TwoDimensions) {
    constexpr int m = 25, n = 4;
    const double x2[n] = {0, 1, 3, 4};
    double x1[m], flat[m * n], round[m * n], flat2[m * n], round2[m * n], work[5 * m], value = 0;
    for (int i = 0; i < m; ++i) {
        x1[i] = i * M_PI / 12;
        for (int j = 0; j < n; ++j) {
            // Linear in each direction, so splines in both reproduce it: at (1.1, 2.2) it is 2.1 *
            // -0.2.
            flat[i * n + j] = (1 + x1[i]) * (2 - x2[j]);
            // The modulo makes the last row exactly equal to the first; the computed sine of 2 pi
            // is not quite 0.
            round[i * n + j] = std::sin(2 * M_PI * (i % (m - 1)) / (m - 1)) * (2 - x2[j]);
        }
    }
    ASSERT_EQ(atSpline2D(x1, x2, flat, m, n, flat2, work), 0);
    ASSERT_EQ(atSplint2D(x1, x2, flat, flat2, m, n, 1.1, 2.2, &value, work), 0);
    EXPECT_NEAR(value, 2.1 * -0.2, 1e-13);
    ASSERT_EQ(atSpline2D(x1, x2, round, m, n, round2, work), 0);
    // -1.1 lies before the first point and is reached only through the period.
    ASSERT_EQ(atSplint2P(x1, x2, round, round2, m, n, -1.1, 0.5, &value, work), 0);
    EXPECT_NEAR(value, std::sin(-1.1) * 1.5, 1e-5);

    // z is y1 + 2 y2, one row for each y1, so (0.5, 2.5) gives 0.5 + 5.
    const float y1[] = {0, 1, 2}, y2[] = {0, 2, 3}, z[] = {0, 4, 6, 1, 5, 7, 2, 6, 8};
    float z2[9], result = 0;
    atSplie2(y1, y2, z, 3, 3, z2);
    EXPECT_EQ(atSplin2(y1, y2, z, z2, 3, 3, 0.5, 2.5, &result), 0);
    EXPECT_NEAR(result, 5.5, 1e-6);
}

TEST(Spline, RefusesAbscissaeThatDoNotRise) {
    const double x[] = {0, 2, 1, 3}, same[] = {1, 1}, y[] = {1, 2, 3, 1}, open[] = {1, 2, 3, 4};
    const double rising[] = {0, 1, 2, 3};
    const float samef[] = {1, 1}, yf[] = {1, 2};
    double y2[8], work[12], value = 7;
    float valuef = 7;
    EXPECT_EQ(atSplineD(x, y, 4, 1e30, 1e30, y2, work), -1);
    EXPECT_EQ(atSplineP(x, y, 4, y2, work), -1);
    // The abscissae rise, but the values 1 and 4 at the ends do not close a period.
    EXPECT_EQ(atSplineP(rising, open, 4, y2, work), -1);
    EXPECT_EQ(atSpline2D(rising, x, y, 1, 4, y2, work), -1);
    // Two equal points pass the setup; the evaluation refuses them, since it would divide by their
    // distance. The double and float variants have different statuses, and both leave the result
    // untouched.
    EXPECT_EQ(atSplineD(same, y, 2, 1e30, 1e30, y2, work), 0);
    EXPECT_EQ(atSplintD(same, y, y2, 2, 1, &value), -1);
    EXPECT_EQ(atSplint(samef, yf, yf, 2, 1, &valuef), -20);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(valuef, 7);
}

}  // namespace
