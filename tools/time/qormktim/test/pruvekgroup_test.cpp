/*
 * Checks, on a few hand-made points at a time, how GPS flags become a mode, how a counter becomes
 * a time, and which points the flagging functions mark. Helpers build points from bare counters or
 * from counters with times, and turn the status back into lists of flag or point indices. The
 * expected values are thus short lists that can be worked out by hand at 64 ticks a second.
 */
#include "pruvekgroup.h"

#include <gmock/gmock.h>

using namespace qormktim;
using testing::DoubleEq;
using testing::ElementsAre;

namespace {

using Flags = std::vector<int>;

// Gives the indices of the flags that are set, so that an expected status can be written as {3,
// 4}.
Flags flagsOf(const CharVector& status) {
    Flags set;
    for (int i = 0; i < 10; ++i)
        if (status[i]) set.push_back(i);
    return set;
}

std::vector<Flags> flagsOf(const std::vector<ClockPoint>& points) {
    std::vector<Flags> all;
    for (const ClockPoint& point : points) all.push_back(flagsOf(point.status));
    return all;
}

// Time, sequence and status are the same for all points, so that only the counters can make a
// difference.
std::vector<ClockPoint> pointsWith(const std::vector<double>& counters) {
    std::vector<ClockPoint> points;
    for (double counter : counters) points.push_back({counter, 0, GpsMode::unsynchronized, 0, {}});
    return points;
}

using Readings = std::vector<std::pair<double, double>>;  // counter, time

/// The points that a function flags so that they are passed over.
std::vector<size_t> flaggedBy(void (*flag)(std::vector<ClockPoint>&), const Readings& readings) {
    std::vector<ClockPoint> points;
    for (const auto& [counter, time] : readings)
        points.push_back({.counter = counter, .time = time});
    flag(points);
    std::vector<size_t> found;
    for (size_t i = 0; i < points.size(); ++i)
        if (isRepetition(points[i].status)) found.push_back(i);
    return found;
}

}  // namespace

// The expected mode is the enumerator's number, and each mode comes with its own flags: 3 with
// flag 2, 4 with flag 1, and 5 with flag 0 and one more that depends on the combination.
TEST(GetGPSMode, ClassifiesAllCombinations) {
    const struct {
        int a, b, c, d, mode;
        Flags flags;
    } cases[] = {
        {1, 1, 1, 1, 1, {}},     {0, 1, 1, 1, 2, {}},     {0, 0, 0, 0, 3, {2}},
        {0, 0, 0, 1, 3, {2}},    {0, 1, 1, 0, 3, {2}},    {0, 0, 1, 0, 4, {1}},
        {0, 0, 1, 1, 4, {1}},    {1, 0, 1, 1, 5, {0, 7}}, {1, 1, 1, 0, 5, {0, 7}},
        {1, 0, 0, 0, 5, {0, 7}}, {0, 1, 0, 1, 5, {0, 9}}, {0, 1, 0, 0, 5, {0, 9}},
    };
    for (const auto& [a, b, c, d, mode, flags] : cases) {
        CharVector status;
        // Starts with all flags set, so the comparison also shows that getGPSMode clears those
        // that don't apply.
        status.fill(1);
        EXPECT_EQ(static_cast<int>(getGPSMode(a, b, c, d, status)), mode) << a << b << c << d;
        EXPECT_EQ(flagsOf(status), flags) << a << b << c << d;
    }
}

// A round of 2^32 ticks lasts 67108864 s. The counter gives the time within it, and the coarse
// time only chooses the round: counter 64 is 1 s, and beside a coarse 67108863.9 it becomes
// 67108865. An offset is subtracted: 6400 ticks are 100 s, less 30 gives 70.
TEST(CalcGPSTime, TakesTheRoundNearestToTheCoarseTime) {
    const struct {
        const char* moment;
        double counter;
        long long offset;
        double coarse, time;
    } cases[] = {
        {"in the first round", 6400, 0, 100.7, 100},
        {"in the second", 64, 0, 67108870.2, 67108865},
        {"counter wrapped, coarse time not yet", 64, 0, 67108863.9, 67108865},
        {"coarse time wrapped, counter not yet", 4294967232, 0, 67108864.1, 67108863},
        {"with an offset", 6400, 30, 70.7, 70},
    };
    for (const auto& [moment, counter, offset, coarse, time] : cases)
        EXPECT_THAT(calcGPSTime(counter, offset, coarse), DoubleEq(time)) << moment;
}

// From sequence 16383 to 2 are three packets, which allow 3 * 64 = 192 ticks: 192 itself passes
// and 200 is a skip. With the same sequence number twice no tick is allowed, and a counter that
// falls is no skip.
TEST(FlagSkips, AllowsTheGapTimeForEachPacket) {
    const struct {
        int firstSequence, sequence;
        double ticks;
        bool skip;
    } cases[] = {
        {16383, 2, 192, false}, {16383, 2, 200, true}, {5, 5, 1, true}, {5, 6, -100, false}};
    for (const auto& [firstSequence, sequence, ticks, skip] : cases) {
        std::vector<ClockPoint> points = pointsWith({1000, 1000 + ticks});
        points[0].sequence = firstSequence;
        points[1].sequence = sequence;
        flagSkips(points, 64);
        EXPECT_EQ(flagsOf(points), (std::vector<Flags>{{}, skip ? Flags{3} : Flags{}})) << ticks;
    }
}

