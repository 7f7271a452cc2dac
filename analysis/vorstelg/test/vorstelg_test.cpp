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
        const int good[] = {1, 1, 0, 1, 0, 1};
        for (int i = 0; i < 6; ++i) table.row({10000 * i, good[i], i == 5 ? 2 : 0});
        writeFits(folder / "in.fits", {table});
    }
};

}  // namespace

TEST(GoodRuns, ReachIntoTheStepsAroundThem) {
    const std::vector<double> times = {0, 10, 20, 40, 50};
    EXPECT_THAT(vorstelg::goodRuns(times, {1, 1, 0, 1, 0}, 0, 0), ElementsAre(Interval{0, 10}));
    EXPECT_THAT(vorstelg::goodRuns(times, {1, 1, 0, 1, 0}, 0, 0.5),
                ElementsAre(Interval{0, 15}, Interval{40, 45}));
    EXPECT_THAT(vorstelg::goodRuns(times, {0, 0, 0, 1, 1}, 0.5, 1), ElementsAre(Interval{30, 50}));
    EXPECT_THAT(vorstelg::goodRuns({10, NAN, 20, 30, NAN}, {1, 0, 1, 0, 1}, 0, 0.5),
                ElementsAre(Interval{10, 25}));
    EXPECT_THAT(vorstelg::goodRuns(times, {0, 0, 0, 0, 1}, 0, 1), IsEmpty());
}

TEST_F(Vorstelg, WritesIntervalsThatMeetTheCondition) {
    ASSERT_EQ(run({"postfr=0.5", "time=TIME", "prefr=0", "compact=no"}).status, 0);
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "START"), ElementsAre(0, 30));
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "STOP"), ElementsAre(15, 35));
    const std::pair<const char*, double> zeroPoint[] = {
        {"MJDREFI", 55197}, {"TIMEZERI", 7}, {"TIMEZERF", 0.5}};
    for (const auto& [key, value] : zeroPoint)
        EXPECT_EQ(std::stod(readKey(folder / "gti.fits", "STDGTI", key).value_or("0")), value);
    // The condition counts as the file does, the intervals in seconds.
    ASSERT_EQ(run({"clobber=yes", "expr=TIME>20000"}).status, 0);
    EXPECT_THAT(readColumn(folder / "gti.fits", "STDGTI", "START"), ElementsAre(30));
    // Longer than other texts may be, and met by nothing.
    std::string condition = "expr=VALID1==7";
    while (condition.size() < 4000) condition += "||VALID2==7";
    ASSERT_EQ(run({"clobber=yes", condition}).status, 0);
    EXPECT_EQ(countRows(folder / "gti.fits", "STDGTI"), 0);
}

TEST_F(Vorstelg, TellsWhatIsWrong) {
    expectError({"expr=OTHER==1"}, "OTHER==1");
    expectError({"time=NONE"}, "NONE");
    expectError({"infile=none.fits"}, "none.fits");
    expectError({"time=VALID1"}, "in.fits[1] is not sorted by VALID1");
}
