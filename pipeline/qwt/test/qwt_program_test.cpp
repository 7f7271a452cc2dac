/*
 * Runs the qwt program on small FITS files and checks its exit status, its messages and the tables
 * it writes. The Chain fixture prepares the calibration files and a full set of default settings.
 * A test then writes the events to in.fff, hands run() just the settings that differ, and reads
 * the result back with column() and key(). Modules work in the order in which the modules setting
 * lists them, starting with the reader. A second run in the same test meets the out.fits of the
 * first, so it has to pass clobber=yes.
 */
#include "testdata/observation.h"
#include "testing/checksums.h"
#include "testing/tooltest.h"

#include <filesystem>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Calibration files are written before the test's body runs, but no events: each test has to write
// in.fff itself before it calls run().
class Chain : public ToolTest {
protected:
    // Random numbers and aberration are off, so that results can be compared exactly. No setting
    // names in.hk; it shares its name with in.fff. The attitude, pointing and coincidence settings
    // are left to the tests that need them.
    Chain()
        : ToolTest("qwt",
                   {"modules=ZHVeventFitsRD,ZHVeventFitsWT", "infile=in.fff", "outfile=out.fits",
                    "timfile=clock.fits", "leapfile=", "gainfile=gain.fits", "driftfile=none",
                    "zhv_teldef=teldef.fits", "rand_seed=0", "aberration=no", "pixref=5", "pimin=0",
                    "pimax=5000", "pimean=1000", "numpimax=2"}) {
        writeClock(folder / "clock.fits");
        writeTicks(folder / "in.hk");
        writeGain(folder / "gain.fits");
        writeCalorimeter(folder / "teldef.fits");
    }

    // Puts one module, or several separated by commas, between reader and writer:
    // with("ZHVtimeSet,ZHVphaToPI") gives a chain of four.
    std::string with(const std::string& module) const {
        return "modules=ZHVeventFitsRD," + module + ",ZHVeventFitsWT";
    }
    std::vector<double> column(const std::string& name,
                               const std::string& file = "out.fits") const {
        return readColumn(folder / file, "EVENTS", name);
    }
    // Returns the value as text, so numbers need std::stod where their spelling may vary. An
    // absent keyword gives an empty optional, which must not be dereferenced.
    std::optional<std::string> key(const std::string& name) const {
        return readKey(folder / "out.fits", "EVENTS", name);
    }
};

}  // namespace

TEST_F(Chain, CopiesWhatNoModuleChanges) {
    // The first event has no PI and so gets the column's null of -999 from events().
    writeEvents(folder / "in.fff", {{{"PHA", 12}}, {{"PHA", 13}, {"PI", 7}}});
    const ProgramResult result = run();
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("event file 'out.fits' created"));
    EXPECT_THAT(column("PHA"), ElementsAre(12, 13));
    EXPECT_THAT(column("PI"), ElementsAre(-999, 7));  // a null stays one
    EXPECT_EQ(countRows(folder / "out.fits", "GTI"), 1);

    // A file without events is no error: the run succeeds and leaves an EVENTS table with no rows.
    writeEvents(folder / "in.fff", {});
    EXPECT_EQ(run({"clobber=yes"}).status, 0);
    EXPECT_EQ(countRows(folder / "out.fits", "EVENTS"), 0);
}

TEST_F(Chain, StoresAZeroWhereTheInputHasNothing) {
    // Gains are made for the pulse height plus 1, so -1 is the height at which nothing is left.
    // Both the null and the 7 in PI have to give way to 0.
    writeEvents(folder / "in.fff", {{{"PHA", -1}}, {{"PHA", -1}, {"PI", 7}}});
    ASSERT_EQ(run({with("ZHVphaToPI"), "gain_trim=0.1"}).status, 0);
    EXPECT_THAT(column("PI"), ElementsAre(0, 0));
}

