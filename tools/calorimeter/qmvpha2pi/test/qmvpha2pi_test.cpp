/*
 * Runs the whole tool on small FITS files in a test folder and checks the columns, keywords and
 * messages that come out. The fixture writes a gain, an event and a drift file before each test; a
 * test replaces those it needs otherwise and passes run() only the parameters that differ from the
 * defaults. One test first runs qmvgain to make the drift file, so that the two tools are checked
 * together.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <gmock/gmock.h>
#include <numeric>

#include "../../gaingroups/test/lineevents.h"
#include "testdata/calorimetercalibration.h"
#include "testdata/calorimeterevents.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsNan;

namespace {

using Values = std::vector<double>;
// What the PI column holds for an event without a channel.
constexpr double noPI = -1;

// The cells of a row are TIME, PIXEL, TEMP_FIT and TEMP_AVE, in this order. TEMPIDX is the gain
// temperature that the tool takes for UPI when tempidx is negative.
FitsTable driftTable(const char* calibration, const std::vector<std::vector<Cell>>& rows) {
    FitsTable table(
        "Drift_energy",
        {{"TIME", "1D", "s"}, {"PIXEL", "1I"}, {"TEMP_FIT", "1D", "K"}, {"TEMP_AVE", "1D", "K"}});
    table.key("CALTYPE", calibration).key("TEMPIDX", 2);
    for (const auto& row : rows) table.row(row);
    return table;
}

class Qmvpha2piTest : public ToolTest {
protected:
    // The "!" lets a run replace the output of an earlier one, which tests with several runs need.
    // Without random numbers the energies can be compared closely, and writetemp adds the TEMP
    // column.
    Qmvpha2piTest()
        : ToolTest("qmvpha2pi", {"infile=events.fits", "outfile=!out.fits", "driftfile=drift.fits",
                                 "gainfile=gain.fits", "randomize=no", "writetemp=yes"}) {}
    void SetUp() override {
        writeFits(folder / "gain.fits", calorimeterGain());
        writeFits(folder / "events.fits", {calorimeterEvents({{}})});
        // The fitted temperature rises by 0.002 K in 1000 s while the average stays the same, so
        // results show which of the two was used. Pixels other than 0 have no drift.
        writeDrift("FE55", {{1000, 0, 0.0490, 0.0500}, {2000, 0, 0.0510, 0.0500}});
    }

    // Replaces the drift file, so a test can call it before each of its runs.
    void writeDrift(const char* calibration, const std::vector<std::vector<Cell>>& rows) {
        writeFits(folder / "drift.fits", {driftTable(calibration, rows)});
    }

    Values output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

}  // namespace

// Each row spoils or changes one thing in an ordinary event, and the expected values show how far
// the tool still gets. UPI survives a missing drift temperature, but not a missing time, height or
// pixel.
TEST_F(Qmvpha2piTest, GivesEachEventWhatItsRowAllows) {
    // NaN is how a null energy or temperature is read back.
    const double pha = 12000, none = NAN;
    const struct {
        const char* kind;
        EventValues event;
        double upi, epi, temperature;
        double pi;
    } cases[] = {
        {"ordinary", {}, 6000, 6000, 0.050, 12000},
        {"later", {{"TIME", 1600}}, 6000, pha * evPerChannel(0.0502), 0.0502, 11976},
        {"medium resolution", {{"ITYPE", 2}}, 6010, 6010, 0.050, 12020},
        {"baseline of no height", {{"ITYPE", 5}, {"PHA", 0}}, 0, 0, 0.050, 0},
        {"too high", {{"PHA", 40000}}, 20000, 20000, 0.050, 32767},
        {"pixel without drift", {{"PIXEL", 1}}, 6000, none, none, noPI},
        {"far from the drift", {{"TIME", 2601}}, 6000, none, none, noPI},
        {"no time", {{"TIME", null}}, none, none, none, noPI},
        {"no height", {{"PHA", null}}, none, none, none, noPI},
        {"no pixel", {{"PIXEL", null}}, none, none, none, noPI},
        {"bad", {{"PROC_STATUS", bitCell(32, {1})}}, none, none, none, noPI},
    };
    // The events are written in the order of the cases, so that row i of the output belongs to
    // case i.
    std::vector<EventValues> events;
    for (const auto& row : cases) events.push_back(row.event);
    writeFits(folder / "events.fits", {calorimeterEvents(events)});
    // The last drift row is at 2000 s, so the event at 2601 s is 601 s away and just over this
    // limit.
    const ProgramResult result = run({"gapdt=600"});
    ASSERT_EQ(result.status, 0) << result.err;
    // At 1600 s the temperature is 0.0490 + 0.6 * 0.002 = 0.0502 K. A height of 40000 means 20000
    // eV, which would be channel 40000 and is held at 32767.
    const Values upi = output("UPI"), epi = output("EPI"), epi2 = output("EPI2"), pi = output("PI"),
                 temperature = output("TEMP");
    // Lets NaN match NaN, which an ordinary comparison never does.
    const auto is = [](double value) { return testing::NanSensitiveDoubleNear(value, 1e-6); };
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_THAT(upi[i], is(cases[i].upi)) << cases[i].kind;
        EXPECT_THAT(epi[i], is(cases[i].epi)) << cases[i].kind;
        // Without secondary pulse heights the secondary energy is a copy of EPI.
        EXPECT_THAT(epi2[i], is(cases[i].epi)) << cases[i].kind;
        EXPECT_THAT(temperature[i], is(cases[i].temperature)) << cases[i].kind;
        EXPECT_EQ(pi[i], cases[i].pi) << cases[i].kind;
    }
    // Counts the event of pixel 1 and the one with a null pixel.
    EXPECT_THAT(result.out, HasSubstr("PIXEL not in drift file:    2\n"));
    EXPECT_THAT(result.err, HasSubstr("drift.fits has nothing for pixel 1, whose"));
    // The null pixel is counted but brings no warning, so the one for pixel 1 is the only line.
    EXPECT_EQ(std::ranges::count(result.err, '\n'), 1) << result.err;
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "QMVPISEC"), "0");
}

// The two tables differ only in where they stop: 900 must bring the warning, 1100 must not. It is
// no error, so the status is 0 either way.
TEST_F(Qmvpha2piTest, WarnsOfADriftTableOfAnotherTime) {
    const auto warns = [&](double start, double stop) {
        writeFits(
            folder / "drift.fits",
            {driftTable("FE55", {{start, 0, 0.05, 0.05}}).key("TSTART", start).key("TSTOP", stop)});
        const ProgramResult result = run();
        EXPECT_EQ(result.status, 0) << result.err;
        return result.err.find("drift.fits is of another time than the events") !=
               std::string::npos;
    };
    EXPECT_TRUE(warns(100, 900));
    EXPECT_FALSE(warns(100, 1100));
}

// Events of a 6000 eV line are made at two temperatures, qmvgain finds the temperatures from them,
// and the tool must then bring the line back to 6000 eV at both.
TEST_F(Qmvpha2piTest, FollowsADriftTableByQmvgain) {
    // The detector warms up between two stretches of a calibration line.
    writeFits(folder / "lines.fits",
              {FitsTable("LINE", {{"ENERGY", "1D"}, {"WIDTH", "1D"}, {"INTENSITY", "1D"}})
                   .row({6000, 0, 1})});
    std::vector<EventValues> events;
    double time = 1000;
    // Each stretch has 250 events, one a second from 1001 on. The heights are those that 6000 eV
    // has at the temperature, rounded as a detector would give whole numbers.
    for (const double temperature : {0.0497, 0.0504})
        for (const double pha : gaussianLine(250, 6000 / evPerChannel(temperature), 4))
            events.push_back({{"TIME", ++time}, {"PIXEL", 12}, {"PHA", std::round(pha)}});
    writeFits(folder / "events.fits", {calorimeterEvents(events)});
    // Writes over the drift file of the fixture, which the runs below then read.
    const ProgramResult gain =
        runProgram("qmvgain", folder.path(),
                   {"infile=events.fits", "outfile=!drift.fits", "gainfile=gain.fits",
                    "linefitfile=lines.fits", "linetocorrect=LINE", "fitwidth=no",
                    "background=NONE", "maxdshift=100", "extraspread=100"});
    ASSERT_EQ(gain.status, 0) << gain.err;
    // The second name is in mixed case to show that case doesn't matter.
    for (const char* method : {"method=fit", "method=Average"}) {
        const ProgramResult result = run({method});
        ASSERT_EQ(result.status, 0) << result.err;
        const Values epi = output("EPI"), temperature = output("TEMP");
        // Until the middle of the first stretch, and from that of the second, nothing changes.
        EXPECT_NEAR(temperature[50], 0.0497, 2e-6);
        // Event 450 comes after the middle of the second stretch, which is near event 375.
        EXPECT_NEAR(temperature[450], 0.0504, 2e-6);
        // 120 events end just short of the middle of a stretch, at 125, so the changing
        // temperatures between the two middles stay out of both means.
        EXPECT_NEAR(std::accumulate(epi.begin(), epi.begin() + 120, 0.0) / 120, 6000, 0.3);
        EXPECT_NEAR(std::accumulate(epi.end() - 120, epi.end(), 0.0) / 120, 6000, 0.3);
    }
}

// Pixel 3 has no drift of its own, 12 is the calibration pixel and 36 is one past the last pixel.
// The same drift rows are used with two kinds of calibration.
TEST_F(Qmvpha2piTest, ScalesWhatTheCalibrationPixelStandsFor) {
    writeFits(folder / "events.fits",
              {calorimeterEvents({{{"PIXEL", 3}}, {{"PIXEL", 12}}, {{"PIXEL", 36}}})});
    // The rows of pixel 12 with a null time or temperature must be skipped. Pixel 0 has another
    // temperature, which would show in the energies if it were used by mistake.
    const std::vector<std::vector<Cell>> drift = {
        {1000, 0, 0.0510, 0}, {null, 12, 0.0510, 0}, {1000, 12, null, 0}, {1000, 12, 0.0500, 0}};
    // Without a column M, the factors apply to the grades in scalegrade, and the events here are
    // of grade 0.
    FitsTable scales("PIX12GAINCOR", {{"PIXEL", "1I"}, {"HP", "1D"}});
    writeFits(folder / "scales.fits", {scales.row({3, 1.01}).row({12, 1})});
    // The parameters below name neither file directly, so both must be found through this
    // database.
    const auto database =
        writeCalibrationDatabase(folder.path(), {{"scales.fits", "QORVAN", "QMV", "PIX12GAINCOR"},
                                                 {"gain.fits", "QORVAN", "QMV", "GAINPIX"}});
    const std::vector<std::string> scaling = {"scaleepi=yes", "scalefile=QUIRN", "gainfile=QUIRN",
                                              "scalegrade=0,3"};
    // PulseCalibrator compares with CAL-PIX in capitals, so this also checks that the tool accepts
    // lower case.
    writeDrift("cal-pix", drift);
    ProgramResult result = run(scaling, database);
    ASSERT_EQ(result.status, 0) << result.err;
    // Pixel 3 takes the temperature of pixel 12 and its own factor: 6000 * 1.01 = 6060 eV. Pixel
    // 36 stays null, because the calibration pixel serves only valid pixels.
    EXPECT_THAT(output("EPI"),
                ElementsAre(DoubleNear(6060, 1e-6), DoubleNear(6000, 1e-6), IsNan()));
    EXPECT_THAT(result.out, HasSubstr("PIXEL not in drift file:    1\n"));

    // With this type each pixel needs its own drift. Pixel 3 loses its energy, and scaling is
    // turned off.
    writeDrift("FE55", drift);
    result = run(scaling, database);
    EXPECT_THAT(result.out, HasSubstr("Resetting scaleepi=no"));
    EXPECT_THAT(output("EPI"), ElementsAre(IsNan(), DoubleNear(6000, 1e-6), IsNan()));

    writeDrift("CAL-PIX", drift);
    // Adds a third row to the two valid ones; one bad pixel number is enough to refuse the file.
    writeFits(folder / "scales.fits", {scales.row({36, 1})});
    EXPECT_THAT(run(scaling, database).err, HasSubstr("invalid pixel number: 36"));
}

// EPI must still come from PHA, while EPISEC and PI follow the other column: a height of 100 means
// 50 eV and channel 100.
TEST_F(Qmvpha2piTest, TakesChannelsFromSecondaryPulseHeights) {
    // RISE_TIME stands in for the corrected pulse heights.
    writeFits(folder / "events.fits", {calorimeterEvents({{{"RISE_TIME", 100}}})});
    ASSERT_EQ(run({"secphacol=RISE_TIME", "addepicol=EPISEC"}).status, 0);
    EXPECT_THAT(output("EPI"), ElementsAre(DoubleNear(6000, 1e-6)));
    EXPECT_THAT(output("EPISEC"), ElementsAre(DoubleNear(50, 1e-6)));
    EXPECT_THAT(output("PI"), ElementsAre(100));
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "QMVPISEC"), "1");
}

// 6000 eV falls into channel 1 + (6000 - 100) / 10 = 591. The ordinary PI column is there as well
// but has no channel.
TEST_F(Qmvpha2piTest, WritesTheExtendedRangeBesideTheOrdinaryOne) {
    const std::vector<std::string> extended = {"extended=yes", "offset=100", "binwidth=10",
                                               "tlmax=1000"};
    ASSERT_EQ(run(extended).status, 0);
    const std::string file = folder / "out.fits";
    EXPECT_THAT(output("UPIE"), ElementsAre(6000));
    EXPECT_THAT(output("EPIE"), ElementsAre(DoubleNear(6000, 1e-6)));
    EXPECT_THAT(output("PIE"), ElementsAre(591));
    EXPECT_THAT(output("PI"), ElementsAre(noPI));
    const std::vector<std::string> columns = columnNames(file, "EVENTS");
    EXPECT_THAT(columns, testing::IsSupersetOf({"EPI2", "TEMP"}));
    // FITS counts columns from 1, and the keywords about a column end in its number.
    const std::string number =
        std::to_string(std::ranges::find(columns, "PIE") - columns.begin() + 1);
    // The range reaches as far below zero as above it, and null is one below the lowest channel,
    // so that no channel can be taken for it.
    EXPECT_EQ(readKey(file, "EVENTS", "TLMIN" + number), "-1000");
    EXPECT_EQ(readKey(file, "EVENTS", "TLMAX" + number), "1000");
    EXPECT_EQ(readKey(file, "EVENTS", "TNULL" + number), "-1001");
    EXPECT_EQ(std::stod(*readKey(file, "EVENTS", "PIEOFFST")), 100);
    EXPECT_EQ(std::stod(*readKey(file, "EVENTS", "PIEWIDTH")), 10);

    // With UPI alone, neither drift nor channels matter.
    ASSERT_EQ(run({"extended=yes", "calcpi=no", "tlmax=0", "driftfile=none.fits"}).status, 0);
    // That run succeeds though its drift file doesn't exist and tlmax=0 is refused when PI is
    // asked for.
    EXPECT_THAT(output("UPIE"), ElementsAre(6000));
    EXPECT_THAT(columnNames(file, "EVENTS"), testing::Not(testing::Contains("PIE")));
}

// The second run replaces the first one's output, so its values are kept for the comparison.
TEST_F(Qmvpha2piTest, RepeatsARunWithItsSeed) {
    const std::vector<std::string> seeded = {"randomize=yes", "seed=5"};
    ASSERT_EQ(run(seeded).status, 0);
    const Values first = output("EPI");
    ASSERT_EQ(run(seeded).status, 0);
    EXPECT_EQ(output("EPI"), first);
    // Without randomizing, the energy would be 6000 and the two runs would agree whatever the
    // seed.
    EXPECT_NE(first[0], 6000);
}

// A missing coefficient matters only if an event needs it: pixel 7 has no event and passes, pixel
// 0 has one and is refused.
TEST_F(Qmvpha2piTest, RefusesAGapInTheGainOfAnEvent) {
    // Starts from the three ordinary tables each time and adds a fourth with NaN for one pixel. M
    // and L are all zero, which does no harm as the event is of grade 0.
    const auto runWithGap = [&](int gap) {
        std::vector<FitsTable> tables = calorimeterGain();
        FitsTable table("GAIN", {{"PIXEL", "1I"}, {"H", "3D"}, {"M", "3D"}, {"L", "3D"}});
        for (int pixel = 0; pixel < 36; ++pixel)
            table.row({pixel, Values{0, 0.5, pixel == gap ? NAN : 0}, Values(3), Values(3)});
        tables.push_back(table.key("TEMP", 0.048));
        writeFits(folder / "gain.fits", tables);
        // Makes the tool use the added table too.
        return run({"ntemp=4"});
    };
    EXPECT_EQ(runWithGap(7).status, 0);
    EXPECT_THAT(runWithGap(0).err,
                HasSubstr("gain.fits has no gain for pixel 0 and grade 0 in its table 4"));
}

// Each case changes a few parameters of a run that would otherwise succeed, and expects a message
// that names the trouble. The files written first each have one thing wrong.
TEST_F(Qmvpha2piTest, SaysWhatIsWrong) {
    writeFits(folder / "antico.fits", {anticoEvents({{}})});
    writeFits(folder / "empty.fits", {calorimeterEvents({})});
    writeFits(folder / "untimed.fits", {calorimeterEvents({{{"TIME", null}}, {{"TIME", null}}})});
    // Two gain temperatures are one too few; ntemp=2 reaches the same limit with the full file.
    writeFits(folder / "two.fits", {calorimeterGain()[0], calorimeterGain()[1]});
    // There are three gain temperatures, so index 4 has no table. It must be refused even with
    // calcupi=no.
    writeFits(folder / "index.fits",
              {driftTable("FE55", {{1000, 0, 0.05, 0.05}}).key("TEMPIDX", 4)});
    // Pixels run from 0 to 35.
    writeFits(folder / "pixel.fits", {driftTable("FE55", {{1000, 36, 0.05, 0.05}})});
    // The second row goes back by one second within the same pixel.
    writeFits(folder / "order.fits",
              {driftTable("FE55", {{1000, 0, 0.05, 0.05}, {999, 0, 0.05, 0.05}})});
    // An outfile that is also an input must be refused, since the "!" would let the tool overwrite
    // it. tempidx=-1 can't be used with calcpi=no, when no drift table gives the index.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"calcupi=no", "calcpi=no"}, "calcupi and calcpi both false; nothing to do!"},
        {{"scaleepi=yes", "scalegrade=8"}, "Invalid grade: 8; expecting number in range 0 to 7"},
        {{"scaleepi=yes", "scalegrade=nan"}, "scalegrade: 'nan' is no number"},
        {{"scaleepi=yes", "scalegrade=0,a"}, "Invalid grade: a; expecting an integer"},
        {{"method=OTHER"}, "must be FIT or AVERAGE"},
        {{"infile=antico.fits"}, "input file is not QMV PIXEL file"},
        {{"infile=empty.fits"}, "empty.fits"},
        {{"infile=untimed.fits"}, "no row of untimed.fits has a TIME"},
        {{"outfile=!gain.fits"}, "gain.fits is named by the parameters"},
        {{"outfile=!drift.fits"}, "drift.fits is named by the parameters"},
        {{"secphacol=PHA2"}, "missing column given by secphacol parameter: PHA2"},
        {{"extended=yes", "tlmax=0"}, "tlmax parameter must be positive"},
        {{"extended=yes", "binwidth=0"}, "binwidth parameter must be positive"},
        {{"tempidx=4"}, "must be smaller than the number of gain temperatures (3)"},
        {{"tempidx=0"}, "invalid gain temperature index (0); must be greater than zero"},
        {{"tempidx=-1", "calcpi=no"}, "index (-1); must be greater than zero"},
        {{"tempidx=-1", "driftfile=index.fits"}, "invalid gain temperature index (4)"},
        {{"calcupi=no", "driftfile=index.fits"}, "invalid gain temperature index (4)"},
        {{"driftfile=pixel.fits"}, "invalid pixel number: 36"},
        {{"driftfile=order.fits"}, "row 2: the rows of pixel 0 are not in the order of TIME"},
        {{"addepicol="}, "addepicol parameter is empty"},
        {{"gainfile=two.fits"}, "at least three gain temperatures, not 2"},
        {{"ntemp=2"}, "at least three gain temperatures, not 2"},
        {{"itypecol=GRADE"}, "GRADE"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // Checked once at the end, so it shows that none of the failed runs left an output file.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
}
