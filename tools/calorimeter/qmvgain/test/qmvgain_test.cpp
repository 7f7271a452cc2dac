/*
 * Runs the whole tool on small FITS files and checks the tables it writes or its error messages.
 * The fixture supplies calibration files and default parameters; a test builds events with
 * eventTable and addEvents, writes them, runs the tool with its own changes and reads columns back
 * with drift. The artificial lines have known temperatures and widths, so the expected values can
 * be worked out by hand.
 */
#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>

#include "../../gaingroups/test/lineevents.h"
#include "testdata/calorimetercalibration.h"
#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Values = std::vector<double>;

/// 36 pixels that look at a line of 6000 eV.
class QmvgainTest : public ToolTest {
protected:
    // A broadening of 4.71 eV FWHM is a sigma of 2 eV, or 4 channels at 0.5 eV per channel, the
    // same width that addEvents gives its lines. The extra spread of 100 eV on both sides of 6000
    // eV makes the range 400 channels wide.
    QmvgainTest()
        : ToolTest("qmvgain",
                   {"infile=events.fits", "outfile=drift.fits", "gainfile=gain.fits", "tempidx=2",
                    "ntemp=3", "linefitfile=lines.fits", "linetocorrect=LINE", "calmethod=FE55",
                    "numevent=200", "minevent=50", "broadening=4.71", "extraspread=100",
                    "fitwidth=no", "background=NONE", "maxdshift=100"}) {}
    void SetUp() override {
        writeFits(folder / "lines.fits",
                  {FitsTable("LINE", {{"ENERGY", "1D"}, {"WIDTH", "1D"}, {"INTENSITY", "1D"}})
                       .row({6000, 0, 1})});
        writeFits(folder / "gain.fits", calorimeterGain());
    }

    // Returns a table without rows, so that a test can add its own before it writes the file.
    static FitsTable eventTable(double start, double stop) {
        FitsTable events("EVENTS", {{"TIME", "1D"},
                                    {"PHA", "1D"},
                                    {"RISE_TIME", "1J"},
                                    {"PIXEL", "1I"},
                                    {"ITYPE", "1J"},
                                    {"STATUS", "16X"},
                                    {"PROC_STATUS", "32X"}});
        events.key("TELESCOP", "QORVAN").key("INSTRUME", "QMV").key("DETNAM", "PIXEL");
        events.key("DATE-OBS", "2016-03-01T00:00:00").key("TSTART", start).key("TSTOP", stop);
        return events;
    }

    // Adds one event per second, the last at start + count - 1. The line lies where the gain at
    // the given temperature puts 6000 eV: at channel 12000 for 0.050. Rise time, type and status
    // bits have values that the tool accepts.
    static void addEvents(FitsTable& events, int pixel, double start, int count,
                          double temperature) {
        for (const double pha : gaussianLine(count, 6000 / evPerChannel(temperature), 4))
            events.row({start++, pha, 50, pixel, 0, Values(16), Values(32)});
    }

    Values drift(const std::string& column) {
        return readColumn(folder / "drift.fits", "Drift_energy", column);
    }
};

}  // namespace

// Each pixel has exactly one group of numevent=200 events, the first at seconds 1 to 200, the
// other at 201 to 400.
TEST_F(QmvgainTest, FindsTheTemperatureOfEachPixel) {
    FitsTable events = eventTable(0, 1000);
    addEvents(events, 0, 1, 200, 0.0505);
    addEvents(events, 12, 201, 200, 0.0496);
    // None of these may count.
    events.row({401, NAN, 50, 12, 0, Values(16), Values(32)});
    // From here each row has a pulse height in the middle of the range and one thing wrong: no
    // time, a rise time of 128, type 1, PROC_STATUS bits set, pixel 36 behind the last one, 35,
    // and STATUS bits set. A row that slipped through would raise NEVENT above 200 or add a group.
    events.row({null, 12000, 50, 12, 0, Values(16), Values(32)});
    events.row({402, 12000, 128, 12, 0, Values(16), Values(32)});
    events.row({403, 12000, 50, 12, 1, Values(16), Values(32)});
    events.row({404, 12000, 50, 12, 0, Values(16), Values(32, 1)});
    events.row({405, 12000, 50, 36, 0, Values(16), Values(32)});
    events.row({406, 12000, 50, 12, 0, Values(16, 1), Values(32)});
    writeFits(folder / "events.fits", {events});

    // The sign selects the table of energies or that of pulse heights; both must find the same
    // temperatures. The second run writes over the first one's output, hence clobber.
    for (const char* ntemp : {"ntemp=3", "ntemp=-3"}) {
        const ProgramResult result = run({ntemp, "clobber=yes"});
        ASSERT_EQ(result.status, 0) << result.out << result.err;
        EXPECT_THAT(drift("PIXEL"), ElementsAre(0, 12));
        EXPECT_THAT(drift("NEVENT"), ElementsAre(200, 200));
        EXPECT_THAT(drift("TEMP_FIT"),
                    ElementsAre(DoubleNear(0.0505, 1e-6), DoubleNear(0.0496, 1e-6)))
            << ntemp;
        EXPECT_THAT(drift("TEMP_AVE"),
                    ElementsAre(DoubleNear(0.0505, 2e-6), DoubleNear(0.0496, 2e-6)));
    }
    const std::string file = folder / "drift.fits";
    EXPECT_EQ(readKey(file, "Drift_energy", "CALTYPE"), "FE55");
    // The second temperature of the gain file, as tempidx=2 asks.
    EXPECT_EQ(std::stod(*readKey(file, "Grid_profile", "GAINTEMP")), 0.050);
    EXPECT_EQ(readKey(file, "Drift_energy", "EXTNAME"), "Drift_energy");
    const std::vector<std::string> names = columnNames(file, "Grid_profile");
    // One column for the pulse height and 36 amplitudes, so that the last index, 36, belongs to
    // pixel 35.
    EXPECT_EQ(names.size(), 37u);
    EXPECT_EQ(names[36], "AMPLITUDE35");
}