TEST_F(Chain, TellsFlagsOfTheEvents) {
    // The first event has no flag set and so counts as FLAG_HIRES. The second counts under both of
    // its flags, which makes two for FLAG_LOWRES though there are three events in all.
    writeEvents(folder / "in.fff",
                {{}, {{"FLAG_LOWRES", 1}, {"FLAG_SECONDARY", 1}}, {{"FLAG_LOWRES", 1}}});
    const ProgramResult result = run({"outfile=none", "chatter=2"});
    EXPECT_THAT(result.out, testing::ContainsRegex("FLAG_HIRES +1\n"));
    EXPECT_THAT(result.out, testing::ContainsRegex("FLAG_SECONDARY +1\n"));
    EXPECT_THAT(result.out, testing::ContainsRegex("FLAG_LOWRES +2\n"));
}

// A packet's TI of 409600 is 100 s at 4096 counts a second, and its tick counter is 100 mod 16 =
// 4. The first event's counter of 1 is three ticks older, which gives 97 s, and its 6144 samples
// add half a second: 97.5. For the later packets 532480 / 4096 = 130, and 130 mod 16 = 2, the
// counter of their events, so these happen at 130 s.
TEST_F(Chain, GivesTimesEnergiesAndCoordinates) {
    // Packets are sent at 100 s; their events are up to 15 ticks old.
    writeEvents(folder / "in.fff",
                {{{"PIXEL", 0}, {"TICK_COUNTER", 1}, {"SAMPLE_COUNT", 6144}},
                 {{"PIXEL", 5}, {"TICK_COUNTER", 4}},
                 {{"PIXEL", 9}, {"S_TIME", 130}, {"TI", 532480}, {"TICK_COUNTER", 2}},
                 {{"PIXEL", 31}, {"S_TIME", 130}, {"TI", 532480}, {"TICK_COUNTER", 2}}});
    // The input gets checksums so that the last check of this test can tell whether they were
    // renewed along with the data.
    addChecksums(folder / "in.fff");
    const ProgramResult result = run({with("ZHVtimeSet,ZHVphaToPI,ZHVpixelToXY")});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("TIME"), ElementsAre(97.5, 100, 130, 130));
    // The single interval of 0 to 1000 s from the input is replaced by intervals made from the
    // event times. The gap of 30 s splits them in two: 97.5 to 100 and 130 to 130.
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "START"), ElementsAre(97.5, 130));
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "STOP"), ElementsAre(100, 130));
    // The sum of both intervals: 2.5 s for the first and nothing for the second, which starts and
    // stops at the same time.
    EXPECT_EQ(std::stod(*key("ONTIME")), 2.5);
    EXPECT_EQ(key("DATE-OBS"), "2000-01-01");

    // Gains are made for the pulse height plus 1, and without random numbers half a unit is added.
    EXPECT_THAT(column("EPI"), ElementsAre(2003, 2003, 2003, 2003));
    // The pulse height of 1000 becomes 1001.5, times 2 eV is 2003 eV, and channels of 0.5 eV make
    // that 4006.
    EXPECT_THAT(column("PI"), ElementsAre(4006, 4006, 4006, 4006));

    // One place for each of the pixels 0, 5, 9 and 31. Pixel 5 is the default of events(), so its
    // place of 6, 6 comes back in other tests.
    EXPECT_THAT(column("DETX"), ElementsAre(1, 6, 2, 8));
    EXPECT_THAT(column("DETY"), ElementsAre(6, 6, 5, 3));
    EXPECT_THAT(column("FOCX"), ElementsAre(25, 29, 26, 33));
    // From astropy's TAN projection: 30.789 45.369, 35.118 47.871, 32.155 45.004, 38.351 46.274.
    EXPECT_THAT(column("X"), ElementsAre(31, 35, 32, 38));
    // The column holds whole numbers, so places are rounded, not cut off: 47.871 becomes 48.
    EXPECT_THAT(column("Y"), ElementsAre(45, 48, 45, 46));
    // X is column 11 of the table that events() makes. The input has a step of 1 and a reference
    // pixel of 0 there, so these values can only come from the run.
    EXPECT_NEAR(std::stod(*key("TCDLT11")), -0.0076394, 1e-7);
    EXPECT_EQ(std::stod(*key("TCRPX11")), 32.5);
    // The input says 2, so this value too was written by the run.
    EXPECT_EQ(key("CALPIXEL"), "-1");
    expectValidChecksums(folder / "out.fits");
}

