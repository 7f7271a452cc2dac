/*
 * Tests looking up values in an ascending grid, by plain search and from a hinted index, and the
 * interpolation and nearest point that go with it.
 */
#include "gridplace.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <limits>

namespace {

constexpr std::array grid{1.0, 2.0, 4.0, 8.0, 16.0}, function{10.0, 20.0, 60.0, 0.0, 5.0};
constexpr double infinity = std::numeric_limits<double>::infinity();

}  // namespace

TEST(GridPlace, LiesBetweenNeighboursOrOnAPoint) {
    // The value 3 lies halfway from 2 to 4, so it interpolates to 20 + 0.5 * 40 = 40, and the tie
    // for the nearest point goes to the lower index. Values beyond the ends take the end point
    // with share 0.
    const struct {
        double value;
        std::size_t low, high;
        double share, function;
        std::size_t nearest;
    } cases[] = {
        {-infinity, 0, 0, 0, 10, 0}, {0, 0, 0, 0, 10, 0}, {1, 0, 0, 0, 10, 0},
        {1.25, 0, 1, 0.25, 12.5, 0}, {2, 1, 1, 0, 20, 1}, {3, 1, 2, 0.5, 40, 1},
        {7, 2, 3, 0.75, 15, 3},      {16, 4, 4, 0, 5, 4}, {17, 4, 4, 0, 5, 4},
        {infinity, 4, 4, 0, 5, 4},
    };
    for (const auto& expected : cases) {
        const auto check = [&](const gridplace::Place& place) {
            EXPECT_EQ(place.low, expected.low) << expected.value;
            EXPECT_EQ(place.high, expected.high) << expected.value;
            EXPECT_EQ(place.share, expected.share) << expected.value;
        };
        check(gridplace::placeIn(grid, expected.value));
        // A hint may be wrong, or even one past the last index, without changing the result.
        for (std::size_t hint = 0; hint <= grid.size(); ++hint)
            check(gridplace::placeNear(hint, grid, expected.value));
        // Exact comparison works because these shares are binary fractions.
        EXPECT_EQ(gridplace::interpolated(grid, function, expected.value), expected.function);
        EXPECT_EQ(gridplace::nearestIn(grid, expected.value), expected.nearest) << expected.value;
    }
}

TEST(GridPlace, OfNanInterpolatesToNan) {
    const double nan = std::nan("");
    EXPECT_TRUE(std::isnan(gridplace::interpolated(grid, function, nan)));
    EXPECT_TRUE(std::isnan(gridplace::placeNear(2, grid, nan).share));
}
