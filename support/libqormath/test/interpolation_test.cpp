/*
 * Follows a table lookup through its steps: a name becomes a method number, a search turns x into
 * an index, and an interpolation turns the index into a value. The searches also report through a
 * flag whether x lies outside the table. Each step is tested alone first, then the dispatching
 * interpolate() is tested with indices like those the searches return. Errors are matched by the
 * end of their message where a prefix may come first.
 */
#include <gmock/gmock.h>

#include "qormath.h"

using namespace qormath;
using testing::EndsWith;
using testing::StrEq;
using testing::ThrowsMessage;

TEST(InterpolationType, KnowsItsNamesInAnyCase) {
    EXPECT_EQ(interpolation_type("nearest"), 0);
    EXPECT_EQ(interpolation_type("TwoPoint"), 1);
    EXPECT_EQ(interpolation_type("NPOINT"), 2);
    EXPECT_THAT([] { interpolation_type("linear"); },
                ThrowsMessage<std::runtime_error>(
                    StrEq("qormath::interpolation_type() -> invalid interpolation type")));
}

TEST(Search, FindsTheIntervalFromAnyHint) {
    double xarr[] = {1, 2, 4, 8, 16};
    const struct {
        // An index i stands for the interval from point i to point i + 1. The last point is an
        // exception: x = 16 gives its own index 4, though no interval begins there, while x = 17
        // gives the last interval, 3.
        const char* place;
        double x;
        IndexType interval;
        bool outside;
    } cases[] = {
        {"below the table", 0.5, 0, true},        {"at the first point", 1, 0, false},
        {"in the first interval", 1.5, 0, false}, {"at an inner point", 4, 2, false},
        {"in the last interval", 15, 3, false},   {"at the last point", 16, 4, false},
        {"above the table", 17, 3, true},
    };
    // The hint may speed up the search but must not change its result, even when it points beyond
    // the table, as 99 does.
    for (const auto& [place, x, interval, outside] : cases)
        for (const IndexType hint : {0, 1, 2, 3, 4, 99}) {
            // The flag starts as the opposite of what is expected, so a search that forgets to
            // write it fails.
            bool extrap = !outside;
            EXPECT_EQ(search(x, xarr, 5, extrap, hint), interval) << place << ", hint " << hint;
            EXPECT_EQ(extrap, outside) << place << ", hint " << hint;
        }
    bool extrap = false;
    EXPECT_THAT([&] { search(1, xarr, 1, extrap, 0); },
                ThrowsMessage<std::runtime_error>(EndsWith("Size of xarr is less than two")));
}