// Both packets have the same TI, which the clock file turns into 130 s. For the second that is
// 90000 s away from its S_TIME, so the clock can't be the same one any more and S_TIME is kept.
TEST_F(Chain, KeepsThePacketsTimeWhereTheClockBeganAnew) {
    writeEvents(folder / "in.fff", {{{"S_TIME", 130}, {"TI", 532480}, {"TICK_COUNTER", 2}},
                                    {{"S_TIME", 90130}, {"TI", 532480}, {"TICK_COUNTER", 2}}});
    ASSERT_EQ(run({with("ZHVtimeSet")}).status, 0);
    EXPECT_THAT(column("TIME"), ElementsAre(130, 90130));
}

/// As CFITSIO, and so many programs, takes the keywords of X and Y.
TEST_F(Chain, KeywordsTellWhereATurnedImageShowsAnEvent) {
    writeEvents(folder / "in.fff", {{}});
    // Runs the chain with one roll angle and turns the event's X and Y back into a direction on
    // the sky. The image turns with the roll, but the direction must not.
    const auto directionWith = [&](const char* roll) {
        EXPECT_EQ(run({with("ZHVpixelToXY"), "pointing=user", "ref_alpha=50", "ref_delta=30", roll,
                       "clobber=yes"})
                      .status,
                  0);
        fitsfile* file = nullptr;
        double value[2], pixel[2], step[2], rotation = 0, ra = 0, dec = 0;
        int status = 0;
        char type[5] = "";
        fits_open_table(&file, (folder / "out.fits").c_str(), READONLY, &status);
        // 11 and 12 are the positions of X and Y in the table of events(); they must follow if a
        // column is added before them.
        fits_read_tbl_coord(file, 11, 12, &value[0], &value[1], &pixel[0], &pixel[1], &step[0],
                            &step[1], &rotation, type, &status);
        fits_close_file(file, &status);
        // CFITSIO's routines do nothing once status is set, so the one check after the last call
        // covers the calls before it too.
        fits_pix_to_world(column("X")[0], column("Y")[0], value[0], value[1], pixel[0], pixel[1],
                          step[0], step[1], rotation, type, &ra, &dec, &status);
        EXPECT_EQ(status, 0);
        return std::pair{ra, dec};
    };
    // Rounding shifts a place by up to half a pixel along each axis, in both images. As one image
    // is turned and right ascension is stretched by 1 / cos 30 = 1.15, the two directions can
    // differ by more than one pixel, hence the factor of 1.5.
    constexpr double pixel = 0.0077;  // degrees, of which both places are whole numbers
    const auto [ra, dec] = directionWith("ref_roll=0");
    const auto [turnedRa, turnedDec] = directionWith("ref_roll=33");
    EXPECT_NEAR(turnedRa, ra, 1.5 * pixel);
    EXPECT_NEAR(turnedDec, dec, 1.5 * pixel);
    EXPECT_EQ(key("EQUINOX"), "2000.0");
}

TEST_F(Chain, CorrectsTheAberrationOfLight) {
    // A star that is seen at X 35.118 stands 20" further on where the Earth came from: at 35.61
    // and, four months later, at 34.42 by the standard's velocity of the Earth.
    writeEvents(folder / "in.fff", {{{"TIME", 0}}, {{"TIME", 120 * 86400}}});
    ASSERT_EQ(run({with("ZHVpixelToXY"), "aberration=yes"}).status, 0);
    // 35.61 and 34.42 after rounding. Without the correction both events would have 35, so each of
    // them shows a shift, and in opposite directions.
    EXPECT_THAT(column("X"), ElementsAre(36, 34));
}

