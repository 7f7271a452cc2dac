/*
 * Tests the live-time functions with plain numbers, then the whole tool on small FITS files. The
 * fixture writes an event file with good times 10 to 20 and 25 to 35 and a housekeeping file with
 * rows at 0, 15 and 30; a test may replace either, runs the tool and reads back keywords or an
 * error. The tool changes the event file in place, so a later run in one test starts from the
 * results of the run before.
 */
#include <cmath>

#include "testing/fitstable.h"
#include "testing/tooltest.h"
#include "zqlivetime/livetime.h"

using intervals::Interval;
using testing::ElementsAre;

namespace {

struct Zqlivetime : ToolTest {
    Zqlivetime() : ToolTest("zqlivetime", {"infile=events.fits", "hkfile=hk.fits"}) {
        // ONTIME and TELAPSE disagree with the rows, which give 20 and 25, so reading those
        // numbers back proves that the tool wrote them.
        writeEvents(FitsTable("STDGTI", {{"START", "1D"}, {"STOP", "1D"}})
                        .key("ONTIME", 25.0)
                        .key("TELAPSE", 30.0)
                        .key("TSTART", "unknown")
                        .key("TSTOP", 35.0)
                        .row({10, 20})
                        .row({25, 35}));
        writeHousekeeping({0, 15, 30});
    }
    void writeEvents(const FitsTable& last) const {
        writeFits(folder / "events.fits", {FitsTable(),
                                           FitsTable("EVENTS", {{"TIME", "1D"}})
                                               .key("MJDREFI", 55197)
                                               .key("DEADC", 0.95)
                                               .key("TELAPSE", 30.0)
                                               .key("TSTART", 10.0)
                                               .key("TSTOP", 35.0)
                                               .row({12}),
                                           last});
    }
    // Takes seconds but stores ms, so results come out right if the tool heeds the column's unit.
    // The second row gets secondShare, the others 1.
    void writeHousekeeping(const std::vector<double>& times, double secondShare = 0.5,
                           int day = 55197) const {
        FitsTable table("HK1FPM", {{"TIME", "1D", "ms"}, {"LIVETIME", "1E"}});
        table.key("MJDREFI", day);
        for (std::size_t i = 0; i < times.size(); ++i)
            table.row({1000 * times[i], i == 1 ? secondShare : 1});
        writeFits(folder / "hk.fits", {FitsTable(), table});
    }
};

}  // namespace

TEST(LiveTime, GivesEachRowTheGoodTimeUpToTheNext) {
    // Time before the first row counts for that row, so -10 to 5 gives it 15 seconds; the last row
    // takes what follows it, so 40 to 50 gives 10.
    const struct {
        std::vector<Interval> good;
        std::vector<double> seconds;
    } cases[] = {
        {{{10, 20}}, {5, 5, 0}},
        {{{-10, 5}}, {15, 0, 0}},
        {{{12, 13}, {14, 16}, {40, 50}}, {2, 1, 10}},
        {{}, {0, 0, 0}},
    };
    for (const auto& [good, expected] : cases)
        EXPECT_EQ(zqlivetime::goodSeconds(good, {0, 15, 30}), expected);
}

TEST(LiveTime, NeedsRowsForAllGoodTimes) {
    // Rows come each second but for two gaps: 99 to 150 is passed over, 299 to 400 is not. The
    // reported hole stays two steps away from the rows: 299 + 2 = 301 and 400 - 2 = 398.
    std::vector<double> times;
    for (int second = 0; second < 1000; ++second)
        if (second < 100 || (second >= 150 && second < 300) || second >= 400)
            times.push_back(second);
    const struct {
        const char* what;
        Interval good;
        std::optional<Interval> missing;
    } cases[] = {
        {"a part of a step before the first row", {-0.7, 20}, {}},
        {"a step behind the last row", {900, 1000}, {}},
        {"a short loss of telemetry", {0, 290}, {}},
        {"a long one", {200, 500}, Interval{301, 398}},
        {"before the rows", {-50, 20}, Interval{-50, -2}},
        {"behind the rows", {2000, 3000}, Interval{2000, 3000}},
    };
    for (const auto& [what, good, missing] : cases)
        EXPECT_EQ(zqlivetime::withoutRows({good}, times), missing) << what;
    EXPECT_EQ(zqlivetime::withoutRows({{0, 1}}, {0}), (Interval{0, 1})) << "no step is known";
    EXPECT_EQ(zqlivetime::withoutRows({{0, 1}}, {}), (Interval{0, 1}));
}

