/*
 * Checks the arithmetic of samplecount.h on plain numbers, without files and without running the
 * tool. Each test sends a table of cases through one function: countAt, triggerDelay or
 * lostInterval. Results are mostly compared exactly, which works because the expected values are
 * whole numbers or sixteenths that a double holds without rounding.
 */
#include "samplecount.h"

#include <gmock/gmock.h>
#include <limits>

using namespace qmvsamcnt;

namespace {

constexpr long long lap = 262144;

}  // namespace

// The written lap begins at count 1000000. Four laps back and one ahead are the outermost places
// with a count, so the cases just beyond them expect none. Lap 68 is read as lap 4, because only
// six bits of the lap count.
TEST(SampleCount, FollowsFromThePlaceInTheRingBuffer) {
    const struct {
        const char* place;
        long long position, writePosition;
        std::optional<double> count;
    } cases[] = {
        {"same lap", 5 * lap + 100, 5 * lap + 9, 1e6 + 100},
        {"four laps back", 1 * lap + 100, 5 * lap, 1e6 - 4 * lap + 100},
        {"five laps back", 0 * lap + 100, 5 * lap, {}},
        {"one lap ahead", 6 * lap + 100, 5 * lap, 1e6 + lap + 100},
        {"two laps ahead", 7 * lap + 100, 5 * lap, {}},
        {"before the laps began anew", 63 * lap + 100, 0, 1e6 - lap + 100},
        {"more bits than count", (64 + 4) * lap, 5 * lap, 1e6 - lap},
    };
    for (const auto& [place, position, writePosition, count] : cases)
        EXPECT_EQ(countAt(position, {writePosition, 1000000}), count) << place;
    // Adding the position's laps to this as integers would overflow.
    constexpr long long highest = std::numeric_limits<long long>::max();
    EXPECT_GT(countAt(6 * lap, {5 * lap, highest}), 9e18) << "of a damaged row";
}

// Rise time 130 must act like 2: 1000 + 2 * 4 / 4 + 10 * 5 = 1052. A negative one keeps its sign,
// so -3 gives 1000 - 3 + 50 = 1047.
TEST(TriggerDelay, DependsOnGradeAndShape) {
    qorqmv::samcntcoeff::Coefficients table{};
    table.aHigh[3] = 4, table.bHigh[3] = 10, table.cHigh[3] = 1000;
    table.cMid[3] = 2000, table.cLow[3] = 3000;
    const struct {
        Pulse pulse;
        double delay;
    } cases[] = {
        {{3, 0, 2, 5}, 1052}, {{3, 0, 130, 5}, 1052}, {{3, 0, -3, 5}, 1047}, {{3, 1, 2, 5}, 2000},
        {{3, 2, 2, 5}, 2000}, {{3, 3, 2, 5}, 3000},   {{3, 4, 2, 5}, 3000},  {{3, 5, 2, 5}, 0},
        {{3, -1, 2, 5}, 0},   {{35, 0, 2, 5}, 0},
    };
    for (const auto& [pulse, delay] : cases)
        EXPECT_EQ(triggerDelay(pulse, table), delay) << pulse.grade << ' ' << pulse.riseTime;
}

// The sample count is 0, so the expected values are relative to the written lap. With verniers 23
// and -8, the interval from 100 to 101 shrinks to its stop, while 100 to 102 gives 101.4375 and
// 101.5.
TEST(LostInterval, EndsWhereEventsCameAgain) {
    const struct {
        const char* kind;
        long long start, stop, write;
        std::optional<std::pair<double, double>> counts;
    } cases[] = {
        {"empty", 100, 100, 0, {{100, 100}}},
        {"shorter than its verniers", 100, 101, 0, {{101, 101}}},
        {"just long enough", 100, 102, 0, {{101.4375, 101.5}}},
        {"across laps, but short", lap - 1, lap, lap, {{0, 0}}},
        {"a whole lap", 100, lap + 100, lap, {{100 - lap + 1.4375, 99.5}}},
        {"a lap and a sample", 100, lap + 101, lap, {{100 - lap + 1.4375, 100.5}}},
        {"backwards", 102, 100, 0, {}},
        {"backwards by a sample", 101, 100, 0, {}},
        {"the laps began anew", 61 * lap, 0, 0, {{-3 * lap + 1.4375, -0.5}}},
        {"too long ago for that", 60 * lap, 0, 0, {}},
        {"far from the buffer", 100, 20 * lap, 20 * lap, {}},
    };
    for (const auto& [kind, start, stop, write, counts] : cases) {
        const auto interval = lostInterval(start, stop, {write, 0}, {23, -8});
        ASSERT_EQ(interval.has_value(), counts.has_value()) << kind;
        if (!counts) continue;
        EXPECT_EQ(interval->start, counts->first) << kind;
        EXPECT_EQ(interval->stop, counts->second) << kind;
    }
}
