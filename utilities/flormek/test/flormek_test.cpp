/*
 * Checks the inversion of good times at two levels: the function inverted on plain lists, and the
 * whole program on small FITS files. The fixture writes a default in.fits and gives the usual
 * parameters; a test may replace the file or override parameters for a run. What the program did
 * is then read back from its exit status, its messages and the files in the folder.
 */
#include <filesystem>

#include "inversion.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(Inversion, LeavesWhatTheGivenOnesDoNotCover) {
    using intervals::Interval;
    // Ends 0 and 500 leave 0-100, 200-300 and 400-500. A margin of 60 widens the given ones to
    // 40-260 and 240-460; these overlap, so the middle gap is gone and 0-40 and 460-500 remain.
    const std::vector<Interval> two{{100, 200}, {300, 400}};
    const struct {
        const char* what;
        // Order and overlap must not matter: 100-300 swallows 200-250, and the only gap left
        // before 400-500 is 300-400.
        std::vector<Interval> given;
        // Without an end, nothing is added outside the given intervals. A start of -1 counts as no
        // start. Ends of 250 and 270 inside a gap don't trim it: 200-300 is expected whole.
        std::optional<double> start, stop;
        double margin;
        // With nothing given, the result is the whole span from 10 to 20, but it takes both ends:
        // a stop of 20 alone gives no interval.
        std::vector<Interval> expected;
    } cases[] = {
        {"with both ends", two, 0, 500, 0, {{0, 100}, {200, 300}, {400, 500}}},
        {"without ends", two, {}, {}, 0, {{200, 300}}},
        {"a margin that fills the gap", two, 0, 500, 60, {{0, 40}, {460, 500}}},
        {"overlapping and unsorted", {{400, 500}, {100, 300}, {200, 250}}, {}, {}, 0, {{300, 400}}},
        {"a start before time 0", two, -1, {}, 0, {{200, 300}}},
        {"ends between the given ones", two, 250, 270, 0, {{200, 300}}},
        {"nothing given", {}, 10, 20, 0, {{10, 20}}},
        {"nothing at all", {}, {}, 20, 0, {}},
    };
    for (const auto& [what, given, start, stop, margin, expected] : cases)
        EXPECT_EQ(flormek::inverted(given, start, stop, margin), expected) << what;
}