// The counter falls from 200 to 150 and is past 200 only at 250. The point with 200 is marked as a
// duplicate but stays legal; 150 and 180 also get flag 0, which makes them illegal.
TEST(FlagDuplicates, MarksWhatTheCounterRepeats) {
    std::vector<ClockPoint> points = pointsWith({100, 200, 150, 180, 250});
    flagDuplicates(points);
    EXPECT_EQ(flagsOf(points), (std::vector<Flags>{{}, {3, 4}, {0, 3, 4}, {0, 3, 4}, {}}));
    // Here the counter doesn't get past 200 again, so the region isn't closed and nothing is
    // marked.
    points = pointsWith({100, 200, 150});
    flagDuplicates(points);
    EXPECT_EQ(flagsOf(points), (std::vector<Flags>{{}, {}, {}}));
}

// A reading counts as repeated when its counter was seen before, be it with the same time or a
// later one. A counter that starts again at 0 while time goes on isn't a repetition, nor is a
// later part of the table that comes first. With a single reading out of order, the one that ran
// ahead is flagged, not those that follow it.
TEST(FlagRepetitions, PassesOverWhatIsKnown) {
    const double round = 4294967296;
    const struct {
        const char* readings;
        Readings points;
        std::vector<size_t> flagged;
    } cases[] = {
        {"in order", {{64, 1}, {128, 2}, {192, 3}}, {}},
        {"a packet twice", {{64, 1}, {64, 1}, {128, 2}}, {1}},
        {"the same counter later", {{64, 1}, {128, 2}, {128, 3}}, {2}},
        {"several again", {{64, 1}, {128, 2}, {192, 3}, {128, 2}, {192, 3}, {256, 4}}, {3, 4}},
        {"again over a wrap", {{round - 64, 1}, {0, 2}, {64, 3}, {round - 64, 1}}, {3}},
        {"the clock restarts", {{640, 1}, {704, 2}, {0, 3}, {64, 4}}, {}},
        {"a wrong time", {{64, 1}, {128, 900}, {192, 3}}, {}},
        {"one far ahead", {{64, 1}, {64000, 1000}, {128, 2}, {192, 3}}, {1}},
        {"neighbours changed places", {{64, 1}, {192, 3}, {128, 2}, {256, 4}}, {1}},
        {"the later part first", {{640, 10}, {704, 11}, {64, 1}, {128, 2}}, {}},
    };
    for (const auto& [readings, points, flagged] : cases)
        EXPECT_EQ(flaggedBy(flagRepetitions, points), flagged) << readings;
}

// Between good neighbours, counter and time advance together at 64 ticks a second. At 2 s the
// counter should be 128, so 6400 there fits neither side. After a restart each reading still has a
// fitting neighbour on its own side, so none is flagged. Two identical readings of zero don't
// vouch for each other, while two different counters that share one packet's time are accepted.
TEST(FlagStrays, FindsWhatFitsNeitherNeighbour) {
    const struct {
        const char* readings;
        Readings points;
        std::vector<size_t> flagged;
    } cases[] = {
        {"a wrong counter", {{0, 0}, {64, 1}, {6400, 2}, {192, 3}, {256, 4}}, {2}},
        {"a wrong time", {{0, 0}, {64, 1}, {128, 100}, {192, 3}, {256, 4}}, {2}},
        {"a time beyond all", {{0, 0}, {64, 1}, {128, 1e30}, {192, 3}, {256, 4}}, {2}},
        {"two at once", {{0, 0}, {64, 1}, {6400, 2}, {64000, 3}, {256, 4}, {320, 5}}, {2, 3}},
        {"both ends", {{6400, 0}, {64, 1}, {128, 2}, {64000, 3}}, {0, 3}},
        {"zeros at the end", {{640, 10}, {704, 11}, {768, 12}, {0, 0}, {0, 0}}, {3, 4}},
        {"neighbours changed places", {{64, 1}, {0, 0}, {128, 2}, {192, 3}}, {0}},
        {"the clock restarts", {{6400, 0}, {6464, 1}, {0, 2}, {64, 3}}, {}},
        {"two in a packet share its time",
         {{0, 0}, {256, 0}, {512, 8}, {768, 8}, {1024, 16}, {1280, 20}},
         {}},
    };
    for (const auto& [readings, points, flagged] : cases)
        EXPECT_EQ(flaggedBy(flagStrays, points), flagged) << readings;
}

TEST(ContinueCounters, CountsOnOverWrapsBetweenLegalPoints) {
    std::vector<ClockPoint> points = pointsWith({4294967290, 5, 7, 4294967295, 20});
    // The illegal point must keep its 7 and mustn't serve as the reference for the point after it.
    setIllegalFlag(points[2].status);
    continueCounters(points);
    std::vector<double> counters;
    for (const ClockPoint& point : points) counters.push_back(point.counter);
    // 5 and 20 lie just behind a wrap and gain 4294967296; 4294967295 is already near the
    // continued 4294967301 and stays, though it's a little lower.
    EXPECT_THAT(counters, ElementsAre(4294967290, 4294967301, 7, 4294967295, 4294967316));
}
