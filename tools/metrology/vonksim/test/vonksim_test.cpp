/*
 * Runs the whole tool on small event files in a temporary folder and reads back what it wrote. The
 * fixture supplies definitions, one event file for each unit and a full set of parameters, and
 * each test names just what it changes. The first test feeds the camera files to vonk2det and
 * checks that its offsets lead the moved events back to where they were. The others cover the
 * sample times, nulls, the choice of units, the seed, the errors and the messages.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "testdata/cameradefinition.h"
#include "testdata/definition.h"
#include "testdata/metrologydata.h"
#include "testing/tooltest.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The null values that must come back from the tables: nullRaw is the one copyEvents sets for RAWX
// and RAWY, nullReading belongs to X_RAW and Y_RAW.
constexpr int nullRaw = -1000, nullReading = 32767;

class VonksimTest : public ToolTest {
protected:
    // A fixed seed makes the runs repeatable, and clobber lets a test run the tool several times
    // over its own outputs.
    VonksimTest()
        : ToolTest("vonksim", {"infile1=jvd1.fits", "infile2=jvd2.fits", "outrootjvd=moved",
                               "outrootvonk=camera", "jvd1teldef=jvd1.teldef",
                               "jvd2teldef=jvd2.teldef", "vonk1teldef=vonk1.teldef",
                               "vonk2teldef=vonk2.teldef", "seed=1", "clobber=yes"}) {}
    void SetUp() override {
        writeMetrologyDefinitions(folder.path());
        // One event with default values is enough for most tests, since the camera files depend on
        // TSTART and TSTOP and not on the number of events. Tests that need other events overwrite
        // these files.
        writeFits(folder / "jvd1.fits", {imagerEvents(1, {{}})});
        writeFits(folder / "jvd2.fits", {imagerEvents(2, {{}})});
    }

    std::vector<double> events(int unit, const std::string& column) {
        return readColumn(folder / ("moved" + std::to_string(unit) + ".fits"), "EVENTS", column);
    }
    std::vector<double> camera(int unit, const std::string& column) {
        return readColumn(folder / ("camera" + std::to_string(unit) + ".fits"), "VONK_DATA",
                          column);
    }
    bool exists(const std::string& name) { return std::filesystem::exists(folder / name); }
};

}  // namespace

TEST_F(VonksimTest, MovesEventsAsTheOffsetsUndo) {
    std::vector<EventValues> rows;
    // Five events for each of ten seconds, on a falling diagonal: 80 goes with 180, 128 with 132.
    // This way both the shift and the twist have an effect.
    for (int time = 100; time < 110; ++time)
        for (int act : {80, 100, 128, 150, 180})
            rows.push_back({{"TIME", time}, {"ACTX", act}, {"ACTY", 260 - act}});
    for (int unit : {1, 2}) {
        SCOPED_TRACE(unit);
        const std::string number = std::to_string(unit);
        writeFits(folder / ("jvd" + number + ".fits"), {imagerEvents(unit, rows)});
        // Both terms have a shift and a twist, with different frequencies, so that the offsets
        // change from second to second.
        const ProgramResult simulation = run({"typemotion=3", "freq1=0.1", "freq2=0.03", "xamp1=1",
                                              "yamp1=1", "ramp1=2", "xamp2=-1", "ramp2=1"});
        ASSERT_EQ(simulation.status, 0) << simulation.err;
        // vonk2det reads the two camera files just written and derives from them the offsets that
        // correct this unit's events.
        const ProgramResult offsets =
            runProgram("vonk2det", folder.path(),
                       {"instrume=" + number, "infile1=camera1.fits", "infile2=camera2.fits",
                        "outfile=!offsets.fits", "vonk1teldef=vonk1.teldef",
                        "vonk2teldef=vonk2.teldef", "jvdteldef=jvd" + number + ".teldef"});
        ASSERT_EQ(offsets.status, 0) << offsets.err;

        const auto offset = [&](const char* column) {
            return readColumn(folder / "offsets.fits", "VONK_OFFSETS", column);
        };
        const auto deltaX = offset("DELTARAWX"), deltaY = offset("DELTARAWY");
        const auto cosine = offset("COSANGLE"), sine = offset("SINANGLE");
        const auto rawX = events(unit, "RAWX"), rawY = events(unit, "RAWY");
        const auto actX = events(unit, "ACTX"), actY = events(unit, "ACTY");
        double furthest = 0;
        for (size_t i = 0; i < rows.size(); ++i) {
            // Each event has to stay on the detector, as a null position couldn't be led back.
            ASSERT_NE(rawX[i], nullRaw);
            // For event 7, i / 5 is 1 and the bin is 5, the sample at 101 s, which is that event's
            // time. This relies on the offsets having one row per camera sample and on steps of
            // one second from 100 on.
            const size_t bin = 5 * (i / 5);  // the first of each second's five samples
            // 64.5 is the middle of RAW pixels 1 to 128; 128.5 below is the same point in ACT
            // pixels, which are 64 higher.
            const double x = rawX[i] + deltaX[bin] - 64.5, y = rawY[i] + deltaY[bin] - 64.5;
            // The event is spread by up to half a pixel within its ACT pixel, and its RAW position
            // is rounded by up to half a pixel. The little above 1 leaves room for the rounding of
            // the camera readings.
            EXPECT_NEAR(cosine[bin] * x - sine[bin] * y + 128.5, actX[i], 1.1) << i;
            EXPECT_NEAR(sine[bin] * x + cosine[bin] * y + 128.5, actY[i], 1.1) << i;
            furthest = std::max(furthest, std::hypot(deltaX[bin], deltaY[bin]));
        }
        // Makes sure that there was a motion to undo; with a bench at rest the comparisons above
        // would prove little.
        EXPECT_GT(furthest, 5);
    }
}

TEST_F(VonksimTest, WritesFiveSamplesAStep) {
    // The files overlap from 100.7 to 102 only. The steps have to begin at the whole second
    // before, 100, and must ignore the first file's later stop.
    writeFits(folder / "jvd1.fits",
              {imagerEvents(1, {{}}).key("TSTART", 100.7).key("TSTOP", 110.0)});
    writeFits(folder / "jvd2.fits",
              {imagerEvents(2, {{}}).key("TSTART", 50.0).key("TSTOP", 102.0)});
    // Frequency 0 keeps the cosine at 1, so the bench stands still at 20 mm in x and 1 mm in y.
    const ProgramResult result = run({"freq1=0", "xamp1=20", "yamp1=1", "ramp1=0"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::vector<double> times = camera(1, "TIME");
    EXPECT_THAT(std::vector(times.begin(), times.begin() + 6),
                ElementsAre(100, 100.203125, 100.40625, 100.609375, 100.8125, 101));
    // Four steps of five samples, at 100, 101, 102 and 103: writeStreams goes on for one interval
    // past the stop.
    EXPECT_EQ(times.size(), 20);
    EXPECT_EQ(times[15], 103);
    EXPECT_EQ(camera(2, "TIME"), times);
    // 20 mm are beyond what a camera can tell; VONK1 has them on its y axis.
    EXPECT_THAT(camera(1, "Y_RAW"), Each(nullReading));
    // Null as well, although this coordinate alone would be in range: StreamWriter drops the raw
    // pair as a whole.
    EXPECT_THAT(camera(1, "X_RAW"), Each(nullReading));
    // X isn't made null and keeps the reading. VONK1 measures -y there, so 1 mm becomes -1000.
    EXPECT_THAT(camera(1, "X"), Each(-1000));
    EXPECT_THAT(camera(2, "X"), Each(20000));
    EXPECT_THAT(camera(2, "PROC_STATUS"), Each(0));
    EXPECT_EQ(readKey(folder / "camera2.fits", "VONK_DATA", "INSTRUME"), "VONK2");
    EXPECT_EQ(readKey(folder / "camera2.fits", "VONK_DATA", "TELESCOP"), "QORVAN");
}

TEST_F(VonksimTest, LeavesIncompleteEventsWithoutPosition) {
    // The first event is complete. Three lack one value each, and the last two lie on either side
    // of the detector's edge.
    writeFits(folder / "jvd1.fits", {imagerEvents(1, {{},
                                                      {{"TIME", null}},
                                                      {{"ACTX", null}},
                                                      {{"ACTY", null}},
                                                      {{"ACTX", 64}},
                                                      {{"ACTX", 65}}})});
    ASSERT_EQ(run({"typemotion=0"}).status, 0);
    // ACT 65 is the first column on the detector and becomes RAW 1, while 64 falls just outside.
    // The nulls in between must not disturb the rows after them.
    EXPECT_THAT(events(1, "RAWX"), ElementsAre(64, nullRaw, nullRaw, nullRaw, nullRaw, 1));
    EXPECT_THAT(events(1, "RAWY"), ElementsAre(64, nullRaw, nullRaw, nullRaw, nullRaw, 64));
    // The input has no RAW columns, so they are inserted, RAWX before ACTX and RAWY right behind
    // it.
    EXPECT_THAT(columnNames(folder / "moved1.fits", "EVENTS"),
                ElementsAre("TIME", "RAWX", "RAWY", "ACTX", "ACTY"));
}

TEST_F(VonksimTest, ChoosesTheUnitsByTheirFiles) {
    // The instrument is in lower case here, which has to count as JVD1 all the same.
    writeFits(folder / "other1.fits", {imagerEvents(1, {{}}).key("INSTRUME", "jvd1")});
    writeFits(folder / "other2.fits", {imagerEvents(2, {{}})});
    // Of two files for one unit, the one in that unit's own place is kept: other1.fits is dropped
    // from the second place and other2.fits from the first. Swapped files are both processed in
    // the places where they were given, with no more than a warning.
    const struct {
        const char *name, *infile1, *infile2;
        bool has1, has2;
        const char* notice;
    } cases[] = {
        {"both", "jvd1.fits", "jvd2.fits", true, true, "Processing jvd 2"},
        {"the second alone", "none", "jvd2.fits", false, true, "Only one JVD input file"},
        {"JVD1 twice", "jvd1.fits", "other1.fits", true, false, "Only one JVD input file"},
        {"JVD2 twice", "other2.fits", "jvd2.fits", false, true, "Only one JVD input file"},
        {"swapped", "jvd2.fits", "jvd1.fits", true, true,
         "INSTRUME = 'JVD2' in file jvd2.fits, but this file was expected to have data from JVD1."},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        // Outputs of the case before would otherwise make exists true for a unit that took no
        // part.
        std::filesystem::remove(folder / "moved1.fits");
        std::filesystem::remove(folder / "moved2.fits");
        const ProgramResult result =
            run({std::string("infile1=") + test.infile1, std::string("infile2=") + test.infile2});
        EXPECT_EQ(result.status, 0) << result.err;
        EXPECT_EQ(exists("moved1.fits"), test.has1);
        EXPECT_EQ(exists("moved2.fits"), test.has2);
        // The camera files don't depend on which units take part.
        EXPECT_TRUE(exists("camera1.fits") && exists("camera2.fits"));
        EXPECT_THAT(result.out + result.err, HasSubstr(test.notice));
    }
}

TEST_F(VonksimTest, RepeatsARunWithTheSameSeed) {
    const auto readings = [this](const std::string& seed) {
        // Without a random error the readings would be the same for each seed, and the comparison
        // with seed 8 would fail.
        EXPECT_EQ(run({"randerr=0.1", "seed=" + seed}).status, 0);
        return camera(1, "X");
    };
    const std::vector<double> first = readings("7.8");
    // Just the whole part of the seed counts.
    EXPECT_EQ(readings("7"), first);
    EXPECT_NE(readings("8"), first);
    // -0.5 is cut to 0, which stands for the stop time, 110 in the default events.
    EXPECT_EQ(readings("-0.5"), readings("110"));  // the stop time
}

TEST_F(VonksimTest, HasAConstantErrorBySinerr) {
    // With freqerr at 0 the sine is 0, so consterr, the amplitude of the sinusoidal error, has no
    // effect. What is left is sinerr, which acts as the constant part: 0.0205 mm reads 20.
    ASSERT_EQ(run({"typemotion=0", "consterr=0.1", "sinerr=0.0205", "freqerr=0"}).status, 0);
    EXPECT_THAT(camera(1, "Y"), Each(20));
    EXPECT_THAT(camera(2, "X"), Each(20));
}

TEST_F(VonksimTest, SaysWhatIsWrong) {
    writeFits(folder / "ccd.fits", {imagerEvents(1, {{}}).key("INSTRUME", "ZRP")});
    writeFits(folder / "empty.fits", {imagerEvents(1, {})});
    // A different reference day means that equal numbers in the two files are different times.
    writeFits(folder / "later.fits", {imagerEvents(2, {{}}).key("MJDREFI", 56659)});
    // Has ACTX but not ACTY, so the first column check passes and the second has to fail.
    writeFits(folder / "noact.fits",
              {FitsTable("EVENTS", {{"ACTX", "1I"}}).key("INSTRUME", "JVD1").row({1})});
    writeFits(folder / "nopixel.teldef", {cameraDefinition(1).key("PIX_SIZE", 0.0)});
    FitsTable imager = imagerDefinition(1)[0];
    // Changed before the two definitions below are made, so that both get these values.
    imager.key("OPTCOORD", "DET").key("RANDSYS", "DET").key("RANDSCAL", "DET");
    // Built on a copy, so that its coordinate list doesn't get into rawlast.teldef. It goes
    // straight from ACT to DET and has no RAW.
    writeFits(folder / "noraw.teldef", {FitsTable(imager)
                                            .key("NCOORDS", 2)
                                            .key("COORD0", "ACT")
                                            .key("COORD1", "DET")
                                            .key("STEP0", "BASIC")});
    // Here RAW is the last system, with nothing after it.
    writeFits(folder / "rawlast.teldef", {imager.key("NCOORDS", 2)
                                              .key("COORD0", "DET")
                                              .key("COORD1", "RAW")
                                              .key("STEP0", "SKYATT")});
    // Under this name the definition collides with the first camera output of the root "vonk".
    std::filesystem::copy(folder / "vonk1.teldef", folder / "vonk1.fits");
    // Each case changes as little as it can from the working set of the fixture, so that the error
    // must come from that change.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile1=none", "infile2=NONE"}, "No input JVD files."},
        {{"infile2=jvd1.fits"}, "JVD FITS input files are the same."},
        {{"infile1=ccd.fits"}, "INSTRUME keyword in inputfile should be JVD1 or JVD2, not ZRP."},
        {{"infile1=empty.fits"}, "empty.fits"},
        {{"infile2=later.fits"}, "times in later.fits and the other input"},
        {{"infile1=noact.fits"}, "FITS file lacks ACTY column"},
        {{"jvd2teldef=none"}, "No input JVD2 TelDef file."},
        {{"deltatvonk=0"}, "deltatvonk must be positive"},
        {{"deltatvonk=1e-9"}, "deltatvonk from TSTART to TSTOP would take"},
        {{"vonk1teldef=nopixel.teldef"}, "Invalid VONK pixel size."},
        {{"jvd1teldef=rawlast.teldef"}, "No coordinate system follows RAW in JVD TelDef file."},
        {{"jvd1teldef=noraw.teldef"}, "Cannot find RAW coordinate system in JVD TelDef file."},
        {{"vonk1teldef=vonk1.fits", "outrootvonk=vonk"},
         "vonk1.fits is named by the parameter vonk1teldef"},
        {{"outrootvonk=moved"}, "moved1.fits is named for two outputs"},
        {{"outrootjvd=jvd"}, "jvd1.fits is named by the parameter infile1"},
    };
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        // Some of these failures, such as different epochs or too many steps, are found after the
        // event files have been copied. Even then no output may be left behind, which also gives
        // the next case a clean start.
        EXPECT_FALSE(exists("moved1.fits") || exists("camera1.fits")) << message;
    }
}
