/*
 * Checks the search for runs by itself on small lists, and then the whole tool on FITS files that
 * each test writes and reads back. The fixture supplies a default input and parameters, which
 * single runs override. The cases cover units, the searched span, the order of rows and error
 * messages.
 */
#include <cmath>

#include "testing/fitstable.h"
#include "testing/tooltest.h"
#include "vorstelg/runs.h"

using intervals::Interval;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Vorstelg : ToolTest {
    Vorstelg()
        : ToolTest("vorstelg",
                   {"infile=in.fits[1]", "outfile=gti.fits", "expr=VALID1==1&&VALID2<3"}) {
        FitsTable table("HEADS", {{"TIME", "1D", "ms"}, {"VALID1", "1B"}, {"VALID2", "1B"}});
        table.key("MJDREFI", 55197).key("TIMEZERI", 7).key("TIMEZERF", 0.5);
        // Times are 0 to 50 s, written in milliseconds. Rows 0, 1, 3 and 5 meet the condition, the
        // last with a VALID2 of 2, just below the limit.
        const int good[] = {1, 1, 0, 1, 0, 1};
        for (int i = 0; i < 6; ++i) table.row({10000 * i, good[i], i == 5 ? 2 : 0});
        writeFits(folder / "in.fits", {table});
    }
};

}  // namespace

TEST(GoodRuns, ReachIntoTheStepsAroundThem) {
    const std::vector<double> times = {0, 10, 20, 40, 50};
    const Interval rows{0, 50};
    const struct {
        std::vector<double> times;
        std::vector<char> isGood;
        double before, behind;
        Interval told;
        std::vector<Interval> expected;
    } cases[] = {
        {times, {1, 1, 0, 1, 0}, 0, 0, rows, {{0, 10}}},
        {times, {1, 1, 0, 1, 0}, 0, 0.5, rows, {{0, 15}, {40, 45}}},
        {times, {0, 0, 0, 1, 1}, 0.5, 1, rows, {{30, 50}}},
        {times, {0, 0, 0, 0, 1}, 0, 1, rows, {}},
        {times, {1, 0, 0, 0, 1}, 0.5, 0.5, {-5, 52}, {{-5, 5}, {45, 52}}},
        {{0, 10, 50}, {0, 0, 1}, 0, 1, {0, 90}, {{50, 60}}},
        {times, {1, 0, 0, 0, 1}, 0.5, 0.5, {4, 30}, {{0, 5}, {45, 50}}},
        {{7}, {1}, 1, 1, rows, {}},
    };
    // In the fifth case the last row would reach from 45 to 55, but the told span ends it at 52.
    // In the sixth the shortest step, 10, carries the row at 50 to 60, although the step before it
    // is 40. In the seventh the told span is narrower than the rows, so these set the limits, 0
    // and 50.
    for (const auto& [rowTimes, isGood, before, behind, told, expected] : cases)
        EXPECT_EQ(vorstelg::goodRuns(rowTimes, isGood, before, behind, told), expected);
}

TEST_F(Vorstelg, WritesIntervalsThatMeetTheCondition) {
    // Half a step behind the rows at 10 and 30 gives 15 and 35. The row at 50 is good as well, but
    // the rows end there, so its run has no length and is left out.
    ASSERT_EQ(run({"postfr=0.5", "time=TIME", "prefr=0", "compact=no"}).status, 0);
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "START"), ElementsAre(0, 30));
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "STOP"), ElementsAre(15, 35));
    // The zero point must come through unchanged, or the same seconds would mean other dates.
    const std::pair<const char*, double> zeroPoint[] = {
        {"MJDREFI", 55197}, {"TIMEZERI", 7}, {"TIMEZERF", 0.5}};
    for (const auto& [key, value] : zeroPoint)
        EXPECT_EQ(std::stod(readKey(folder / "gti.fits", "STDGTI", key).value_or("0")), value);
    // The condition counts as the file does, the intervals in seconds.
    ASSERT_EQ(run({"clobber=yes", "expr=TIME>20000"}).status, 0);
    // In milliseconds, the rows from 30000 on pass. Had the column been converted to seconds
    // first, none would.
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "START"), ElementsAre(30));
    // Longer than other texts may be, and met by nothing.
    std::string condition = "expr=VALID1==7";
    while (condition.size() < 4000) condition += "||VALID2==7";
    ASSERT_EQ(run({"clobber=yes", condition}).status, 0);
    // No match still gives a table, one without rows, and counts as success.
    EXPECT_EQ(countRows(folder / "gti.fits", "STDGTI"), 0);
}

