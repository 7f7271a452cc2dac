#include <cmath>

#include "testing/fitstable.h"
#include "testing/tooltest.h"
#include "zqlivetime/livetime.h"

namespace {

struct Zqlivetime : ToolTest {
    Zqlivetime() : ToolTest("zqlivetime", {"infile=events.fits", "hkfile=hk.fits"}) {
        writeEvents(
            FitsTable("STDGTI", {{"START", "1D"}, {"STOP", "1D"}}).row({10, 20}).row({25, 35}));
        writeHousekeeping({0, 15, 30});
    }
    void writeEvents(const FitsTable& last) const {
        writeFits(folder / "events.fits",
                  {FitsTable(), FitsTable("EVENTS", {{"TIME", "1D"}}).row({12}), last});
    }
    void writeHousekeeping(const std::vector<double>& times) const {
        FitsTable table("HK1FPM", {{"TIME", "1D"}, {"LIVETIME", "1E"}});
        for (std::size_t i = 0; i < times.size(); ++i) table.row({times[i], i == 1 ? 0.5 : 1});
        writeFits(folder / "hk.fits", {FitsTable(), table});
    }
};

}  // namespace

TEST(LiveTime, WeighsGoodTimesWithTheirShares) {
    const struct {
        std::vector<intervals::Interval> good;
        double liveTime;
    } cases[] = {
        {{{10, 20}}, 5 + 2.5},
        {{{-10, 5}}, 5},
        {{{12, 13}, {14, 16}, {40, 50}}, 1 + 1 + 0.5 + 10},
        {{}, 0},
    };
    for (const auto& [good, expected] : cases)
        EXPECT_DOUBLE_EQ(zqlivetime::liveTime(good, {0, 15, 30}, {1, 0.5, 1}), expected);
    EXPECT_EQ(zqlivetime::liveTime({{0, 10}}, {0, 5}, {NAN, 1}), 5);
    EXPECT_EQ(zqlivetime::liveTime({{0, 10}}, {0, NAN, 8}, {1, 0, 0.5}), 9);
    EXPECT_EQ(zqlivetime::liveTime({{0, 10}}, {}, {}), 0);
}

TEST_F(Zqlivetime, UpdatesTheEventFile) {
    ASSERT_EQ(run({"clobber=no", "outfile=NONE", "chatter=3", "history=yes"}).status, 0);
    const std::string events = folder / "events.fits";
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "ONTIME")), 20);
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "LIVETIME")), 5 + 2.5 + 2.5 + 5);
    EXPECT_EQ(std::stod(*readKey(events, "", "EXPOSURE")), 15);
    EXPECT_THAT(readColumn(events, "EVENTS", "TIME"), testing::ElementsAre(12));
}

TEST_F(Zqlivetime, LeavesTheEventFileAloneAfterAnError) {
    const std::string before = readText(folder / "events.fits");
    expectError({"hkfile=none.fits"}, "none.fits");
    writeHousekeeping({0, 30, 15});
    expectError({}, "hk.fits don't rise");
    EXPECT_EQ(readText(folder / "events.fits"), before);
    writeEvents(FitsTable("OTHER", {{"A", "1J"}}));
    expectError({}, "has no good-time intervals");
}