TEST_F(Chain, FollowsTheAttitude) {
    // The two times fall where the attitude stands still, before and after the turn, so no
    // interpolated value enters the result.
    writeEvents(folder / "in.fff", {{{"TIME", 10}, {"PIXEL", 31}}, {{"TIME", 90}, {"PIXEL", 31}}});
    // The satellite turns to where the image's centre is; then what it sees there is as in FOC.
    writeText(folder / "attitude.txt",
              "10 50 60 90\n20 50 60 90\n80 50.05 60.1 90\n90 50.05 60.1 90\n");
    const std::vector<std::string> following{with("ZHVpixelToXY"), "attitude=attitude.txt"};
    const ProgramResult result = run(following);
    ASSERT_EQ(result.status, 0) << result.err;
    // The first event sees the mean attitude of the events' keywords and gets the same 38 and 46
    // as pixel 31 gets without an attitude file. At 90 s the angles 50.05 and 60.1 point to
    // declination 90 - 60.1 = 29.9, the centre of the image, and X equals that pixel's FOCX of 33.
    EXPECT_THAT(column("X"), ElementsAre(38, 33));
    EXPECT_THAT(column("Y"), ElementsAre(46, 33));

    // What the image can't show has no place in it: what lies opposite its centre, and what is
    // further away than the columns can tell.
    for (const auto& [alpha, delta] : {std::pair{"ref_alpha=230", "ref_delta=-30"},
                                       std::pair{"ref_alpha=50", "ref_delta=-50"}}) {
        // The first centre is exactly opposite to 50, 30. The second is about 80 degrees away,
        // where the tangent projection gives 57.3 x tan 80 / 0.00764, some 42500 pixels, more than
        // the 32767 that a 16-bit column can hold.
        const ProgramResult away =
            run({following[0], following[1], "pointing=user", alpha, delta, "clobber=yes"});
        EXPECT_EQ(away.status, 0) << away.err;
        // Such an event is no failure: it gets 0 in the sky columns, and its detector coordinates
        // are kept.
        EXPECT_THAT(column("X"), ElementsAre(0, 0)) << delta;
        EXPECT_THAT(column("Y"), ElementsAre(0, 0)) << delta;
        EXPECT_THAT(column("DETX"), ElementsAre(8, 8)) << delta;
    }

    // 20 follows 80 here. Both events lie between the first and the last time, so the message has
    // to name the disorder and not the range.
    writeText(folder / "disorder.txt", "10 50 60 90\n80 50 60 90\n20 50 60 90\n95 50 60 90\n");
    const ProgramResult refused = run({following[0], "attitude=disorder.txt", "clobber=yes"});
    EXPECT_THAT(refused.err, HasSubstr("aren't in the order of TIME"));
    EXPECT_THAT(refused.err, Not(HasSubstr("out of range")));

    // The attitude ends at 90 s. An event after that stops the run; the last attitude isn't
    // carried on.
    writeEvents(folder / "in.fff", {{{"TIME", 500}}});
    expectError({following[0], following[1], "clobber=yes"}, "t=500.000 out of range of attfile");
}

TEST_F(Chain, ChangesTheInputOnlyWhereAsked) {
    writeEvents(folder / "in.fff", {{{"PHA", 12}}, {{"PHA", 13}}});
    addChecksums(folder / "in.fff");
    const std::string before = readText(folder / "in.fff");
    expectError({"outfile=in.hk"}, "in.hk");  // exists already
    // CFITSIO takes a leading "!" as leave to replace a file. Here that would be the gain file
    // which the same run reads, so it is refused; the count of 32 rows below shows that it is
    // still whole.
    expectError({"outfile=!gain.fits", with("ZHVphaToPI")}, "gain.fits");
    // A filter in the name selects rows of a copy, so there is no whole file into which the
    // changes could go.
    expectError({"infile=in.fff[EVENTS][PHA==12]", "outfile=overwrite", with("ZHVphaToPI")},
                "only a whole file can be changed");
    // Even clobber=yes must not let the new history replace the events from which it is made.
    expectError({"modules=ZHVeventFitsRD,ZHVdriftMake", "driftfile=in.fff", "clobber=yes"},
                "in.fff");
    EXPECT_EQ(readText(folder / "in.fff"), before);
    EXPECT_THAT(readColumn(folder / "gain.fits", "GAIN", "P1"), testing::SizeIs(32));

    // Naming the input as the output counts as asking for the change, without clobber=yes.
    const ProgramResult result = run({"outfile=in.fff", with("ZHVtimeSet,ZHVphaToPI")});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("event file 'in.fff' overwrited"));
    // (12 + 1.5) x 2 = 27 and (13 + 1.5) x 2 = 29.
    EXPECT_THAT(column("EPI", "in.fff"), ElementsAre(27, 29));
    // The intervals are made anew inside the file, and the table behind them has to survive that.
    // Both events are at 100 s, so there is one interval.
    EXPECT_THAT(readColumn(folder / "in.fff", "GTI", "START"), ElementsAre(100));
    EXPECT_THAT(readTextColumn(folder / "in.fff", "NOTES", "TEXT"), ElementsAre("mine"));
    expectValidChecksums(folder / "in.fff");
}

