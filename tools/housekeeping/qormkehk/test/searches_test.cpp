/*
 * Tests the searches in time for region passages and for day and night, along with region levels
 * and angle differences. The orbit and the Sun's elevation are simple periodic functions of 6000
 * s, so the expected times can be worked out by hand. The update functions get the value at the
 * row's time and also the function itself, to look at other times. In the tables that run through
 * several rows, one state object is carried from case to case, so the order of the cases matters.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "daynight.h"
#include "housekeeping.h"
#include "saa.h"

namespace {

constexpr double degree = M_PI / 180;
// So wide that the searches in these tables find their transitions long before an end of the span.
constexpr TimeSpan always{-1e6, 1e6};

/// Once around the equator in 6000 s, from longitude 0 at time 0.
AtPolVect equatorialOrbit(double time) {
    // Subtracting the floor keeps the phase in [0, 1) for negative times too: at -1000 s it is
    // 5/6, which is longitude 300.
    return {7000, (time / 6000 - std::floor(time / 6000)) * 360 * degree, 0};
}

/// From 500 to 1000 s and again 6000 s later.
SAAData rectangle() {
    SAAData region;
    // Points are latitude first. Longitudes 30 and 60 are 1/12 and 1/6 of a turn, hence 500 and
    // 1000 s, and the latitudes enclose the equator on which the orbit runs.
    for (const auto& [latitude, longitude] : {std::pair{-10, 30}, {-10, 60}, {10, 60}, {10, 30}})
        qormath::addPointToPolygon(latitude, longitude, region.polygon);
    return region;
}

}  // namespace

TEST(SaaPassages, AreKnownInEveryRow) {
    // The passages are at 500 to 1000 s, plus multiples of 6000. At 7040.5 the one from 6500 to
    // 7000 has just been skipped, so the last end is 40.5 s ago and the next start, 12500, is
    // 5459.5 s ahead. Inside a passage both times are 0.
    const struct {
        const char* row;
        double time;
        bool restarts;
        int level;
        double since, until;
    } cases[] = {
        {"the first", 0.5, true, 0, 5000.5, 499.5},
        {"on the way", 400.5, false, 0, 5400.5, 99.5},
        {"inside", 700.5, false, 1, 0, 0},
        {"behind it", 1100.5, false, 0, 100.5, 5399.5},
        {"before the next", 6450.5, false, 0, 5450.5, 49.5},
        {"when a whole passage lay between", 7040.5, false, 0, 40.5, 5459.5},
        {"back inside", 700.5, true, 1, 0, 0},
        {"far behind after a gap inside", 20000.5, true, 0, 1000.5, 4499.5},
    };
    SAAData region = rectangle();
    double previous = 0;
    for (const auto& [row, time, restarts, level, since, until] : cases) {
        updateRegion(region, {time, previous, restarts}, equatorialOrbit(time), always,
                     equatorialOrbit);
        previous = time;
        EXPECT_EQ(region.saa, level) << row;
        EXPECT_NEAR(region.tSaa, since, 1) << row;
        EXPECT_NEAR(region.tnSaa, until, 1) << row;
    }
}

TEST(SaaPassages, AreSoughtWithinTheSpanOnly) {
    SAAData empty;
    updateRegion(empty, {100, 0, true}, equatorialOrbit(100), {-150, 1000}, equatorialOrbit);
    // A region without points has no passage, so the span's ends take its place: 100 - (-150) =
    // 250 and 1000 - 100 = 900.
    EXPECT_EQ(empty.tSaa, 250);
    EXPECT_EQ(empty.tnSaa, 900);
}

TEST(SaaPassages, TellTheDepthInNestedRegions) {
    SAAData region;
    region.builtin = true;
    region.name = "PRUVEK";
    const struct {
        double longitude, latitude;
        int level;
    } cases[] = {{100, 0, 0}, {-45, -10, 1}, {-70, -25, 2}, {-40, -30, 3}, {0, -50, 2}};
    // The vector takes longitude before latitude. Adding 360 makes the western longitudes
    // positive, while 100 becomes 460, more than a full turn.
    for (const auto& [longitude, latitude, level] : cases)
        EXPECT_EQ(saaLevel(region, {7000, (360 + longitude) * degree, latitude * degree}), level)
            << longitude << " " << latitude;
}

TEST(DayNight, FindsTheTransitionsAroundEachRow) {
    // Sunlit for 4000 s of 6000 s, from time 0 on.
    const auto elevation = [](double time) {
        const double phase = time - 6000 * std::floor(time / 6000);
        // The value is the time to the nearest transition, positive by day and negative by night:
        // 50 at phase 3950, -100 at phase 4100. It passes through zero at 0 and 4000.
        return phase < 4000 ? std::min(phase, 4000 - phase) : std::max(4000 - phase, phase - 6000);
    };
    const struct {
        const char* row;
        double time;
        bool restarts;
        double last, next;
    } cases[] = {
        {"the first", 1000, true, 0, 4000},        {"still by day", 3950, false, 0, 4000},
        {"by night", 4100, false, 4000, 6000},     {"after a gap", 13000, true, 12000, 16000},
        {"earlier again", 5000, true, 4000, 6000},
    };
    DayNightTransitions transitions;
    for (const auto& [row, time, restarts, last, next] : cases) {
        transitions.update(time, elevation(time), restarts, always, elevation);
        EXPECT_NEAR(transitions.last(), last, 1e-6) << row;
        EXPECT_NEAR(transitions.next(), next, 1e-6) << row;
    }
    // An elevation that never changes sign has no transition, so the ends of the span are given
    // instead.
    transitions.update(300, 1, true, {200, 1000}, [](double) { return 1; });
    EXPECT_EQ(transitions.last(), 200);
    EXPECT_EQ(transitions.next(), 1000);
}

TEST(AngleDifference, TakesTheShortWay) {
    // Half a turn comes out as +180 in either direction, and a billion whole turns must not
    // disturb the result.
    const struct {
        double a, b, difference;
    } cases[] = {{10, 350, 20}, {350, 10, -20}, {0, 180, 180}, {180, 0, 180}, {1e9 * 360, 1, -1}};
    for (const auto& [a, b, difference] : cases) EXPECT_EQ(angleDifference(a, b), difference);
}
