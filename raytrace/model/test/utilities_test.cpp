/*
 * Checks the grid routines with tables of cases and the comparison and text helpers with single
 * calls. A failing case prints its x or its name. Errors are matched by type and message text, so
 * rewording a message in the routines can break these tests.
 */
#include "utilities.h"

#include <gmock/gmock.h>

#include <cmath>

using model::vector1Ddbl;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(Utilities, LocateNeighboursInAGrid) {
    const struct {
        vector1Ddbl grid;
        double x;
        int low, high;
    } cases[] = {
        {{1, 2, 3, 4, 5}, 2.5, 1, 2}, {{1, 2, 3, 4, 5}, 3, 1, 2}, {{1, 2, 3, 4, 5}, 1, 0, 0},
        {{1, 2, 3, 4, 5}, 5, 4, 4},   {{1, 2}, 1.5, 0, 1},
    };
    for (const auto& [grid, x, low, high] : cases) {
        // No valid index is -1, so an output that the call leaves unset fails the check.
        int lowIdx = -1, highIdx = -1;
        model::bisectionLocate(grid, grid.size(), x, lowIdx, highIdx);
        EXPECT_EQ(lowIdx, low) << x;
        EXPECT_EQ(highIdx, high) << x;
    }
    int low, high;
    EXPECT_THAT([&] { model::bisectionLocate({1, 2, 3, 4, 5}, 5, 0.5, low, high); },
                ThrowsMessage<std::runtime_error>(
                    "model::bisectionLocate() -> input x=0.5 is not in range [1,5]"));
}

TEST(Utilities, InterpolateInAGrid) {
    // The product rounds to just above 2.3, so x = 2.3 lies a hair below the first point.
    const vector1Ddbl four{1, 2, 3, 4}, two{1, 2}, reversedUnits{2300 * 0.001, 4, 5};
    const struct {
        const char* point;
        const vector1Ddbl& grid;
        double x, y;
    } cases[] = {
        {"between two points", four, 2.5, 25},
        {"on an inner point", four, 3, 30},
        {"on the last point", four, 4, 40},
        {"beyond a line", two, 3, 30},
        {"a rounding error below the first point", reversedUnits, 2.3, 10},
    };
    for (const auto& [point, grid, x, expected] : cases) {
        double y = 0;
        // Only the first grid.size() of the four y values count. For the line, x = 3 gives 10 + 10
        // / 1 * (3 - 1) = 30.
        model::bisectionInterp(grid.size(), grid, {10, 20, 30, 40}, x, y);
        EXPECT_DOUBLE_EQ(y, expected) << point;
    }
    double y;
    // NaN fails every comparison, so it must be refused like a value outside.
    for (const double outside : {0., 5., double(NAN)})
        EXPECT_THAT([&] { model::bisectionInterp(4, four, four, outside, y); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("error while interpolating value")))
            << outside;
}

TEST(Utilities, CompareNumbersAndTexts) {
    // The limit is 0.001 * 1000.9 = 1.0009, which 0.9 keeps and 1.5 below exceeds.
    EXPECT_TRUE(model::isNearlyEqual(1000, 1000.9, 0.001));
    EXPECT_FALSE(model::isNearlyEqual(1000, 1001.5, 0.001));
    EXPECT_TRUE(model::containsNoCase("Mirror_Top", "TOP"));
    EXPECT_FALSE(model::containsNoCase("top", "stop"));
    EXPECT_EQ(model::toString(1234567.0), "1.23457e+06");
}