TEST_F(QmvgainTest, FitsNarrowPixelsWithTheirOwnWidth) {
    // The width in channels follows from the gain, so that the fitted profile needs no change of
    // it.
    FitsTable events = eventTable(0, 1000);
    addEvents(events, 12, 1, 400, 0.050);
    writeFits(folder / "events.fits", {events});
    const ProgramResult result = run({"numevent=400", "fitwidth=yes", "calcerr=yes"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(drift("WIDTH"), ElementsAre(DoubleNear(4, 0.05)));
    // The error of a Gaussian's width is the width over the root of twice the number of events: 4
    // / sqrt(2 * 400) is about 0.14.
    EXPECT_THAT(drift("SIGWDLIKE"), ElementsAre(DoubleNear(4 / std::sqrt(800), 0.01)));
    EXPECT_THAT(drift("CHISQ"), Each(testing::Lt(1)));
}

TEST_F(QmvgainTest, FindsTheRangeWithTheOffsetOfThePulseHeights) {
    // 11800 to 12200 channels, both moved by 10.
    FitsTable events = eventTable(0, 1000);
    addEvents(events, 12, 1, 100, 0.050);
    // All five share one time, after the line's events at seconds 1 to 100, and lie near the ends
    // of the range.
    for (const double pha : {11799, 11800, 11809, 12200, 12201})
        events.row({200, pha, 50, 12, 0, Values(16), Values(32)});
    writeFits(folder / "events.fits", {events});
    const ProgramResult result = run({"pxphaoffset=10"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    // The line's 100 events and three of the five.
    EXPECT_THAT(drift("NEVENT"), ElementsAre(103));
}

TEST_F(QmvgainTest, KeepsGoodTimesOfEachPixel) {
    FitsTable events = eventTable(0, 1000);
    // The pixels take turns: pixel 3 has events at 1 to 50, 101 to 150 and 201 to 250, pixel 4 in
    // the 50 seconds after each of these.
    for (int start = 1; start <= 201; start += 100) {
        addEvents(events, 3, start, 50, 0.050);
        addEvents(events, 4, start + 50, 50, 0.050);
    }
    writeFits(folder / "events.fits", {events});
    const auto intervals = [](const char* detector) {
        FitsTable table("GTI", {{"START", "1D"}, {"STOP", "1D"}});
        return table.key("DETNAM", detector);
    };
    FitsTable pixel3 = intervals("PIX03");
    // Leaves out the middle block of pixel 3, so that 100 of its 150 events remain. Pixel 4 has no
    // table and keeps all of its 150.
    pixel3.row({1, 50}).row({201, 250});
    writeFits(folder / "gti.fits", {pixel3});
    const ProgramResult result = run({"gtifile=gti.fits", "spangti=yes"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(drift("PIXEL"), ElementsAre(3, 4));
    EXPECT_THAT(drift("NEVENT"), ElementsAre(100, 150));
    // From the first to the last event kept: 250 - 1 for pixel 3 and 300 - 51 for pixel 4.
    EXPECT_THAT(drift("TELAPSE"), ElementsAre(249, 249));
    // Pixel 3 counts only its two intervals of 49 seconds; pixel 4 has no gaps to take off.
    EXPECT_THAT(drift("EXPOSURE"), ElementsAre(98, 249));

    writeFits(folder / "gti.fits", {intervals("PIXEL").row({1, 50}), pixel3});
    EXPECT_THAT(run({"gtifile=gti.fits", "clobber=yes"}).err, HasSubstr("cannot contain both"));
    // Pixel 36 doesn't exist, so the only table is skipped and the file counts as having no valid
    // one.
    writeFits(folder / "gti.fits", {intervals("PIX36").row({1, 50})});
    EXPECT_THAT(run({"gtifile=gti.fits", "clobber=yes"}).err, HasSubstr("gti.fits"));
}

TEST_F(QmvgainTest, TakesTheCalibrationOfTheObservationsDate) {
    FitsTable events = eventTable(0, 1000);
    addEvents(events, 12, 1, 200, 0.0505);
    writeFits(folder / "events.fits", {events});
    // The second gain entry starts on 2017-01-01, after the events' DATE-OBS of 2016-03-01, so the
    // first must be chosen. The line file is entered under GEN and LINE, the instrument and code
    // name with which the tool asks for it.
    const auto database = writeCalibrationDatabase(
        folder.path(), {{"gain.fits", "QORVAN", "QMV", "GAINPIX"},
                        {"later.fits", "QORVAN", "QMV", "GAINPIX", 1, "2017-01-01"},
                        {"lines.fits", "QORVAN", "GEN", "LINE"}});
    const ProgramResult result = run({"gainfile=QUIRN", "linefitfile=QUIRN"}, database);
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(drift("TEMP_FIT"), ElementsAre(DoubleNear(0.0505, 1e-6)));
}

TEST_F(QmvgainTest, WritesOnlyTheProfilesWithoutLookingAtEvents) {
    // Behind 8192 channels the fraction of an offset loses a digit.
    for (const auto& [energy, offset] : {std::pair{6000, 0.}, {4100, 0.3}}) {
        writeFits(folder / "lines.fits",
                  {FitsTable("LINE", {{"ENERGY", "1D"}, {"WIDTH", "1D"}, {"INTENSITY", "1D"}})
                       .row({energy, 0, 1})});
        // No event file is written and no GTI file given, although ZDQ otherwise demands one: a
        // grid profile needs neither.
        const ProgramResult result = run({"gridprofile=yes", "calmethod=ZDQ", "clobber=yes",
                                          "pxphaoffset=" + std::to_string(offset)});
        ASSERT_EQ(result.status, 0) << result.out << result.err;
        // The range of 200 eV spans 400 channels of 0.5 eV, and both ends count.
        EXPECT_EQ(countRows(folder / "drift.fits", "Grid_profile"), 401);
        EXPECT_ANY_THROW(countRows(folder / "drift.fits", "Drift_energy"));
        const Values amplitudes = readColumn(folder / "drift.fits", "Grid_profile", "AMPLITUDE07");
        const auto peak = std::ranges::max_element(amplitudes) - amplitudes.begin();
        // The peak must sit at channel 12000 in the first case and at 8200.3 in the second. The
        // comparison is exact, so the mesh must keep the fraction of the offset.
        EXPECT_EQ(readColumn(folder / "drift.fits", "Grid_profile", "PHA")[peak],
                  energy / 0.5 + offset);
    }
}

TEST_F(QmvgainTest, SaysWhatIsWrong) {
    // Has no rows, which is itself the error expected when nothing is changed. Several cases set
    // gridprofile=yes so that their own error is reached without looking at events.
    writeFits(folder / "events.fits", {eventTable(0, 1000)});
    // Its only row lacks a time.
    writeFits(folder / "untimed.fits",
              {eventTable(0, 1000).row({null, 6000, 50, 0, 0, Values(16), Values(32)})});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"calmethod=ZDQ"}, "GTI file required when calmethod=ZDQ"},
        {{"calmethod=OTHER"}, "must be CAL-PIX, ZDQ, or FE55"},
        {{"gaincoeff=X"}, "invalid value of gaincoeff parameter (X); must be H, M, or L"},
        {{"outfile=!gain.fits", "gridprofile=yes"}, "gain.fits is named by the parameters"},
        {{"avgwinrad=0"}, "avgwinrad should be greater than 0."},
        {{"infile=untimed.fits"}, "no row of untimed.fits has a TIME"},
        {{}, "all input FITS tables contain no rows; tool cannot continue"},
        {{"tempidx=4", "gridprofile=yes"}, "exceeds number of temperatures in gain file (3)"},
        {{"ntemp=-1", "gridprofile=yes"}, "must have a value of at least 2"},
        {{"ntemp=-2147483648", "gridprofile=yes"}, "ntemp"},
    };
    // Each case puts its changes on top of the fixture's defaults, independently of the others.
    for (const auto& [changes, message] : cases) expectError(changes, message);
}