namespace {

struct Flormek : ToolTest {
    Flormek() : ToolTest("flormek", {"infile=in.fits", "outfile=out.fits"}) {
        // TSTART and TSTOP lie outside the good times, so there are gaps at both ends as well.
        // ONTIME is 250, unlike the 200 s of the gaps, so a value merely copied to the output
        // would be noticed.
        writeFits(folder / "in.fits", {FitsTable("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}})
                                           .key("MJDREF", 55000.5)
                                           .key("TIMEZERI", 7.0)
                                           .key("TSTART", 50.0)
                                           .key("TSTOP", 450.0)
                                           .key("ONTIME", 250.0)
                                           .row({100, 200})
                                           .row({250, null})
                                           .row({300, 400})});
    }
};

}  // namespace

TEST_F(Flormek, WritesTheGapsWithTheirEpoch) {
    // Lower case and spaces around the word must still mean DEFAULT, which takes the start of 50
    // from TSTART.
    const ProgramResult result = run({"debug=yes", "tstart= default "});
    ASSERT_EQ(result.status, 0) << result.out;
    EXPECT_THAT(result.out, AllOf(HasSubstr("Row 2: skipping input row with NULL START or STOP"),
                                  HasSubstr("Writing 3 output GTI rows")));
    const std::string out = folder / "out.fits";
    // The rows 100-200 and 300-400 leave 50-100, 200-300 and 400-450. The skipped row with its
    // START of 250 must not split the middle gap.
    EXPECT_THAT(readColumn(out, "GTI", "START"), ElementsAre(50, 200, 400));
    EXPECT_THAT(readColumn(out, "GTI", "STOP"), ElementsAre(100, 300, 450));
    EXPECT_EQ(std::stod(readKey(out, "GTI", "MJDREF").value()), 55000.5);
    EXPECT_EQ(std::stod(readKey(out, "GTI", "TIMEZERI").value()), 7);
    // The gaps last 50 + 100 + 50 s.
    EXPECT_EQ(std::stod(readKey(out, "GTI", "ONTIME").value()), 200);
    EXPECT_THAT(readText(folder / "vis.gnu"),
                HasSubstr("set arrow from 200.000000,1 to 300.000000,1 as 1 lt rgb \"blue\"\n"));
}

TEST_F(Flormek, InvertedTwiceGoodTimesAreTheSameAgain) {
    // TSTART is often the first event's time, behind the start of the good times.
    for (const char* tstart : {"tstart=DEFAULT", "tstart=120"}) {
        // The start of 120 lies inside the good row 100-200, yet the second inversion has to give
        // back 100.
        SCOPED_TRACE(tstart);
        // In the second round out.fits is there already, hence clobber; again.fits is replaced
        // through its "!".
        ASSERT_EQ(run({tstart, "clobber=yes"}).status, 0);
        ASSERT_EQ(run({"infile=out.fits", "outfile=!again.fits"}).status, 0);
        const std::string again = folder / "again.fits";
        EXPECT_THAT(readColumn(again, "GTI", "START"), ElementsAre(100, 300));
        EXPECT_THAT(readColumn(again, "GTI", "STOP"), ElementsAre(200, 400));
        // The stop of the header survives both runs, though the last good time ends at 400.
        EXPECT_EQ(std::stod(readKey(again, "GTI", "TSTOP").value()), 450);
    }
}

TEST_F(Flormek, KnowsGoodTimesByTheirUsualNamesAndUnits) {
    // STOP has no unit of its own, so the days of TIMEUNIT have to apply to it.
    FitsTable good("STDGTI", {{"START", "1D", "d"}, {"STOP", "1D"}}), primary;
    // TELAPSE and ONTIME don't fit the rows, so the values checked below can only come from a new
    // calculation.
    good.key("TIMEUNIT", std::string("d")).key("TSTART", 0.5).key("TSTOP", 4.0).key("TELAPSE", 9.0);
    good.key("ONTIME", 9.0);
    // The primary header bears the name OTHER too, but in.fits[OTHER] must reach the table.
    primary.key("EXTNAME", std::string("OTHER"));
    writeFits(folder / "in.fits", {primary, good.row({1, 2}).row({3, 4}),
                                   FitsTable("OTHER", {{"START", "1D", "ms"}, {"STOP", "1D", "ms"}})
                                       .key("TSTOP", 5000)
                                       .row({1000, 2000})
                                       .row({3000, 4000})});
    // No extension is named here, so the good times must be found under STDGTI.
    ASSERT_EQ(run().status, 0);
    const std::string out = folder / "out.fits";
    // From 0.5 to 4 days, the rows 1-2 and 3-4 leave 0.5-1 and 2-3. The last row ends at TSTOP, so
    // no gap follows it.
    EXPECT_THAT(readColumn(out, "GTI", "START"), ElementsAre(43200, 2 * 86400));
    EXPECT_THAT(readColumn(out, "GTI", "STOP"), ElementsAre(86400, 3 * 86400));
    EXPECT_EQ(std::stod(readKey(out, "GTI", "TSTART").value()), 0.5) << "in days, by TIMEUNIT";
    EXPECT_EQ(std::stod(readKey(out, "GTI", "TELAPSE").value()), 3.5);
    EXPECT_EQ(std::stod(readKey(out, "GTI", "ONTIME").value()), 1.5 * 86400) << "always in s";

    ASSERT_EQ(run({"infile=in.fits[OTHER]", "outfile=!out.fits"}).status, 0);
    // In ms, 1000-2000 and 3000-4000 leave 2000-3000 and, up to TSTOP, 4000-5000. Without a TSTART
    // there is no gap before the first row.
    EXPECT_THAT(readColumn(out, "GTI", "START"), ElementsAre(2, 4));
}

TEST_F(Flormek, SaysWhatIsWrongAndLeavesNoOutput) {
    writeFits(folder / "bad.fits",
              {FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({300, 200})});
    writeFits(folder / "old.fits", {FitsTable("OLD", {{"A", "1J"}})});
    writeFits(folder / "short.fits", {FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}})});
    promiseRows(folder / "short.fits");
    const struct {
        std::vector<std::string> changes;
        // An exit status keeps just 8 bits, so 301 of CFITSIO arrives as 45.
        int status;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, 104, "ERROR: could not open file none.fits; fstat = 104"},
        {{"infile=old.fits"}, 301 % 256, "could not move to GTI extension"},
        {{"infile=bad.fits"}, 255, "has negative time interval at row 1."},
        {{"outfile=old.fits"}, 1, "ERROR: outfile already exists; set clobber to overwrite"},
        {{"outfile=!in.fits"}, 1, "ERROR: cannot have outfile=infile"},
        {{"outfile=nowhere/x.fits"},
         105,
         "ERROR: cannot create output file, nowhere/x.fits; fstat = 105"},
        {{"infile=short.fits"}, END_OF_FILE, "ERROR: short.fits is cut short."},
        {{"tstart=abc"}, 255, "ERROR: tstart is neither a time nor DEFAULT: abc"},
        {{"tstop=nan"}, 255, "ERROR: tstop is neither a time nor DEFAULT: nan"},
        {{"dt=much"}, 255, "getPars(): problem reading dt."},
    };
    for (const auto& [changes, status, message] : cases) {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, status) << message;
        EXPECT_THAT(result.out, HasSubstr(message));
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
    }
    // One case names the input as the output with "!"; its rows must have survived that.
    EXPECT_EQ(countRows(folder / "in.fits", "GTI"), 3);
}