TEST_F(Chain, RefusesEventsThatCanNotBePaired) {
    // The second table has the right unit and so gets past the first check, to fail on a keyword
    // that is no number.
    for (const auto& [unit, message] : {std::pair("keV", "EPI must be in eV, not keV"),
                                        {"eV", "fits_read_key('CALPIXEL') failed"}}) {
        writeEventTable(folder / "in.fff", FitsTable("EVENTS", {{"EPI", "1D", unit}})
                                               .key("CALPIXEL", "a text in place of a whole number")
                                               .row({6}));
        expectError({with("ZHVpixelCoincidence")}, message);
    }
}

TEST_F(Chain, LeavesNothingBehindAfterAFailure) {
    // The first event is good and the second has a pixel outside 0 to 31. A run that stops at the
    // second already has a good event behind it, so a half-finished output would show up.
    writeEvents(folder / "in.fff", {{}, {{"PIXEL", 40}}});
    const std::string before = readText(folder / "in.fff");
    // Each case is the settings to change and a part of the message that has to appear.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, "fits_open_file failed (104)"},
        {{"modules=ZHVnothing"}, "ZHVnothing"},
        {{"modules=ZHVphaToPI"}, "The first module must be"},
        {{"modules=ZHVeventFitsRD,ZHVeventFitsRD"}, "names ZHVeventFitsRD twice"},
        {{"modules=ZHVeventFitsRD,ZHVeventFitsWT,ZHVphaToPI"}, "must be the last module"},
        {{with("ZHVphaToPI,ZHVpixelCoincidence")}, "needs a run without other modules"},
        {{with("ZHVphaToPI")}, "no valid entry for pixel=40"},
        {{with("ZHVphaToPI"), "outfile=overwrite"}, "no valid entry for pixel=40"},
        {{with("ZHVphaToPI"), "gainfile=holes.fits"}, "lacks a coefficient for PIXEL=5"},
        {{with("ZHVphaToPI"), "gainfile=none.fits"}, "fopen('none.fits') failed"},
        {{with("ZHVphaToPI"), "rand_seed=7", "rand_skip=1e300"}, "rand_skip must be a whole"},
        {{with("ZHVphaToPI"), "driftfile=gain.fits"}, "fits_get_colnum('PIXEL00') failed"},
        // Where nothing can be written, histories can still be read.
        {{with("ZHVphaToPI"), "driftfile=nowhere/drift.fits"}, "fits_open_file"},
        {{with("ZHVdriftMake")}, "driftfile must name the new history"},
        {{with("ZHVtimeSet")}, "invalid pixel value (40)"},
        {{with("ZHVtimeSet"), "hkfile=none.hk"}, "tick_hk_file 'none.hk' open failed"},
        {{with("ZHVtimeSet"), "timfile=in.hk"}, "norv_ti2time"},
        {{with("ZHVpixelToXY")}, "invalid pixel number of PIXEL=40"},
        {{with("ZHVpixelToXY"), "zhv_teldef=in.hk"}, "norv_coord_init('in.hk') failed"},
        {{with("ZHVpixelToXY"), "outfile=none"}, "no output"},
        {{with("ZHVpixelToXY"), "pointing=NORTH"}, "POINTING=NORTH not supported"},
        {{with("ZHVpixelCoincidence"), "outfile=none"}, "no output"},
        {{with("ZHVpixelCoincidence"), "infile=in.hk"}, "fits_read_key('CALPIXEL') failed"},
    };
    // The only row is for pixel 5, the first event's, and its coefficient is null.
    writeFits(folder / "holes.fits", {FitsTable("GAIN", {{"START", "1D"},
                                                         {"STOP", "1D"},
                                                         {"PIXEL", "1I"},
                                                         {"METHOD", "1I"},
                                                         {"NP", "1I"},
                                                         {"P1", "1D"}})
                                          .key("PI_ESCAL", 0.5)
                                          .row({0, 0, 5, 0, 1, null})});
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
        // This matters most for outfile=overwrite, where the input itself is being changed when
        // the error comes.
        EXPECT_EQ(readText(folder / "in.fff"), before) << message;
    }
}