TEST(SearchNpoint, FindsTheWindow) {
    double even[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    // For x = 89 the three nearest points are 90, 91 and 92, which don't enclose it. The window
    // must start at 6 instead and hold 30, 90 and 91.
    double uneven[] = {0, 1, 2, 3, 10, 20, 30, 90, 91, 92};
    const struct {
        const char* place;
        double* xarr;
        double x;
        unsigned long npts;
        IndexType start;
        bool outside;
    } cases[] = {
        {"three points in the middle", even, 4.5, 3, 3, false},
        {"four points in the middle", even, 4.5, 4, 2, false},
        {"two points are those around x", even, 4.5, 2, 4, false},
        {"two points in the first interval", even, 0.5, 2, 0, false},
        {"a point of the table is itself", even, 4, 3, 4, false},
        {"near the start", even, 1.5, 4, 0, false},
        {"near the end", even, 7.5, 4, 6, false},
        {"in the last interval", even, 8.5, 3, 7, false},
        {"the whole table", even, 6.5, 10, 0, false},
        {"below the table", even, -1, 3, 0, true},
        {"above the table", even, 10, 3, 7, true},
        {"a wide gap above doesn't push x out of the window", uneven, 9, 3, 2, false},
        {"a wide gap below doesn't push x out of the window", uneven, 89, 3, 6, false},
    };
    // The start is held between 0 and 10 - npts: x = 8.5 with three points gives 7. An x that
    // equals a table point gives that point's index, so x = 4 starts at 4 and not at a window
    // centred on it.
    for (const auto& [place, xarr, x, npts, start, outside] : cases) {
        bool extrap = !outside;
        EXPECT_EQ(search_npoint(x, xarr, 10, npts, extrap, 0), start) << place;
        EXPECT_EQ(extrap, outside) << place;
    }
    bool extrap = false;
    EXPECT_THAT([&] { search_npoint(1, even, 1, 1, extrap, 0); },
                ThrowsMessage<std::runtime_error>(EndsWith("Size of xarr is less than two")));
    EXPECT_THAT([&] { search_npoint(1, even, 4, 5, extrap, 0); },
                ThrowsMessage<std::runtime_error>(
                    EndsWith("Number of points to search exceeds size of xarr")));
}

TEST(InterpolatePoint, NearestTakesTheSecondPointAtEqualDistance) {
    EXPECT_EQ(interpolate_point_nearest(1.4, 1, 10, 2, 20), 10);
    EXPECT_EQ(interpolate_point_nearest(1.5, 1, 10, 2, 20), 20);
}

TEST(InterpolatePoint, TwoPointExtendsTheLine) {
    EXPECT_EQ(interpolate_point_twopoint(1.25, 1, 10, 2, 20), 12.5);
    EXPECT_EQ(interpolate_point_twopoint(4, 1, 10, 2, 20), 40);
    EXPECT_THAT(
        [] { interpolate_point_twopoint(1, 1, 10, 1, 20); },
        ThrowsMessage<std::runtime_error>(EndsWith("interpolation error: x1=x2; divide by zero")));
}

TEST(InterpolatePoint, NPointIsThePolynomialThroughTheWindow) {
    double x[] = {-1, 0, 2, 3, 5}, cubic[] = {-1, 0, 8, 27, 1000};  // the last isn't on x^3
    EXPECT_NEAR(interpolate_point_npoint(1.5, x, cubic, 4, 0), 3.375, 1e-13);
    // The last two arguments are the end, not included, and the start of the window. With 4 and 0
    // the fifth point stays out, and x = 4 is extrapolated to 4^3 = 64.
    EXPECT_NEAR(interpolate_point_npoint(4, x, cubic, 4, 0), 64, 1e-13);
    // Through the points (0, 0), (2, 8) and (3, 27): 5 x^2 - 6 x.
    EXPECT_NEAR(interpolate_point_npoint(1, x, cubic, 4, 1), -1, 1e-13);
    // The window from 4 to 5 holds one point, so the polynomial is its constant value; the window
    // from 2 to 2 below is empty and is refused.
    EXPECT_EQ(interpolate_point_npoint(5, x, cubic, 5, 4), 1000);
    EXPECT_THROW(interpolate_point_npoint(1, x, cubic, 2, 2), std::runtime_error);
}

TEST(Interpolate, CombinesIndexAndMethod) {
    double x[] = {0, 1, 2, 3}, y[] = {0, 1, 4, 9};
    EXPECT_EQ(interpolate(1.25, x, y, 4, NEAREST, 1), 1);
    EXPECT_EQ(interpolate(1.5, x, y, 4, TWOPOINT, 1), 2.5);
    // Index 3 has no point after it, so the two-point method must not read the pair 3 and 4 here.
    EXPECT_EQ(interpolate(3, x, y, 4, TWOPOINT, 3), 9) << "the index that search gives the end";
    // A number of points is accepted and ignored by a method that doesn't need one; NPOINT can't
    // do without it.
    EXPECT_EQ(interpolate(1.5, x, y, 4, TWOPOINT, 1, 4), 2.5);
    EXPECT_NEAR(interpolate(1.5, x, y, 4, NPOINT, 0, 4), 2.25, 1e-14);
    EXPECT_THAT([&] { interpolate(1, x, y, 4, NPOINT, 0); },
                ThrowsMessage<std::runtime_error>(
                    EndsWith("Interpolate NPOINT missing parameter: npoints")));
    // The valid types are 0 to 2, so these are the first wrong values on either side.
    for (const int type : {-1, 3})
        EXPECT_THAT([&] { interpolate(1, x, y, 4, type, 0, 4); },
                    ThrowsMessage<std::runtime_error>(
                        EndsWith("invalid interpolation type; see enum interptypes")));
}
