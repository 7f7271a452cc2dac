/*
 * Runs velkramb on small FITS files made for each test and checks the light curve or the messages
 * that come out. A test builds tables of events, good times or rates, writes them to the fixture's
 * folder and runs the program with some parameters changed. expectBins does the run itself and has
 * bins turn the output's centres, half widths, rates and exposure shares back into start, stop,
 * counts and exposure. Its expected times are seconds from MJD 50000, the zero of the input tables
 * used with it.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <numeric>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::Pointwise;

namespace {

/// Seconds from MJD 50000, which is the truncated Julian day 10000.
FitsTable eventTable(const std::vector<double>& times) {
    FitsTable table("EVENTS", {{"TIME", "1D", "s"}});
    // The whole and fractional keys must win over MJDREF: taking 50000.1 would move every bin by a
    // tenth of a day, 8640 s.
    table.key("MJDREF", 50000.1).key("MJDREFI", 50000).key("MJDREFF", 0.0);  // the first is rounded
    for (const double time : times) table.row({time});
    return table;
}

// Overlapping, empty or reversed intervals are written as they are given, since some tests need
// them.
FitsTable goodTimes(const std::vector<std::pair<double, double>>& intervals) {
    FitsTable table("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}});
    for (const auto& [start, stop] : intervals) table.row({start, stop});
    return table;
}

// The parameters given here hold for each run unless its changes name them; a change lasts for
// that one run.
struct Velkramb : ToolTest {
    Velkramb() : ToolTest("velkramb", {"cfile1=in.fits", "outfile=out.fits", "clobber=yes"}) {}

    struct Bin {
        double start, stop, counts, exposure;
        bool operator==(const Bin&) const = default;
    };

    /// The output's bins, to a microsecond and a thousandth of a count.
    std::vector<Bin> bins() const {
        const std::string out = folder / "out.fits";
        // TIMEZERO is a truncated Julian day, so taking off 10000 gives seconds from the inputs'
        // own zero: 10000.5 would become 43200.
        const double zero = (std::stod(readKey(out, "RATE", "TIMEZERO").value()) - 10000) * 86400;
        const auto column = [&](const char* name) { return readColumn(out, "RATE", name); };
        const auto times = column("TIME"), halves = column("XAX_E"), rates = column("RATE1"),
                   shares = column("FRACEXP");
        // Adding 0.0 turns a negative zero, which round returns for a value like -0.0004, into a
        // plain one.
        const auto rounded = [](double value, double unit) {
            return std::round(value / unit) * unit + 0.0;
        };
        std::vector<Bin> result;
        for (std::size_t i = 0; i < times.size(); ++i) {
            // XAX_E is half the width and FRACEXP the share of the width that was exposed: a half
            // width of 5 and a share of 0.5 make 5 s, and a rate of 0.2 then makes 1 count. A bin
            // without a rate gets NaN counts, which EXPECT_NEAR can't match, so tests with such
            // bins read RATE1 themselves.
            const double exposure = shares[i] * 2 * halves[i];
            result.push_back({rounded(zero + times[i] - halves[i], 1e-3),
                              rounded(zero + times[i] + halves[i], 1e-3),
                              rounded(rates[i] * exposure, 1e-3), rounded(exposure, 1e-3)});
        }
        return result;
    }

    // The first change labels each failure, so the list must not be empty. A failed ASSERT leaves
    // this function only; the test that called it goes on.
    void expectBins(const std::vector<std::string>& changes, const std::vector<Bin>& expected) {
        const ProgramResult result = run(changes);
        ASSERT_EQ(result.status, 0) << result.err;
        const std::vector<Bin> found = bins();
        // The sizes must agree before the loop, which indexes both lists by the bins found.
        ASSERT_EQ(found.size(), expected.size()) << changes[0];
        for (std::size_t i = 0; i < found.size(); ++i) {
            EXPECT_NEAR(found[i].start, expected[i].start, 1e-2) << changes[0] << ", bin " << i;
            EXPECT_NEAR(found[i].stop, expected[i].stop, 1e-2) << changes[0] << ", bin " << i;
            EXPECT_NEAR(found[i].counts, expected[i].counts, 1e-2) << changes[0] << ", bin " << i;
            EXPECT_NEAR(found[i].exposure, expected[i].exposure, 1e-2)
                << changes[0] << ", bin " << i;
        }
    }
};

}  // namespace

TEST_F(Velkramb, CountsEachEventInGoodTimeOnce) {
    writeFits(folder / "in.fits", {eventTable({0, 5, 10, 29.9, 30, 40, 50, 74, 76, 95, 1e15}),
                                   goodTimes({{0, 20}, {15, 30}, {50, 75}, {80, 90}, {95, 100}})});
    // The first two good times overlap and count as one from 0 to 30, so the third bin has 10 s of
    // exposure, not more. The event at 30, on the end of good time, still counts there; those at
    // 40 and 76 are in no good time. A bin starts where the last one ended or, if that is in a
    // gap, at the next good time: hence 50 after 30 and 95 after 90.
    expectBins({"dtnb=10"}, {{0, 10, 2, 10},
                             {10, 20, 1, 10},
                             {20, 30, 2, 10},
                             {50, 60, 1, 10},
                             {60, 70, 0, 10},
                             {70, 80, 1, 5},
                             {80, 90, 0, 10},
                             {95, 105, 1, 5}});
    // Each bin is twice as long as the one before: 10, 20, 40 and 80 s. The one from 50 to 90
    // holds 25 s of good time up to 75 and 10 s from 80, so 35 s.
    expectBins({"binmode=LOG", "dtnb=10"},
               {{0, 10, 2, 10}, {10, 30, 3, 20}, {50, 90, 2, 35}, {95, 175, 1, 5}});
    // A bin ends halfway between its last event and the next good one: (10 + 29.9) / 2 is 19.95
    // and (50 + 74) / 2 is 62. The second has 10.05 s up to 30 and 12 s from 50. The last takes
    // the two events that are left.
    expectBins({"binmode=COUNTS", "cntbin=3"},
               {{0, 19.95, 3, 19.95}, {19.95, 62, 3, 22.05}, {62, 100, 2, 28}});
}

TEST_F(Velkramb, KnowsGoodTimesByTheirName) {
    const FitsTable chosen = FitsTable("NIGHT", {{"START", "1D", "s"}, {"STOP", "1D", "s"}})
                                 .key("HDUCLAS1", "GTI")
                                 .row({0, 20});
    // The table NIGHT comes first and has the class GTI, yet the one named GTI is used: the bins
    // go on to 30 and the event at 25 counts.
    writeFits(folder / "in.fits", {chosen, eventTable({5, 25}), goodTimes({{0, 30}})});
    expectBins({"dtnb=10"}, {{0, 10, 1, 10}, {10, 20, 0, 10}, {20, 30, 1, 10}});
    // With no table of that name, the class is enough to find NIGHT, whose good time ends at 20.
    writeFits(folder / "in.fits", {chosen, eventTable({5, 25})});
    expectBins({"dtnb=10"}, {{0, 10, 1, 10}, {10, 20, 0, 10}});
}

TEST_F(Velkramb, TellsOfGoodTimesThatAreNone) {
    writeFits(folder / "in.fits", {eventTable({5, 25}), goodTimes({{0, 20}, {40, 30}})});
    // The reversed row is left out and the run still succeeds, with bins from the first row alone.
    expectBins({"dtnb=10"}, {{0, 10, 1, 10}, {10, 20, 0, 10}});
    // expectBins keeps its result to itself, so the program runs again for its message.
    EXPECT_THAT(run({"dtnb=10"}).err,
                HasSubstr("in.fits: row 2 is no good time, with START 40 and STOP 30"));
}

// Years after the epoch, times in days are rounded by a tenth of a microsecond.
TEST_F(Velkramb, CountsEventsOnBoundariesInTheLaterBin) {
    constexpr double start = 312345678.9;
    constexpr int count = 5000;  // more rows than are written at once
    std::vector<double> times;
    std::vector<Bin> expected;
    for (int i = 0; i <= count; ++i) times.push_back(start + 10 * i);
    // Each event lies on the start of a bin. The last bin has two, since the event at the very end
    // of the good time has no later bin to go to.
    for (int i = 0; i < count; ++i)
        expected.push_back({start + 10 * i, start + 10 * i + 10, i < count - 1 ? 1. : 2., 10});
    writeFits(folder / "in.fits", {eventTable(times), goodTimes({{times.front(), times.back()}})});
    expectBins({"dtnb=10"}, expected);
}

// Near day 2450000 neighbouring doubles are about 40 microseconds apart, much coarser than in the
// test before, and events on boundaries must still fall in the later bin.
TEST_F(Velkramb, JulianDaysAreRoundedMore) {
    FitsTable events("EVENTS", {{"TIME", "1D", "d"}}),
        good("GTI", {{"START", "1D"}, {"STOP", "1D"}});
    // Julian day 2450000.5 is MJD 50000, so 2450000.6 is a tenth of a day later: the 8640 s at
    // which the expected bins begin.
    const auto day = [](int i) { return 2450000.6 + i * 10. / 86400; };
    for (int i = 0; i <= 100; ++i) events.row({day(i)});
    // Only the events name the time system, and the good times have no unit either; the expected
    // bins need them read as the same kind of days.
    writeFits(folder / "in.fits", {events.key("TIMESYS", "JD"), good.row({day(0), day(100)})});
    std::vector<Bin> expected;
    for (int i = 0; i < 100; ++i)
        expected.push_back({8640. + 10 * i, 8650. + 10 * i, i < 99 ? 1. : 2., 10});
    expectBins({"dtnb=10"}, expected);
    // A rounding error at the end of the good time must not add a bin 101.
    EXPECT_THAT(run({"dtnb=10"}).out, HasSubstr(" Maximum Newbin No. 100\n"));
}

TEST_F(Velkramb, ExposuresEndWithTheChosenRows) {
    writeFits(folder / "in.fits",
              {eventTable({0, 10, 20, 30, 40, 50, 60}), goodTimes({{0, 25}, {28, 70}})});
    // Rows 2 to 6 are the events from 10 to 50, and the exposure is cut to that span although good
    // time goes on to 70. The gap from 25 to 28 leaves 7 s in the second bin, and the last bin
    // takes the events at both 40 and 50.
    expectBins({"cfile1=in.fits FR2 LR6", "dtnb=10"},
               {{10, 20, 1, 10}, {20, 30, 1, 7}, {30, 40, 1, 10}, {40, 50, 2, 10}});
}

TEST_F(Velkramb, ChangesItsBinsAtTimeBreaks) {
    std::vector<double> times(100);
    std::iota(times.begin(), times.end(), 0.5);
    writeFits(folder / "in.fits", {eventTable(times), goodTimes({{0, 100}})});
    char text[160];
    // The later break is given first, yet the bins must change at 25 s and then at 60 s. Twelve
    // decimals of a day place a break to better than a microsecond.
    std::snprintf(text, sizeof text, "timebreak=%.12f DTNB=50,%.12f DTNB=5 BINMODE=LOG LOGBASE=2",
                  10000 + 60. / 86400, 10000 + 25. / 86400);
    // The break at 25 cuts the third bin to 20 to 25. Its row is centred on 22.5 but keeps the
    // width of 10 s, so it reads as 17.5 to 27.5 with 5 s of exposure. From 25 the widths double,
    // 5, 10 and 20 s, which ends just at the break at 60. The last bin is 50 s wide, but the good
    // time stops at 100.
    expectBins({text, "dtnb=10"}, {{0, 10, 10, 10},
                                   {10, 20, 10, 10},
                                   {17.5, 27.5, 5, 5},
                                   {25, 30, 5, 5},
                                   {30, 40, 10, 10},
                                   {40, 60, 20, 20},
                                   {60, 110, 40, 40}});
}

TEST_F(Velkramb, CutsBinnedDataWithoutLoss) {
    FitsTable rates("RATE", {{"TIME", "1D", "s"}, {"COUNTS", "1D", "count"}, {"ERROR", "1D"}});
    rates.key("MJDREF", 50000.0).key("TIMEDEL", 16.0);
    // TIME is the centre of a row: with a TIMEDEL of 16, the rows at 8 and 24 cover 0 to 16 and 16
    // to 32.
    writeFits(folder / "in.fits", {rates.row({8, 32, 4}).row({24, 64, 8})});
    std::vector<Bin> expected;
    for (int i = 0; i < 8; ++i) expected.push_back({4. * i, 4. * i + 4, i < 4 ? 8. : 16., 4});
    // A dtnb of -1 gives bins of the input's own 16 s here.
    expectBins({"dtnb=-1", "rescale=1"}, {{0, 16, 32, 16}, {16, 32, 64, 16}});
    // Errors are divided by the width as the counts are: 4 / 16 and 8 / 16.
    EXPECT_THAT(readColumn(folder / "out.fits", "RATE", "ERROR1"), ElementsAre(0.25, 0.5));
    // Bins shorter than the input's are refused; a time break may ask for them.
    char text[80];
    std::snprintf(text, sizeof text, "timebreak=%.12f DTNB=4", 10000.);
    // Each row is spread evenly over four bins, 32 / 4 and 64 / 4 counts, so the totals stay the
    // same.
    expectBins({text, "dtnb=-1"}, expected);
}

TEST_F(Velkramb, BinsInGapsHaveNoRate) {
    FitsTable rates("RATE", {{"TIME", "1D", "s"}, {"RATE", "1D", "count/s"}});
    rates.key("MJDREFI", 56658).key("MJDREFF", 7.775925925925930e-4).key("TIMEDEL", 16.0);
    // Rows 4 to 6, 10 to 12 and 15 to 17 are left out: 11 of 20 are there, and the other 9 bins
    // must be written with NaN, not with a rate of zero.
    for (const int row : {0, 1, 2, 3, 7, 8, 9, 13, 14, 18, 19}) rates.row({1.2e8 + 16 * row, 1});
    writeFits(folder / "in.fits", {rates});
    ASSERT_EQ(run({"dtnb=16"}).status, 0);
    const std::vector<double> found = readColumn(folder / "out.fits", "RATE", "RATE1");
    EXPECT_EQ(found.size(), 20);
    EXPECT_EQ(std::ranges::count_if(found, [](double rate) { return std::isnan(rate); }), 9);
}

TEST_F(Velkramb, ReadsItsOwnLightCurves) {
    std::vector<double> times(70);
    std::iota(times.begin(), times.end(), 0.5);
    std::filesystem::create_directory(folder / "copy (1)");
    writeFits(folder / "copy (1)/in.fits", {eventTable(times), goodTimes({{0, 70}})});
    // Points to a file that doesn't exist: writing through the link would create another.flc, so
    // the link itself must give way to the output.
    std::filesystem::create_symlink("another.flc", folder / "own.flc");
    // LOG gives bins of unequal width, 0 to 10, 10 to 30 and 30 to 70, so the width must be read
    // for each row.
    for (const char* mode : {"binmode=LINEAR", "binmode=LOG"}) {
        ASSERT_EQ(
            run({"cfile1=copy (1)/in.fits[EVENTS] VX1", "outfile=own", mode, "dtnb=10"}).status, 0);
        // A boundary at 35 cuts a bin in both curves. In the LOG one, 5 s of the last bin go to
        // the first half: 10 + 20 + 5 is 35 counts.
        expectBins({"cfile1=own.flc", "dtnb=35"}, {{0, 35, 35, 35}, {35, 70, 35, 35}});
    }
    EXPECT_FALSE(std::filesystem::exists(folder / "another.flc")) << "the user named no link";
}

TEST_F(Velkramb, TellsRatesFromCountsByTheirUnit) {
    // The column is called COUNTS each time, so the unit alone decides: 32 counts stay 32, while a
    // rate of 32 over 16 s makes 512.
    const std::pair<const char*, double> cases[] = {
        {"count", 32}, {"count/s", 512}, {"ct s-1", 512}, {"count s**(-1)", 512}, {"cps", 512}};
    for (const auto& [unit, counts] : cases) {
        FitsTable rates("RATE", {{"TIME", "1D", "s"}, {"COUNTS", "1D", unit}});
        rates.key("MJDREF", 50000.0).key("TIMEDEL", 16.0);
        writeFits(folder / "in.fits", {rates.row({8, 32}).row({24, 32})});
        expectBins({"dtnb=16"}, {{0, 16, counts, 16}, {16, 32, counts, 16}});
    }
}

TEST_F(Velkramb, FindsWhereTheRateChanges) {
    std::vector<double> times;
    // One event a second up to 100 s, then five a second up to 200 s: a single change to be found.
    for (int i = 0; i < 100; ++i) times.push_back(i + 0.5);
    for (int i = 0; i < 500; ++i) times.push_back(100 + 0.2 * i + 0.1);
    writeFits(folder / "in.fits", {eventTable(times), goodTimes({{0, 200}})});
    const ProgramResult result = run({"binmode=BAYES"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::vector<Bin> blocks = bins();
    ASSERT_EQ(blocks.size(), 2);
    // The change can only be placed to within the spacing of the events around it, so the boundary
    // has some room.
    EXPECT_NEAR(blocks[1].start, 100, 2);
    EXPECT_NEAR(blocks[1].counts / blocks[1].exposure, 5, 0.1);
}

TEST_F(Velkramb, RatesAreOfGoodTimesOnly) {
    writeFits(folder / "in.fits", {eventTable({1, 2, 3, 4, 5}), goodTimes({{0, 5}})});
    writeFits(folder / "more.fits", {eventTable({6, 7, 8, 9, 10, 14})});
    // The second file has no good times, which is accepted next to one that has them, but its
    // events must not count.
    ASSERT_EQ(run({"cfile1=in.fits,more.fits", "dtnb=10"}).status, 0);
    const auto rates = readColumn(folder / "out.fits", "RATE", "RATE1");
    ASSERT_EQ(rates.size(), 2);
    // Five events in 5 s of good time; with those from 6 to 9 it would be 9 / 5. The second bin
    // has no good time at all and so no rate, despite the event at 14.
    EXPECT_NEAR(rates[0], 1, 1e-6);
    EXPECT_TRUE(std::isnan(rates[1]));
}

TEST_F(Velkramb, ReadsTheTableThatIsNamed) {
    const auto table = [](const char* name, std::vector<double> rates) {
        FitsTable result(name, {{"TIME", "1D", "s"}, {"RATE", "1D", "count/s"}});
        result.key("MJDREF", 50000.0).key("TIMEDEL", 10.0);
        for (int i = 0; i < 4; ++i) result.row({5 + 10. * i, rates[i]});
        return result;
    };
    writeFits(folder / "in.fits", {table("RATE", {9, 9, 9, 9}), table("BAND2", {1, 2, 3, 4})});
    // Rates of 1, 2, 3 and 4 over 10 s each make 10 + 20 and 30 + 40 counts. The first table would
    // give 180 in each bin.
    const std::vector<Bin> all = {{0, 20, 30, 20}, {20, 40, 70, 20}};
    expectBins({"cfile1=in.fits[2]", "dtnb=20"}, all);
    expectBins({"cfile1=in.fits[BAND2]", "dtnb=20"}, all);
    // The option RT2 wins over the extension in brackets.
    expectBins({"cfile1=in.fits[1] RT2", "dtnb=20"}, all);
    // The filter drops the row with a rate of 4, and its 10 s of exposure go with it.
    expectBins({"cfile1=in.fits[2][RATE < 3.5]", "dtnb=20"}, {{0, 20, 30, 20}, {20, 40, 30, 10}});
}

TEST_F(Velkramb, TakesColumnsForWhatTheyAre) {
    FitsTable rates("RATE", {{"TIME", "1D", "d"},
                             {"RATE_ERR", "1D", "count/s"},
                             {"RATE", "1D", "count/s"},
                             {"TIMEDEL", "1D", "s"}});
    // RATE_ERR comes before RATE and must not be taken for it: it would give 16 counts in each
    // bin. TIMEDEL is in seconds although TIME is in days, so each column's own unit counts.
    rates.key("MJDREF", 50000.0).row({8. / 86400, 1, 2, 16}).row({24. / 86400, 1, 4, 16});
    writeFits(folder / "in.fits", {rates});
    expectBins({"dtnb=16"}, {{0, 16, 32, 16}, {16, 32, 64, 16}});

    // Here TIMEDEL counts frames, which is no time, so the table must still be read as single
    // events.
    FitsTable events("EVENTS", {{"TIME", "1D", "s"}, {"TIMEDEL", "1J", "frames"}});
    events.key("MJDREF", 50000.0).row({1, 1}).row({5, 1}).row({12, 1});
    writeFits(folder / "in.fits", {events, goodTimes({{0, 20}})});
    expectBins({"dtnb=10"}, {{0, 10, 2, 10}, {10, 20, 1, 10}});
}

TEST_F(Velkramb, BinsOfCountsAllowForRounding) {
    FitsTable rates("RATE", {{"TIME", "1D", "s"}, {"RATE", "1E", "count/s"}});
    rates.key("MJDREF", 50000.0).key("TIMEDEL", 0.7);
    std::vector<Bin> expected;
    for (const double start : {312345678.9, 312345778.9}) {
        // Each row holds 10 counts, but the rate is stored in single precision, so ten rows may
        // add up to a hair less than 100. A bin must close there, after 7 s, and not take an
        // eleventh row.
        for (int i = 0; i < 50; ++i) rates.row({start + 0.7 * (i + 0.5), 10 / 0.7});
        for (int i = 0; i < 5; ++i) expected.push_back({start + 7 * i, start + 7 * i + 7, 100, 7});
    }
    writeFits(folder / "in.fits", {rates});
    expectBins({"binmode=COUNTS", "cntbin=100"}, expected);
    // The 65 seconds between the two runs of rows end no bin.
    expectBins({"binmode=COUNTS", "cntbin=5000", "gapintv=65"},
               {{312345678.9, 312345813.9, 1000, 70}});

    FitsTable bright("RATE", {{"TIME", "1D", "s"}, {"RATE", "1D", "count/s"}});
    bright.key("MJDREF", 50000.0).key("TIMEDEL", 1.0);
    // Two rows make 1999998, only 2 short of 2000000. That is a real shortfall, which the
    // allowance for rounding must not hide, so a third row is needed.
    for (int i = 0; i < 6; ++i) bright.row({i + 0.5, 999999});
    writeFits(folder / "in.fits", {bright});
    EXPECT_EQ(run({"binmode=COUNTS", "cntbin=2000000"}).status, 0);
    EXPECT_EQ(countRows(folder / "out.fits", "RATE"), 2) << "each takes three of the rows";
}

// Parts of a file keep the TSTART and TSTOP of the whole.
TEST_F(Velkramb, JoinsEventFilesThatFollowEachOther) {
    const auto write = [&](const char* name, const std::vector<double>& times,
                           const std::vector<std::pair<double, double>>& good) {
        writeFits(folder / name, {eventTable(times).key("TSTART", 0.0).key("TSTOP", 100.0),
                                  goodTimes(good).key("TSTART", 0.0).key("TSTOP", 100.0)});
    };
    // An empty table of good times differs from a missing one: none of these events count, and the
    // file may stand anywhere in the list.
    write("bad.fits", {3, 99}, {});
    write("early.fits", {1, 12, 49, 1e6}, {{0, 50}});
    // The good time of no length at 0 must not make this file seem to begin before early.fits.
    write("late.fits", {51, 62, 63}, {{0, 0}, {50, 70}});
    write("other.fits", {2, 13, 45, 65}, {{0, 70}});
    expectBins({"cfile1=bad.fits,early.fits,bad.fits,late.fits", "dtnb=10"}, {{0, 10, 1, 10},
                                                                              {10, 20, 1, 10},
                                                                              {20, 30, 0, 10},
                                                                              {30, 40, 0, 10},
                                                                              {40, 50, 1, 10},
                                                                              {50, 60, 1, 10},
                                                                              {60, 70, 2, 10}});
    // Where only the events were cut, each part has the good times of the whole.
    const std::string whole = "other.fits[EVENTS][TIME";
    // The same file is given twice, with two events each time. Its good time must count once, or
    // the bins would have 70 s of exposure in 35.
    expectBins({"cfile1=" + whole + "<20]," + whole + ">20]", "dtnb=35"},
               {{0, 35, 2, 35}, {35, 70, 2, 35}});
    const struct {
        const char *files, *message;
    } refused[] = {
        {"cfile1=late.fits,early.fits", "infiles are not time-ordered"},
        {"cfile1=early.fits,other.fits",
         "The events of other.fits begin before those of early.fits end"},
    };
    // late.fits begins after early.fits ends, so the first list is in the wrong order; in the
    // second, other.fits has an event at 2, long before the one at 49.
    for (const auto& [files, message] : refused) {
        const ProgramResult result = run({files, "dtnb=10"});
        EXPECT_NE(result.status, 0) << files;
        EXPECT_THAT(result.err, HasSubstr(message));
    }
}

TEST_F(Velkramb, SaysWhatIsWrong) {
    const auto good = goodTimes({{0, 100}});
    writeFits(folder / "in.fits", {eventTable({1, 2, 3, 90}), good});
    writeFits(folder / "unsorted.fits", {eventTable({1, 50, 3, 90}), good});
    writeFits(folder / "empty.fits", {eventTable({}), good});
    FitsTable minutes("EVENTS", {{"TIME", "1D", "min"}});
    writeFits(folder / "nogti.fits", {eventTable({101, 102, 103, 1e12})});
    // Good time of 1e10 s in bins of 10 s asks for 1e9 bins, which must be refused, not tried.
    writeFits(folder / "long.fits", {eventTable({1, 2, 3, 90}), goodTimes({{0, 1e10}})});
    writeFits(folder / "short.fits", {goodTimes({{0, 100}}), eventTable({1, 2, 3, 90})});
    // The file's last table is the one that is cut short, so the order of the tables decides which
    // message is due: here the events, in shortgti.fits the good times.
    promiseRows(folder / "short.fits");
    writeFits(folder / "shortgti.fits", {eventTable({1, 2, 3, 90}), good});
    promiseRows(folder / "shortgti.fits");
    writeFits(folder / "minutes.fits", {minutes.key("MJDREF", 50000.0).row({1})});
    FitsTable nothing("RATE", {{"TIME", "1D", "s"}});
    writeFits(folder / "norate.fits",
              {nothing.key("MJDREF", 50000.0).key("TIMEDEL", 1.0).row({1})});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"cfile1=none.fits"}, "Couldn't open file: none.fits"},
        {{"cfile1=empty.fits"}, "No data in extension 1 of empty.fits"},
        {{"cfile1=unsorted.fits", "dtnb=10"},
         "unsorted.fits is not in the order of its times: row 3"},
        {{"cfile1=short.fits"}, "The data in extension 2 of short.fits are cut short"},
        {{"cfile1=shortgti.fits"}, "The good times in shortgti.fits are cut short"},
        {{"cfile1=nogti.fits"},
         "The events of nogti.fits have no good times: a table GTI is missing"},
        {{"cfile1=in.fits,nogti.fits", "dtnb=10"}, "bins are asked for"},
        {{"cfile1=long.fits", "dtnb=10"}, "1000000000 bins are asked for"},
        {{"cfile1=long.fits", "dtnb=10", "nbint=10"}, "nbint=10 asks for 100000000 intervals"},
        {{"binmode=BAYES", "binblock=2147483647"}, "2147483647 bins are asked for"},
        {{"cfile1=minutes.fits"}, "The time unit min of TUNIT1 in minutes.fits is unknown"},
        {{"cfile1=norate.fits"}, "No rate or count column in extension 1 of norate.fits"},
        {{"cfile1=in.fits XX3"}, "Unknown file option: XX3"},
        {{"cfile1=/// in.fits"}, "Invalid bounds in filename list"},
        {{"dtnb=0"}, "Invalid Newbin Time"},
        {{"dtnb=100"}, "Newbin duration is longer than total duration."},
        {{"dtnb=10", "nbint=-31"}, "Invalid Newbins/Interval: -31"},
        {{"dtnb=10", "timebreak=10000 BINMODE"}, "Incorrect timebreak format"},
        {{"dtnb=10", "timebreak=abc DTNB=10"}, "Invalid time of a timebreak: abc"},
        {{"dtnb=10", "timebreak=10000 DTNB=5x"}, "Invalid timebreak property: DTNB=5x"},
        {{"dtnb=10", "timebreak=10000 DTNB=0"}, "the newbin time is too short for times in days"},
        {{"binmode=SQUARE"}, "Invalid bin mode: SQUARE"},
        {{"outfile=in.fits", "dtnb=10"}, "in.fits"},
        {{"outfile=nodir/x.fits", "dtnb=10"}, "can't write nodir/x.fits: couldn't create"},
    };
    // All cases share one folder, so an out.fits left by one would also fail those after it.
    for (const auto& [changes, message] : cases) {
        const ProgramResult result = run(changes);
        EXPECT_NE(result.status, 0) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
        EXPECT_THAT(result.err, Not(HasSubstr("\nERROR: "))) << "the system's error of that number";
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
    }
    // One case names in.fits as the output too, with clobber=yes: the input must keep its four
    // rows.
    EXPECT_EQ(countRows(folder / "in.fits", "EVENTS"), 4);
}