TEST_F(Zqlivetime, UpdatesTheEventFile) {
    ASSERT_EQ(run({"clobber=no", "outfile=NONE", "chatter=3", "history=yes"}).status, 0);
    const std::string events = folder / "events.fits";
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "ONTIME")), 20);
    // The first row covers 10 to 15, the second 15 to 20 and 25 to 30 at half share, the last 30
    // to 35. DEADC is then 15 / 20.
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "LIVETIME")), 5 + 2.5 + 2.5 + 5);
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "DEADC")), 0.75);
    EXPECT_EQ(std::stod(*readKey(events, "EVENTS", "TELAPSE")), 25);
    EXPECT_EQ(std::stod(*readKey(events, "STDGTI", "ONTIME")), 20);
    EXPECT_EQ(std::stod(*readKey(events, "", "EXPOSURE")), 15);
    EXPECT_FALSE(readKey(events, "", "DEADC")) << "wasn't there";
    EXPECT_THAT(readColumn(events, "EVENTS", "TIME"), ElementsAre(12));
    // A row without a share tells nothing.
    writeHousekeeping({0, 15, 30}, NAN);
    ASSERT_EQ(run().status, 0);
    EXPECT_EQ(std::stod(*readKey(events, "", "EXPOSURE")), 20);
    // In a single-precision column this becomes about 1.00000012, so a strict limit of 1 would
    // refuse it.
    writeHousekeeping({0, 15, 30}, 1 + 1e-7);
    EXPECT_EQ(run().status, 0) << "1 within rounding";
}

TEST_F(Zqlivetime, PassesOverDamage) {
    std::vector<double> times;
    for (int i = 0; i < 200; ++i) times.push_back(10 + i / 4.);
    // The swapped times, 22.5 and 22.75, lie between the good times and don't touch the sum.
    std::swap(times[50], times[51]);
    const struct {
        // Half of the second row's 0.25 seconds is lost: 20 - 0.125 = 19.875. The impossible
        // shares cost nothing among 200 rows, while 1e30 among three is an error in the next test.
        double secondShare, live;
    } cases[] = {{0.5, 19.875}, {-0.5, 20}, {1e30, 20}};
    for (const auto& [secondShare, live] : cases) {
        writeHousekeeping(times, secondShare);
        ASSERT_EQ(run().status, 0) << secondShare;
        EXPECT_EQ(std::stod(*readKey(folder / "events.fits", "EVENTS", "LIVETIME")), live);
    }
}

TEST_F(Zqlivetime, LeavesTheEventFileAloneAfterAnError) {
    const std::string before = readText(folder / "events.fits");
    expectError({"hkfile=none.fits"}, "none.fits");
    writeHousekeeping({0, 30, 15});
    expectError({}, "hk.fits: the rows aren't in the order of TIME");
    writeHousekeeping({100, 115, 130});
    expectError({}, "hk.fits has no LIVETIME for the good time from 10 to 20");
    writeHousekeeping({0, 15, 30}, 1e30);
    expectError({}, "hk.fits has a LIVETIME of 1e+30 at TIME 15");
    writeHousekeeping({0, 15, 30}, 1, 55196);
    expectError({}, "count from different dates");
    // Has to come before writeEvents replaces the file.
    EXPECT_EQ(readText(folder / "events.fits"), before);
    writeEvents(FitsTable("OTHER", {{"A", "1J"}}));
    expectError({}, "has no table of good times");
}
