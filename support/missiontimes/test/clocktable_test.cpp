/*
 * Tests the search for a reading's time on a small table whose counter wraps halfway, and the
 * shift of readings into the counter's range. Each case of the first test passes its row from
 * findReading on to timeOfReading, as a caller would.
 */
#include "clocktable.h"

#include <gmock/gmock.h>

using missiontimes::highestCounter;
using qormission::timfile::TimFileData;
using testing::ThrowsMessage;

namespace {

/// A row each 100 s at 64 counts a second; the counter wraps between the second and the third row,
/// and the last row is bad.
TimFileData clockAroundAWrap() {
    const double round = highestCounter + 1;
    TimFileData clock;
    clock.time = {0, 100, 200, 300, 400};
    // From round - 3200 to 3200 is 6400 counts across the wrap, the same 100 s step as between the
    // other rows.
    clock.l32ti = {round - 9600, round - 3200, 3200, 9600, 16000};
    clock.status.resize(5);
    clock.status.back()[0] = 1;
    clock.rowCount = 5;
    return clock;
}

}  // namespace

TEST(ClockTable, FindsTheTimeOfAReading) {
    TimFileData clock = clockAroundAWrap();
    // The wrap comes at 150 s. In the second case the rough time is already past it, but the
    // reading is 2560 counts after row 1, thus 40 s after 100. In the last case the reading lies
    // between rows 3 and 4, and row 4 is the bad one.
    const struct {
        const char* moment;
        double roughTime, reading, time;
        bool extrapolated, usable;
    } cases[] = {
        {"before the wrap", 40, highestCounter + 1 - 6400, 50, false, true},
        {"just before the wrap, seen after it", 160, highestCounter + 1 - 640, 140, false, true},
        {"after the wrap", 260, 6400, 250, false, true},
        {"before the table", -10, highestCounter + 1 - 10240, -10, true, true},
        {"beside a bad row", 350, 12800, 350, false, false},
    };
    for (const auto& [moment, roughTime, reading, time, extrapolated, usable] : cases) {
        qormath::IndexType hint = 0;
        const missiontimes::ClockInterval found =
            missiontimes::findReading(clock, roughTime, reading, highestCounter, hint);
        EXPECT_EQ(found.extrapolated, extrapolated) << moment;
        EXPECT_EQ(found.usable, usable) << moment;
        EXPECT_EQ(hint, found.row) << moment;
        EXPECT_NEAR(missiontimes::timeOfReading(clock, found.row, reading, qormath::TWOPOINT), time,
                    1e-6)
            << moment;
    }
}

// The comparison is exact. The last case is the one where adding a round to a tiny negative
// reading gives the whole round, which has to become 0.
TEST(ClockTable, BringsReadingsIntoTheCountersRange) {
    const struct {
        double reading, within;
    } cases[] = {{5, 5},
                 {missiontimes::counterRound, 0},
                 {2 * missiontimes::counterRound + 7, 7},
                 {-64, missiontimes::counterRound - 64},
                 {-1e-9, 0}};
    for (const auto& [reading, within] : cases)
        EXPECT_EQ(missiontimes::withinRound(reading), within) << reading;
}

TEST(ClockTable, NeedsTwoRowsAndAReadingNearTheRoughTime) {
    TimFileData clock = clockAroundAWrap();
    qormath::IndexType hint = 3;
    // The counter can't read -1, so the search fails, and the hint has to keep its 3.
    EXPECT_ANY_THROW(missiontimes::findReading(clock, 100, -1, highestCounter, hint));
    EXPECT_EQ(hint, 3u);

    // Shortening time alone is enough, as findReading counts the rows by it.
    clock.time.resize(1);
    EXPECT_THAT([&] { missiontimes::findReading(clock, 0, 0, highestCounter, hint); },
                ThrowsMessage<std::runtime_error>(testing::HasSubstr("fewer than two rows")));
}