TEST_F(Vorstelg, TellsWhichTimeItHasSearched) {
    const struct {
        const char* what;
        std::optional<Interval> told;  // by the header, in days
        Interval expected;             // s
    } cases[] = {
        {"the header's", Interval{-1, 2}, {-86400, 172800}},
        {"that of the rows, where the header tells none", {}, {0, 43200}},
        {"or counts in another way than they do", Interval{18389, 18390}, {0, 43200}},
    };
    // The header counts in days and the column in seconds, so -1 and 2 become -86400 and 172800.
    // Day 18389 lies far behind the last row at 43200 s, so the rows' own span is used.
    for (const auto& [what, told, expected] : cases) {
        FitsTable curve("RATE", {{"TIME", "1D", "s"}, {"RATE", "1E"}});
        curve.key("TIMEUNIT", std::string("d")).key("TIMEZERO", 3.0);
        if (told) curve.key("TSTART", told->start).key("TSTOP", told->stop);
        // The row without a time must not disturb the span, which ends at 43200.
        writeFits(folder / "in.fits", {curve.row({0, 1}).row({43200, 3}).row({NAN, 1})});
        ASSERT_EQ(run({"clobber=yes", "expr=RATE<2"}).status, 0);
        EXPECT_EQ(std::stod(*readKey(folder / "gti.fits", "STDGTI", "TSTART")), expected.start)
            << what;
        EXPECT_EQ(std::stod(*readKey(folder / "gti.fits", "STDGTI", "TSTOP")), expected.stop)
            << what;
        EXPECT_EQ(std::stod(*readKey(folder / "gti.fits", "STDGTI", "TIMEZERO")), 3 * 86400);
    }
}

TEST_F(Vorstelg, PutsRowsInTheOrderOfTheirTimes) {
    FitsTable table("HEADS", {{"TIME", "1D"}, {"VALID1", "1B"}, {"VALID2", "1B"}});
    const auto add = [&](int first, int last) {
        for (int time = first; time <= last; ++time)
            table.row({time == 13 ? NAN : time == 15 ? 1e9 : time, time >= 10 && time < 30, 0});
    };
    // The block from 40 to 59 stands before that from 20 to 39, so the good times 10 to 29 are one
    // run only after sorting.
    add(0, 19);
    add(40, 59);
    add(20, 39);
    writeFits(folder / "in.fits", {table});
    const ProgramResult result = run({"chatter=1"});
    // The row whose time is 1e9 instead of 15, counted from 1. Neither it nor the one with NaN may
    // split the run.
    EXPECT_THAT(result.out + result.err, testing::HasSubstr("in.fits[1]: row 16 is left out"));
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "START"), ElementsAre(10));
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "STOP"), ElementsAre(30));
}

TEST_F(Vorstelg, TellsWhatIsWrong) {
    expectError({"expr=OTHER==1"}, "OTHER==1");
    expectError({"time=NONE"}, "NONE");
    expectError({"infile=none.fits"}, "none.fits");
    // VALID1 holds 1, 1, 0, 1, 0, 1, which goes up and down and can't serve as a time.
    expectError({"time=VALID1"}, "in.fits[1]: the rows aren't in the order of VALID1");
}
