/*
 * Runs the tool on small made-up event files and checks the drift table, the grid profile and the
 * error messages. The fixture holds the parameters shared by the tests and writes the line file
 * before each one; a test then writes its events and passes only the parameters it changes. Both
 * segments get the same line shape with known shifts, so expected shifts, counts and times follow
 * from the arguments of writeEvents.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "../../gaingroups/test/lineevents.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// A detector of 10 eV channels that looks at a line of 6000 eV.
class QorgainfitTest : public ToolTest {
protected:
    // A broadening of 117.74 eV full width at half maximum is a sigma of 117.74 / 2.3548 = 50 eV,
    // or 5 channels, the width that writeEvents uses. The extra spread of 500 eV is 50 channels on
    // each side of the line, which with the centre makes the 101 grid points expected below.
    QorgainfitTest()
        : ToolTest("qorgainfit",
                   {"infile=events.fits", "outfile=drift.fits", "linefitfile=lines.fits",
                    "linetocorrect=LINE", "splitcol=SEGMENT", "evchannel=10", "broadening=117.74",
                    "extraspread=500", "numevent=200", "minevent=50", "fitwidth=no",
                    "background=NONE", "maxdshift=10", "searchstepshift=1", "calcerr=yes"}) {}
    void SetUp() override {
        writeFits(folder / "lines.fits",
                  {FitsTable("LINE", {{"ENERGY", "1D"}, {"WIDTH", "1D"}, {"INTENSITY", "1D"}})
                       .row({6000, 0, 1})});
    }

    /// An event each second for segment 1, moved by a channel, and segment 2, moved by -2.
    void writeEvents(const std::string& name, double start, int seconds, bool nulls = false,
                     int referenceDay = 56658) {
        FitsTable events(
            "EVENTS",
            {{"TIME", "1D"}, {"PI", "1D"}, {"SEGMENT", "1J", "", -1}, {"PROC_STATUS", "32X"}});
        events.key("TELESCOP", "QORVAN").key("INSTRUME", "ZRP").key("DETNAM", "CCD");
        events.key("DATE-OBS", "2016-03-01T00:00:00").key("TSTART", start);
        // Half a second after the last event: 400 seconds from 1000 give 1399.5, while the last
        // event is at 1399. That lets a test tell the header's stop from the last event's time.
        events.key("TSTOP", start + seconds - 0.5).key("MJDREFI", referenceDay);
        // Centred on channel 600, which is 6000 eV at 10 eV a channel. Both segments use the same
        // heights, so they differ only by their shifts.
        const std::vector<double> heights = gaussianLine(seconds, 600, 5);
        const std::vector<double> good(32, 0), bad(32, 1);
        for (int i = 0; i < seconds; ++i) {
            events.row({start + i, heights[i] + 1, 1, good});
            events.row({start + i, heights[i] - 2, 2, good});
        }
        // Each row has one flaw: status bits that are set, or a null time, energy or segment. If
        // one were used, the groups would no longer match the expected counts and times.
        if (nulls) {
            events.row({start + seconds, 600, 1, bad});
            events.row({null, 600, 1, good});
            events.row({start + seconds, null, 1, good});
            events.row({start + seconds, 600, null, good});
        }
        writeFits(folder / name, {events});
    }

    std::vector<double> drift(const std::string& column) {
        return readColumn(folder / "drift.fits", "Drift_energy", column);
    }
};

}  // namespace

// With 400 events a segment and 200 a group, each segment fills two groups. Rows alternate between
// the segments because their groups fill up at the same time.
TEST_F(QorgainfitTest, FollowsEachSegmentsGain) {
    writeEvents("events.fits", 1000, 400, true);
    const ProgramResult result = run({});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(drift("SEGMENT"), ElementsAre(1, 2, 1, 2));
    EXPECT_THAT(drift("SHIFT"), ElementsAre(DoubleNear(1, 0.05), DoubleNear(-2, 0.05),
                                            DoubleNear(1, 0.05), DoubleNear(-2, 0.05)));
    // The error of a mean of 200 events.
    EXPECT_THAT(drift("SIGSHLIKE"), testing::Each(DoubleNear(5 / std::sqrt(200), 0.02)));
    // The first groups hold seconds 1000 to 1199, with their middle at 1099.5; the second ones
    // 1200 to 1399, with theirs at 1299.5.
    EXPECT_THAT(drift("TIME"), ElementsAre(1099.5, 1099.5, 1299.5, 1299.5));
    EXPECT_THAT(drift("NEVENT"), ElementsAre(200, 200, 200, 200));
    EXPECT_EQ(std::stod(*readKey(folder / "drift.fits", "Drift_energy", "TSTOP")), 1399);
    EXPECT_EQ(readKey(folder / "drift.fits", "Grid_profile", "INSTRUME"), "ZRP");
    EXPECT_EQ(countRows(folder / "drift.fits", "Grid_profile"), 101);
}

TEST_F(QorgainfitTest, TakesFilesInTimeOrderAndHeedsGoodTimes) {
    writeEvents("first.fits", 1000, 100);
    writeEvents("second.fits", 1100, 200);
    // The later file is listed first, so the groups come out right only if the tool sorts its
    // input.
    writeText(folder / "files", "second.fits\nfirst.fits\n");
    // The first interval holds 60 events of each segment. The second holds 120, from 1080 to 1199,
    // and crosses from one file into the other at 1100.
    writeFits(folder / "gti.fits", {FitsTable("STDGTI", {{"START", "1D"}, {"STOP", "1D"}})
                                        .row({1000, 1059})
                                        .row({1080, 1199})});
    // Without spanning, a group ends with its good-time interval, giving 60 and 120 events and
    // exposures of 59 and 119 s. With spanning, the intervals join into 180 events and 59 + 119 =
    // 178 s, still below the 200 events of a full group.
    const struct {
        const char* spangti;
        std::vector<double> events, exposures;
    } cases[] = {
        {"spangti=no", {60, 60, 120, 120}, {59, 59, 119, 119}},
        {"spangti=yes", {180, 180}, {178, 178}},
    };
    for (const auto& [spangti, events, exposures] : cases) {
        // The second case writes to the same output name as the first, hence clobber.
        const ProgramResult result =
            run({"infile=@files", "gtifile=gti.fits", "splitcol=SEGMENT", "clobber=yes", spangti});
        ASSERT_EQ(result.status, 0) << result.out << result.err;
        EXPECT_EQ(drift("NEVENT"), events) << spangti;
        EXPECT_EQ(drift("EXPOSURE"), exposures) << spangti;
    }
}

TEST_F(QorgainfitTest, WritesNullsForAGroupThatCantBeFitted) {
    writeEvents("events.fits", 1000, 100);
    // The limit lies between the two shifts: 1 channel can be reached, -2 can't. The 100 events of
    // each segment are fewer than numevent but more than minevent, so both groups are still tried.
    const ProgramResult result = run({"maxdshift=1.5"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(drift("SHIFT"), ElementsAre(DoubleNear(1, 0.1), testing::IsNan()));
    EXPECT_TRUE(std::isnan(drift("AVGBIN")[1]));
    const std::vector<double> fitted = drift("FITPROF");
    const std::vector<double> expected =
        readColumn(folder / "drift.fits", "Grid_profile", "AMPLITUDE");
    // The last 101 values belong to the second group. Its fitted profile is the unshifted,
    // unscaled one from the grid table.
    EXPECT_EQ(std::vector<double>(fitted.end() - 101, fitted.end()), expected);
    EXPECT_THAT(result.out, HasSubstr(" *** Failure fitting group with splitval = 2"));
}

// The events are still needed, because the observation date that selects the line data is read
// from them.
TEST_F(QorgainfitTest, WritesOnlyTheProfileIfAsked) {
    writeEvents("events.fits", 1000, 100);
    ASSERT_EQ(run({"gridprofile=yes"}).status, 0);
    EXPECT_EQ(countRows(folder / "drift.fits", "Grid_profile"), 101);
    EXPECT_ANY_THROW(countRows(folder / "drift.fits", "Drift_energy"));
}

// The 10 events of same.fits start at 1005, within the 1000 to 1009 of events.fits. The reference
// day of later.fits is one day later, so equal numbers in the two files mean different times.
TEST_F(QorgainfitTest, SaysWhatIsWrong) {
    writeEvents("events.fits", 1000, 10);
    writeEvents("same.fits", 1005, 10);
    writeEvents("norows.fits", 1000, 0);
    writeEvents("later.fits", 2000, 10, false, 56659);
    writeText(folder / "overlapping", "events.fits\nsame.fits\n");
    writeText(folder / "otherdate", "events.fits\nlater.fits\n");
    // Grid sizes follow from the spread: 20 eV is 2 channels on each side, thus 5 points, and bins
    // of 0.1 channel over 100 channels give 1001.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"background=linear"}, "expecting NONE, CONST, or SLOPE"},
        {{"numevent=0"}, "numevent parameter must be greater than zero"},
        {{"minevent=-300"}, "minevent parameter must not be negative"},
        {{"grpoverlap=nan"}, "parameter grpoverlap: 'nan' is no number"},
        {{"avgwinrad=nan"}, "parameter avgwinrad: 'nan' is no number"},
        {{"nerrwidth=2147483647"}, "likewidth parameter must not exceed 1000000"},
        {{"extraspread=20"}, "number of binning points smaller than minimum: 5 < 5"},
        {{"binwidth=0.1"}, "number of binning points exceeds maximum: 1001 > 500"},
        {{"energycol=ENERGY"}, "stopping program. Missing: ENERGY"},
        {{"infile=absent.fits"}, "absent.fits"},
        {{"infile=norows.fits"}, "norows.fits: the table EVENTS has no rows"},
        {{"outfile=!events.fits"}, "events.fits is named by the parameters"},
        {{"infile=@overlapping"}, "Overlapping files found"},
        {{"infile=@otherdate"}, "times in later.fits and the other input"},
        {{"linetocorrect=OTHER"}, "OTHER"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
}
