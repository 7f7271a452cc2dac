/*
 * Runs the whole tool on small FITS files and compares the channels, the log and the error
 * messages. SetUp writes one default event and a default gain; the tests replace the files or
 * parameters they are about and read the columns back from out.fits. The default event has a
 * height of 900 above a pedestal of 100.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testdata/calorimetercalibration.h"
#include "testdata/calorimeterevents.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::HasSubstr;

namespace {

// What a null channel reads as, and the TLMAX of both columns in the test events.
constexpr int none = -9999, highest = 12200;

class QmvanticopiTest : public ToolTest {
protected:
    QmvanticopiTest()
        : ToolTest("qmvanticopi", {"infile=events.fits", "outfile=!out.fits",
                                   "gainantfile=gain.fits", "randomize=no", "chatter=3"}) {}
    void SetUp() override {
        writeFits(folder / "events.fits", {anticoEvents({{}})});
        writeFits(folder / "gain.fits", {anticoGain()});
    }

    std::vector<double> output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

}  // namespace

// The default gain has 0.01 per unit for board A and 0.02 for board B, so a height of 900 has
// energies of 9 and 18 and channels 18 and 36. A height of 50 has exactly 0.5, where channel 1
// starts. At -1 the energy is -0.01 and the channel floor(-0.02) = -1, so PHA and PI both go to
// highest.
TEST_F(QmvanticopiTest, GivesEachEventItsChannels) {
    const auto bad = bitCell(32, {1});
    const struct {
        const char* kind;
        EventValues event;
        int pha, pi;
    } cases[] = {
        {"board A", {}, 900, 18},
        {"board A's second processor", {{"ZJP_ID", 1}}, 900, 18},
        {"board B", {{"ZJP_ID", 2}}, 900, 36},
        {"unknown processor", {{"ZJP_ID", 5}}, 900, 36},
        {"start of the first channel", {{"ADC_SAMPLE_MAX", 150}}, 50, 1},
        {"below it", {{"ADC_SAMPLE_MAX", 149}}, 49, 0},
        {"negative height", {{"ADC_SAMPLE_MAX", 99}}, highest, highest},
        {"too high, with its own energy", {{"ADC_SAMPLE_MAX", 20100}}, highest, 400},
        {"damaged", {{"ADC_SAMPLE_MAX", 1LL << 40}}, highest, highest},
        {"lost", {{"FLG_EVENT_LOST", 1}}, none, none},
        {"without a pedestal", {{"ADC_SAMPLE_PEDESTAL", null}}, none, none},
        {"bad and lost", {{"FLG_EVENT_LOST", 1}, {"PROC_STATUS", bad}}, none, none},
        {"of no processor", {{"ZJP_ID", null}}, none, none},
    };
    std::vector<EventValues> events;
    for (const auto& row : cases) events.push_back(row.event);
    writeFits(folder / "events.fits", {anticoEvents(events)});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    const std::vector<double> pha = output("PHA"), pi = output("PI");
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(pha[i], cases[i].pha) << cases[i].kind;
        EXPECT_EQ(pi[i], cases[i].pi) << cases[i].kind;
    }
    // Rows 1 to 9 are assigned. PHA is outside in rows 7, 8 and 9, but PI only in 7 and 9, as the
    // energy of row 8 has a valid channel. Rows 11 and 13 appear in the total alone, and row 12
    // counts as bad, not as lost.
    for (const char* line :
         {"Row 7: PHA value of -1 out-of-range; setting to TLMAX = 12200\n",
          "Row 12: bad PROC_STATUS; setting PHA/PI = NULL\n", "bad PROC_STATUS:       1\n",
          "flagged as lost:            1\n", "PHA/PI assigned:       9\n",
          "PHA values out-of-range: 3\n", "PI values out-of-range:  2\n"})
        EXPECT_THAT(result.out, HasSubstr(line));
}

TEST_F(QmvanticopiTest, TakesTheLastGainOfABoard) {
    FitsTable gain("GAIN", {{"ZJP_ID", "1J"}, {"COEF0", "1D"}, {"COEF1", "1D"}, {"COEF2", "1D"}});
    // Processors 0 and 1 share board A, where the row of 1 comes last and wins. Board B takes the
    // row of 3, and the row of 5 must not touch it.
    gain.key("NCOEFF", 3).row({0, 7, 0, 0}).row({1, 2, 0.01, 1e-5});
    gain.row({3, 1, 0, 0}).row({5, 9, 0, 0});
    writeFits(folder / "gain.fits", {gain});
    // The heights are 900, 900 and 32667. The first has channel floor(38.2) = 38; the last has an
    // energy of 11000, whose channel 22000 is above highest.
    writeFits(folder / "events.fits",
              {anticoEvents({{}, {{"ZJP_ID", 2}}, {{"ADC_SAMPLE_MAX", 32767}}})});
    // Here the gain file is found through the calibration database and not by its name.
    const auto database =
        writeCalibrationDatabase(folder.path(), {{"gain.fits", "QORVAN", "QMV", "GAINANT"}});
    const ProgramResult result = run({"gainantfile=QUIRN"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    // 2 + 9 + 8.1; 1; 2 + 326.67 + 10671.33.
    EXPECT_THAT(output("PI"), testing::ElementsAre(38, 2, highest));
}

// A height of 50 lies on the lower edge of channel 1, so an offset below zero gives channel 0 and
// any other gives 1, while PHA must not change. The second run has the same seed and has to repeat
// the first.
TEST_F(QmvanticopiTest, SpreadsPulseHeightsAsTheSeedSays) {
    std::vector<EventValues> events(50, {{"ADC_SAMPLE_MAX", 150}});
    writeFits(folder / "events.fits", {anticoEvents(events)});
    const std::vector<std::string> seeded = {"randomize=yes", "seed=3"};
    ASSERT_EQ(run(seeded).status, 0);
    const std::vector<double> first = output("PI");
    EXPECT_THAT(first, testing::IsSupersetOf({0, 1}));
    EXPECT_THAT(output("PHA"), testing::Each(50));
    ASSERT_EQ(run(seeded).status, 0);
    EXPECT_EQ(output("PI"), first);
}

TEST_F(QmvanticopiTest, SaysWhatIsWrong) {
    writeFits(folder / "pixels.fits", {calorimeterEvents({{}})});
    writeFits(folder / "empty.fits", {anticoEvents({})});
    writeFits(folder / "norange.fits", {FitsTable("EVENTS", {{"PHA", "1J"}, {"PI", "1J"}})
                                            .key("DETNAM", "ANTICO")
                                            .key("DATE-OBS", "2016-03-01")
                                            .row({1, 1})});
    // NCOEFF promises one coefficient more than the table has columns for, so the message names
    // the absent COEF2.
    writeFits(folder / "more.fits", {anticoGain().key("NCOEFF", 3)});
    writeFits(folder / "negative.fits", {anticoGain().key("NCOEFF", -1)});
    FitsTable oneBoard("GAIN", {{"ZJP_ID", "1J"}, {"COEF0", "1D"}, {"COEF1", "1D"}});
    writeFits(folder / "oneboard.fits", {oneBoard.key("NCOEFF", 2).row({0, 0, 0.01})});
    // The NaN in the row of processor 1 replaces the good value of processor 0, so board A is
    // refused although board B is complete.
    writeFits(folder / "gap.fits", {oneBoard.row({1, 0, NAN}).row({2, 0, 0.02})});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=pixels.fits"}, "DETNAM is not ANTICO; aborting task"},
        {{"infile=empty.fits"}, "empty.fits"},
        {{"infile=norange.fits"}, "TLMIN/TLMAX undefined or illegal for PHA column"},
        {{"gainantfile=more.fits"}, "COEF2"},
        {{"gainantfile=negative.fits"}, "NCOEFF = -1"},
        {{"gainantfile=events.fits"}, "GAIN"},
        {{"gainantfile=oneboard.fits"},
         "oneboard.fits lacks gain coefficients of the processor board ZJP-B"},
        {{"gainantfile=gap.fits"}, "board ZJP-A"},
        {{"outfile=!gain.fits"}, "gain.fits is named by the parameters"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // initialize makes the copy before it checks the events and the gain, so this also shows that
    // a failed run leaves no copy behind.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
}