TEST_F(Chain, RefusesTimesThatCountFromAnotherDate) {
    writeEvents(folder / "in.fff", {{{"TIME", 10}}});
    // 51545 is a day after the 51544 of the events. Each file below is usable apart from its date
    // or fails on the date before anything else.
    writeClock(folder / "later.fits", 51545);
    writeTicks(folder / "later.hk", 51545);
    writeFits(folder / "attitude.fits",
              {FitsTable(), withEpoch(FitsTable("ATTITUDE", {{"TIME", "1D"}, {"EULER", "3D"}})
                                          .row({0, std::vector<double>{50, 60, 90}})
                                          .row({99, std::vector<double>{50, 60, 90}}),
                                      51545)});
    // The history has no column for any pixel. The expected message therefore also shows that the
    // dates are compared before the columns are looked up, which would fail with PIXEL00.
    FitsTable drift("ZHV_GAIN_DRIFT", {{"START", "1D"}, {"STOP", "1D"}});
    writeFits(folder / "drift.fits", {withEpoch(drift, 51545)});
    const std::vector<std::string> changes[] = {
        {with("ZHVtimeSet"), "timfile=later.fits"},
        {with("ZHVtimeSet"), "hkfile=later.hk"},
        {with("ZHVpixelToXY"), "attitude=attitude.fits"},
        {with("ZHVphaToPI"), "driftfile=drift.fits"},
    };
    for (const auto& change : changes) expectError(change, "count from different dates");
}

/// The file's date is a day before the events'.
TEST_F(Chain, FindsTheGainInForceWhateverTheDateThatItsTimesCountFrom) {
    // 10 s for the events is 86410 s in the file's count, which lies in the second row. Comparing
    // times without the dates would pick the first row, and its gain of 9.
    writeEvents(folder / "in.fff", {{{"TIME", 10}, {"PIXEL", 5}, {"PHA", 99}}});
    writeFits(folder / "gains.fits", {withEpoch(FitsTable("GAIN", {{"START", "1D"},
                                                                   {"STOP", "1D"},
                                                                   {"PIXEL", "1I"},
                                                                   {"METHOD", "1I"},
                                                                   {"NP", "1I"},
                                                                   {"P1", "1D"}}),
                                                51543)
                                          .key("PI_ESCAL", 0.5)
                                          .row({0, 50, 5, 0, 1, 9})
                                          .row({86400, 86450, 5, 0, 1, 2})
                                          .row({0, 0, 5, 0, 1, 7})});
    ASSERT_EQ(run({with("ZHVphaToPI"), "gainfile=gains.fits", "rand_seed=0"}).status, 0);
    // (99 + 1.5) x 2 = 201. The row from 0 to 0, which holds for all times, would give 703.5 and
    // must not win over the row in force.
    EXPECT_THAT(column("EPI"), ElementsAre(201));
}

TEST_F(Chain, SortsEventsToFindCoincidences) {
    // The two events at 20 s have different pulse heights, so the output shows whether sorting
    // keeps the input's order among equal times.
    writeEvents(
        folder / "in.fff",
        {{{"TIME", 20}, {"PHA", 2}}, {{"TIME", 10}, {"PHA", 1}}, {{"TIME", 20}, {"PHA", 3}}});
    const std::string before = readText(folder / "in.fff");
    // Events out of order can't be changed in place: the run is refused and the input stays as it
    // was.
    expectError({with("ZHVpixelCoincidence"), "outfile=overwrite"}, "TIME order");
    EXPECT_EQ(readText(folder / "in.fff"), before);

    const ProgramResult result = run({with("ZHVpixelCoincidence")});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("PHA"), ElementsAre(1, 2, 3));
    EXPECT_EQ(countRows(folder / "out.fits", "GTI"), 1);
}

