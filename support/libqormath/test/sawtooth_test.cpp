/*
 * Tests lookups in both directions in a table whose y climbs to 100 and starts again at 0, as a
 * wrapping counter does. Going from x to y, the interval that holds the step down is filled by
 * extending the tooth before it. Going from y to x, each y occurs once per tooth, so a rough x
 * picks the tooth. Both directions run in two steps, a search for an index and an interpolation
 * with it, and the helpers here join the two.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "qormath.h"

using namespace qormath;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

struct Table {
    std::vector<double> x, y;
};

double lookUpY(double x, Table table, int type = TWOPOINT) {
    bool extrap = false;
    const IndexType n = table.x.size();
    const IndexType i = search_sawX2Y(x, table.x.data(), table.y.data(), n, extrap, type, 0);
    return interpolate_sawX2Y(x, 100, table.x.data(), table.y.data(), n, type, i);
}

IndexType searchX(double xrough, double y, Table table) {
    bool extrap = false;
    return search_sawY2X(xrough, y, 100, table.x.data(), table.y.data(), table.x.size(), 0.5,
                         extrap, 0);
}

// The search must return an interval within one tooth, since the interpolation runs a straight
// line through its two points.
double lookUpX(double xrough, double y, Table table) {
    const IndexType i = searchX(xrough, y, table);
    return interpolate_sawY2X(y, table.x.data(), table.y.data(), table.x.size(), TWOPOINT, i);
}

/// A counter that wraps at 100, read every 7 seconds while it counts once a second.
Table counterTable(double start, int readings) {
    Table table;
    for (int i = 0; i < readings; ++i) {
        table.x.push_back(7 * i);
        table.y.push_back(std::fmod(start + 7 * i, 100));
    }
    return table;
}

}  // namespace

TEST(SawtoothX2Y, ExtendsTheToothBeforeAStepDown) {
    // In low the tooth climbs 10 per unit, so x = 1.5 gives 95. In high it climbs 15, and 95 + 7.5
    // = 102.5 wraps to 2.5.
    const Table low{{0, 1, 2}, {80, 90, 5}}, high{{0, 1, 2}, {80, 95, 5}};
    EXPECT_DOUBLE_EQ(lookUpY(0.5, low), 85);
    EXPECT_DOUBLE_EQ(lookUpY(1.5, low), 95);
    EXPECT_DOUBLE_EQ(lookUpY(1.8, low), 98);
    EXPECT_DOUBLE_EQ(lookUpY(1.5, high), 2.5) << "wrapped";
    EXPECT_DOUBLE_EQ(lookUpY(2, low), 5) << "the last point keeps its own value";
    EXPECT_DOUBLE_EQ(lookUpY(2, {{0, 1, 3}, {80, 90, 5}}), 0) << "100 is 0 again";
    // The first interval is extended backwards: 80 - 9 * 10 = -10, which wraps to 90.
    EXPECT_DOUBLE_EQ(lookUpY(-9, low), 90) << "wrapped from below 0";
    EXPECT_DOUBLE_EQ(lookUpY(1.8, low, NEAREST), 5);
}

TEST(SawtoothX2Y, RefusesWhatItCannotInterpolate) {
    // A tooth of one point has no slope to extend. In the first table that is the 90 before the
    // step, in the second the 50 between two steps down.
    const auto onePoint = ThrowsMessage<std::runtime_error>(
        HasSubstr("search_sawX2Y() -> only one point in segment; cannot interpolate"));
    EXPECT_THAT([] { lookUpY(0.5, {{0, 1, 2}, {90, 5, 10}}); }, onePoint);
    EXPECT_THAT([] { lookUpY(2.5, {{0, 1, 2, 3}, {80, 90, 50, 20}}); }, onePoint);
    EXPECT_THROW(lookUpY(INFINITY, {{0, 1}, {0, 1}}), std::runtime_error);
    EXPECT_GE(lookUpY(1e300, {{0, 1}, {0, 1}}), 0) << "must end, whatever the value";
    double x[] = {0, 1}, y[] = {-1e-20, -1e-20};
    // Adding 100 to -1e-20 rounds to exactly 100, which has to come out as 0.
    EXPECT_EQ(interpolate_sawX2Y(0, 100, x, y, 2, TWOPOINT, 0), 0);
}

TEST(SawtoothY2X, FindsTheReadingNearestToTheRoughTime) {
    const Table table = counterTable(30, 60);  // wraps at 70, 170, 270 and 370; ends at 413
    for (double time = -29; time < 460; time += 0.5)
        for (const double error : {-40., -10., -0.4, 0., 0.4, 10., 40.}) {
            const double rough = time + error;
            if (rough < -30 || rough > 470) continue;  // beyond the end teeth
            // The counter shows time + 30; another 100 keeps the argument of fmod positive for
            // times before the table.
            const double y = std::fmod(time + 130, 100);
            EXPECT_NEAR(lookUpX(rough, y, table), time, 1e-9) << "rough time " << rough;
        }
}

TEST(SawtoothY2X, TellsTheEndsOfAShortTableApart) {
    // Here y is 30 + x without a step in the table, so the tooth reaches from x = -30 to x = 70.
    // Rough times of 80 and -40 give 110 and -10, beyond its ends.
    const Table table{{0, 10}, {30, 40}};
    EXPECT_DOUBLE_EQ(lookUpX(65, 95, table), 65);
    EXPECT_DOUBLE_EQ(lookUpX(-25, 5, table), -25);
    EXPECT_THAT([&] { searchX(80, 10, table); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("xrough too large; cannot extrapolate into next tooth; "
                              "xrough, yrough, ymax: 80, 110, 100\n")));
    EXPECT_THAT([&] { searchX(-40, 90, table); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("xrough too small; cannot extrapolate into previous tooth; "
                              "xrough, yrough, ymax: -40, -10, 100\n")));
}

TEST(SawtoothY2X, ReturnsAnIntervalWithinOneTooth) {
    // The teeth are points 0 to 2 and 3 to 6, so interval 2, which holds the step, must not be
    // returned. A y of 99 lies above the first tooth's last point and extends interval 1, while a
    // y of 1 extends interval 3 backwards. The last point gives interval 5, as no interval starts
    // at 6.
    const Table table{{0, 1, 2, 3, 4, 5, 6}, {60, 80, 97, 3, 20, 40, 60}};
    const struct {
        const char* place;
        double xrough, y;
        IndexType interval;
    } cases[] = {
        {"a little back", 5.5, 35, 4},
        {"a little ahead", 0.2, 85, 1},
        {"in the previous tooth", 4, 90, 1},
        {"in the next tooth", 1.5, 10, 3},
        {"before the first point", 0, 55, 0},
        {"just before a step-down", 2.5, 96, 1},
        {"after a tooth's last point", 2.5, 99, 1},
        {"before a tooth's first point", 2.5, 1, 3},
        {"beyond a step-down", 2.5, 30, 4},
        {"at the last point", 6, 60, 5},
        {"from the last point", 6, 45, 5},
        {"both limits of y", 2.5, 0, 3},
        {"both limits of y", 2.5, 100, 1},
    };
    for (const auto& [place, xrough, y, interval] : cases)
        EXPECT_EQ(searchX(xrough, y, table), interval) << place;
}

TEST(SawtoothY2X, RefusesWhatTheTableDoesNotHold) {
    const Table table{{0, 1, 2, 3}, {80, 90, 5, 15}};
    // The last two tables hold one tooth each. From 20 the way to 80 is 40 back or 60 ahead, so it
    // leads into the previous tooth; from 70 the way to 5 is 35 ahead or 65 back, so it leads into
    // the next.
    const struct {
        double xrough, y;
        Table table;
        const char* message;
    } cases[] = {
        {0, -1, table, "y-value of sawtooth function cannot be negative; y=-1"},
        {0, 101, table, "y-value of sawtooth function cannot exceed ymax; 101 > 100"},
        {2.5, 10, {{0, 1, 2}, {80, 90, 5}}, "xrough too large"},
        {1.5, 6, {{0, 1, 2}, {80, 90, 5}}, "only one point in segment"},
        {0.5, 89, {{0, 1, 2}, {90, 5, 15}}, "only one point in segment"},
        {3, 80, {{0, 1, 2, 3}, {5, 10, 15, 20}}, "cannot extrapolate into previous tooth"},
        {1, 5, {{0, 1, 2, 3}, {60, 70, 80, 90}}, "cannot extrapolate into next tooth"},
    };
    for (const auto& wrong : cases)
        EXPECT_THAT([&] { searchX(wrong.xrough, wrong.y, wrong.table); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(wrong.message)));
}
