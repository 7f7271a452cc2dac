/*
 * Tests the walk through good-time intervals and the sum of the pauses between them.
 */
#include "goodtimes.h"

#include <gmock/gmock.h>

TEST(GoodTimes, FollowsEventsThroughTheIntervals) {
    // Given out of order on purpose: the walk relies on the constructor's sorting.
    missiontimes::GoodTimes times({{20, 30}, {10, 15}, {40, 50}});
    // 16 is past the stop at 15 and before 20, so it crosses without being inside; 45 passes 30
    // and is inside the next interval at once. At 60 no interval is left to cross.
    const struct {
        double time;
        bool inside, crossed;
    } events[] = {{9, false, false}, {10, true, false}, {15, true, false},
                  {16, false, true}, {20, true, false}, {45, true, true},
                  {50, true, false}, {51, false, true}, {60, false, false}};
    for (const auto& [time, inside, crossed] : events) {
        const missiontimes::GoodTimes::Place place = times.locate(time);
        EXPECT_EQ(place.inside, inside) << time;
        EXPECT_EQ(place.crossed, crossed) << time;
    }
}

TEST(GoodTimes, MeasuresPauses) {
    // Two intervals overlap from 25 to 30, which must count once: 12 to 45 is 33 s, less 3, 12 and
    // 5, which leaves 13.
    const missiontimes::GoodTimes times({{10, 15}, {20, 30}, {25, 32}, {40, 50}});
    const struct {
        double first, last, pauses;
    } cases[] = {{11, 14, 0}, {14, 21, 5}, {12, 45, 13}, {26, 31, 0}};
    for (const auto& [first, last, pauses] : cases)
        EXPECT_EQ(times.pausesBetween(first, last), pauses) << first << " to " << last;
}