TEST_F(Chain, MarksCoincidences) {
    struct Hit {
        double time;  ///< ms, from the cluster's own second
        double energy = 1000;
        int pixel = 5;
        const char* type = "Hp";
        // The PIX_COINCIDENCE to expect. It comes last because designated initializers must follow
        // the order of the members.
        int code;
    };
    // The same number as CALPIXEL in the keywords of events().
    constexpr int calibration = 2;
    // With a pair time of 2 ms, hits 1 ms apart belong together and hits 3 ms apart don't. A BL
    // event or one of 50 eV gets -32 and leaves its neighbour a single. With a hit in the
    // calibration pixel both get -1 or -2 by its energy, which is no plain threshold: 5900 and
    // 6500 give -1, 5000 and 6000 give -2. The 33 hits at one time show that the count ends at 32.
    const std::vector<std::vector<Hit>> clusters{
        {{.time = 0, .code = 2}, {.time = 1, .code = 2}},
        {{.time = 0, .code = 1}, {.time = 3, .code = 1}},  // too far apart for a pair
        {{.time = 0, .type = "BL", .code = -32}, {.time = 1, .code = 1}},
        {{.time = 0, .energy = 50, .code = -32}, {.time = 1, .code = 1}},
        {{.time = 0, .energy = 5900, .pixel = calibration, .code = -1}, {.time = 1, .code = -1}},
        {{.time = 0, .energy = 6500, .pixel = calibration, .code = -1}, {.time = 1, .code = -1}},
        {{.time = 0, .energy = 6000, .pixel = calibration, .code = -2}, {.time = 1, .code = -2}},
        {{.time = 0, .energy = 5000, .pixel = calibration, .code = -2}, {.time = 1, .code = -2}},
        // The third comes late enough to be no neighbour, but soon enough to join the pair.
        {{.time = 0, .code = 3}, {.time = 1, .code = 3}, {.time = 9, .code = 3}},
        {{.time = 0, .code = 1},
         {.time = 12, .code = 2},
         {.time = 13, .code = 2},
         {.time = 25, .code = 1}},
        std::vector<Hit>(33, {.time = 0, .code = 32}),
    };
    std::vector<EventValues> rows;
    std::vector<double> codes;
    for (std::size_t second = 0; second < clusters.size(); ++second)
        for (const Hit& hit : clusters[second]) {
            // Each cluster has a second of its own, far beyond the times that join hits: the
            // second hit of the third cluster is at 102.001 s.
            rows.push_back({{"TIME", 100 + second + hit.time / 1000},
                            {"EPI", hit.energy},
                            {"PIXEL", hit.pixel},
                            {"TYPE", hit.type}});
            // Times rise within and between clusters, so sorting leaves the rows in this order and
            // the codes can be compared one by one.
            codes.push_back(hit.code);
        }
    writeEvents(folder / "in.fff", rows);
    const ProgramResult result =
        run({with("ZHVpixelCoincidence"), "delta_t_pair=0.002", "total_duration=0.004"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(column("PIX_COINCIDENCE"), codes);
}

TEST_F(Chain, FollowsTheDriftOfTheGain) {
    // The first event is in another pixel and the last is of another type. Their energies of 2003
    // don't enter the factors, but their times still bound the history at 10 and 50.
    const std::vector<EventValues> rows{{{"TIME", 10}, {"PIXEL", 3}},
                                        {{"TIME", 20}, {"PHA", 498}},
                                        {{"TIME", 30}, {"PHA", 398}},
                                        {{"TIME", 40}, {"PHA", 498}},
                                        {{"TIME", 50}, {"TYPE", "Lp"}}};
    writeEvents(folder / "in.fff", rows);
    const ProgramResult result =
        run({"modules=ZHVeventFitsRD,ZHVdriftMake", "driftfile=drift.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::string drift = folder / "drift.fits", extension = "ZHV_GAIN_DRIFT";
    EXPECT_THAT(readColumn(drift, extension, "START"), ElementsAre(10, 30));
    EXPECT_THAT(readColumn(drift, extension, "STOP"), ElementsAre(30, 50));
    // The energies of both events are 999 and 799.
    EXPECT_THAT(readColumn(drift, extension, "PIXEL31"), ElementsAre(1000 / 899., 1000 / 899.));
    expectValidChecksums(drift);

    ASSERT_EQ(run({with("ZHVphaToPI"), "driftfile=drift.fits"}).status, 0);
    // The event at 20 s: (498 + 1.5) x 2 = 999, times the factor of the first row, about 1111.2.
    EXPECT_DOUBLE_EQ(column("EPI")[1], 999 * 1000 / 899.);

    // A history fits its own events, also where they count from a date without a fraction.
    std::string file = readText(folder / "in.fff");
    // Changing one letter takes the keyword away without moving a byte of what follows, so the
    // file stays valid FITS. Only the events table has this keyword.
    file[file.find("MJDREFF")] = 'X';
    writeText(folder / "in.fff", file);
    EXPECT_EQ(run({"modules=ZHVeventFitsRD,ZHVdriftMake", "driftfile=whole.fits"}).status, 0);
    EXPECT_EQ(run({with("ZHVphaToPI"), "driftfile=whole.fits", "clobber=yes"}).status, 0);

    writeEvents(folder / "in.fff", {});
    EXPECT_EQ(run({"modules=ZHVeventFitsRD,ZHVdriftMake", "driftfile=empty.fits"}).status, 0);
    EXPECT_EQ(countRows(folder / "empty.fits", extension), 0);
}

TEST_F(Chain, AsksWithMenus) {
    writeEvents(folder / "in.fff", {{{"PHA", 12}}});
    // The answers are read in the order of the modules: the first exit leaves the reader's menu,
    // the second the writer's.
    const ProgramResult result =
        run({"menu=yes"}, {}, "infile\nin.fff\nshow\nexit\noutfile\nasked.fits\nexit\n");
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("PHA", "asked.fits"), ElementsAre(12));
    EXPECT_EQ(run({"menu=yes"}).status, 1);  // there is no event file without an answer

    // A file's name keeps its small letters.
    writeText(folder / "turn.txt", "0 50 60 90\n10 50 60 90\n20 50 60 90\n90 50 60 90\n");
    // Three menus now, the middle one for ZHVpixelToXY.
    const ProgramResult turned = run({"menu=yes", with("ZHVpixelToXY")}, {},
                                     "infile\nin.fff\nexit\n"
                                     "zhv_teldef\nteldef.fits\nattitude\nturn.txt\nexit\n"
                                     "outfile\nturned.fits\nexit\n");
    EXPECT_EQ(turned.status, 0) << turned.err;
    EXPECT_THAT(column("DETX", "turned.fits"), ElementsAre(6));

    // The answer "!turn.txt" would replace the attitude file that the same run reads. Answers from
    // a menu need the same protection as settings on the command line.
    const std::string attitude = readText(folder / "turn.txt");
    EXPECT_EQ(run({"menu=yes", with("ZHVpixelToXY")}, {},
                  "infile\nin.fff\nexit\n"
                  "zhv_teldef\nteldef.fits\nattitude\nturn.txt\nexit\n"
                  "outfile\n!turn.txt\nexit\n")
                  .status,
              1);
    EXPECT_EQ(readText(folder / "turn.txt"), attitude);
}

TEST_F(Chain, StartsItsMenusWithTheUsualSettings) {
    writeEvents(folder / "in.fff", {{}});
    // Returns the parameter listing that a module prints. The program is started without the
    // fixture's defaults, since those would hide the module's own.
    const auto settings = [&](const std::string& module, const std::string& change,
                              const std::string& answers) {
        const std::string modules = "modules=ZHVeventFitsRD," + module + ",ZHVeventFitsWT";
        const std::string out =
            runProgram("qwt", folder.path(), {modules, "infile=in.fff", change}, {}, answers).out;
        const std::string heading = module + ": *** show parameter ***\n\n";
        // The last listing is the one that counts, and it ends at the next blank line.
        const std::size_t start = out.rfind(heading);
        if (start == out.npos) return module + " shows none";
        const std::string listing = out.substr(start + heading.size());
        return listing.substr(0, listing.find("\n\n"));
    };
    for (const std::string module :
         {"ZHVtimeSet", "ZHVdriftMake", "ZHVphaToPI", "ZHVpixelCoincidence", "ZHVpixelToXY"}) {
        // This module has no usual definition file, so the menu has to be given the one that the
        // other run gets as a setting.
        const std::string definition = module == "ZHVpixelToXY" ? "zhv_teldef\nteldef.fits\n" : "";
        EXPECT_EQ(
            settings(module, "menu=yes", "infile\nin.fff\nexit\n" + definition + "exit\nexit\n"),
            settings(module, "zhv_teldef=teldef.fits", ""));
    }
}
