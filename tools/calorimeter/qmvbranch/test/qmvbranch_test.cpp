/*
 * Runs the whole tool on small files and checks the tables and keywords that it writes. The
 * fixture puts a pixel map, a real and a simulated event file into the test's folder, and a test
 * changes only the parameters or files that matter to it. In out.fits, BRANCHEST holds what is
 * estimated from count rates and BRANCHCALC what is counted from events. A simulated file also
 * gets a graded copy, which one test feeds back as input.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <numeric>

#include "testdata/calorimetercalibration.h"
#include "testdata/calorimeterevents.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNan;

namespace {

constexpr int pixelCount = 36;

struct SkyEvent {
    double time;
    // Absolute positions: 109, 209 is 9 sky pixels from the axis in both directions, about half a
    // pixel of the detector.
    int x, y;
    bool isPiledUp = false;
};

/// Simulated events with the optical axis at X = 100, Y = 200 and 1000 PI channels each.
FitsTable skyEvents(const std::vector<SkyEvent>& events) {
    // The order of the columns matters: the keywords TCRPX3 and TCRPX4 below belong to the third
    // and fourth one, X and Y.
    FitsTable table("EVENTS", {{"TIME", "1D"},
                               {"PI", "1J"},
                               {"X", "1J"},
                               {"Y", "1J"},
                               {"PILEUP", "1I"},
                               {"SOURCE", "1J"}});
    table.key("TELESCOP", "QORVAN").key("INSTRUME", "QMV").key("EXPOSURE", 1000.0);
    table.key("PA_NOM", 0.0).key("TCRPX3", 100.0).key("TCRPX4", 200.0);
    for (const SkyEvent& event : events)
        table.row({event.time, 1000, event.x, event.y, event.isPiledUp, 7});
    // SOURCE is 7 throughout; the tool has no use for it, so it shows whether a copy keeps the
    // other columns.
    return table;
}

class QmvbranchTest : public ToolTest {
protected:
    // These hold unless a test names the parameter again. They give 350 * 100 = 35000 events, 10 a
    // second in each of the 35 pixels other than the calibration pixel, which has none at
    // calpixrate=0. The intervals are in milliseconds. The fixed seed makes the random results
    // repeatable.
    QmvbranchTest()
        : ToolTest("qmvbranch", {"infile=NONE", "outfile=!out.fits", "countrate=350",
                                 "exposure=100", "dtprimary=70", "dtmidhigh=70", "dtlowmid=17.5",
                                 "seed=1", "calpixrate=0", "chatter=3", "ctelpixfile=map.fits"}) {}
    void SetUp() override {
        writeFits(folder / "map.fits", {pixelMap()});
        // A single event with the default values.
        writeFits(folder / "real.fits", {calorimeterEvents({{}})});
        // Pixels 35, 18 and again 35.
        writeFits(folder / "sim.fits",
                  {skyEvents({{50, 109, 209}, {40, 91, 209, true}, {1, 109, 209}})});
    }

    std::vector<double> output(const std::string& table, const std::string& column) {
        return readColumn(folder / "out.fits", table, column);
    }
    // Needs a keyword with a number: an absent one or one without a value throws. Tests that
    // expect such keywords use readKey instead.
    double key(const std::string& table, const std::string& name) {
        return std::stod(readKey(folder / "out.fits", table, name).value());
    }
};

}  // namespace

TEST_F(QmvbranchTest, SimulatesASource) {
    // The lower-case spelling has to work like the NONE of the fixture.
    const ProgramResult result = run({"infile=none"});
    ASSERT_EQ(result.status, 0) << result.err;
    // Ten counts a second in each pixel: exp(-0.7) and exp(-0.175) are the chances of quiet ones.
    const std::pair<const char*, double> ratios[] = {{"BRANCHHP", 0.2466},
                                                     {"BRANCHMP", 0.1703},
                                                     {"BRANCHMS", 0.2878},
                                                     {"BRANCHLP", 0.0797},
                                                     {"BRANCHLS", 0.2156}};
    for (const auto& [name, ratio] : ratios) {
        EXPECT_NEAR(key("BRANCHEST", name), ratio, 0.0001) << name;
        // The counted ratios scatter, the estimated ones above don't, hence the wider tolerance.
        EXPECT_NEAR(key("BRANCHCALC", name), ratio, 0.01) << name;
    }
    EXPECT_EQ(readKey(folder / "out.fits", "BRANCHCALC", "FILETYPE"), "NONE");
    EXPECT_EQ(readKey(folder / "out.fits", "BRANCHEST", "FILETYPE"), std::nullopt);
    for (const char* table : {"BRANCHEST", "BRANCHCALC"}) {
        EXPECT_EQ(countRows(folder / "out.fits", table), pixelCount);
        const std::vector<double> rates = output(table, "RATETOT");
        // About 1000 events in 100 s scatter by 32, or 0.32 a second; the tolerance is four times
        // that.
        EXPECT_NEAR(rates[0], 10, 1.3) << table;
        EXPECT_EQ(rates[12], 0) << table;
        EXPECT_NEAR(key(table, "RATETOT"), 350, 0.001) << table;
        // The average is over all 36 pixels, including the calibration pixel without events.
        EXPECT_NEAR(key(table, "RATEAVG"), 350 / 36., 0.001) << table;
        // The LS share of the exposure, 0.2156 * 100 s.
        EXPECT_NEAR(output(table, "EXPOSURELS")[3], 21.56, 4.5) << table;
        EXPECT_THAT(output(table, "EXPOSURELS")[12], IsNan()) << table;
        // Pixel 1 of the first quadrant, and 9, the second quadrant's first.
        const std::vector<double> before = output(table, "CTPIXEL1"),
                                  afterNext = output(table, "CTPIXEL4");
        // CTPIXEL1 is the pixel before and CTPIXEL4 the one two places on. 99 stands for none, as
        // neighbours end at the border of a quadrant: 7 has no 9.
        EXPECT_THAT(std::vector({before[1], before[9], afterNext[1], afterNext[7]}),
                    ElementsAre(0, 99, 3, 99));
    }
}

TEST_F(QmvbranchTest, AddsTheNeighboursCrosstalk) {
    // Only pixels 0 to 2 are lit, and they share the 30 counts evenly, 10 a second each.
    std::string fractions;
    for (int pixel = 0; pixel < pixelCount; ++pixel)
        fractions += std::to_string(pixel) + (pixel < 3 ? " 1\n" : " 0\n");
    writeText(folder / "fractions.txt", fractions);
    const ProgramResult result =
        run({"pixfrac=fractions.txt", "countrate=30", "ctphafrac2=0.1", "calpixrate=4"});
    ASSERT_EQ(result.status, 0) << result.err;
    // Only the neighbours two places away take part here. Pixel 0 gets its 10 from pixel 2, pixels
    // 2, 3 and 4 get theirs from 0, 1 and 2, and pixel 1 would need light in pixel 3.
    const std::vector<double> expected = {10, 0, 10, 10, 10, 0},
                              crosstalk = output("BRANCHEST", "RATECT"),
                              counted = output("BRANCHCALC", "RATECT");
    for (size_t pixel = 0; pixel < expected.size(); ++pixel) {
        EXPECT_NEAR(crosstalk[pixel], expected[pixel], 1e-5) << pixel;
        EXPECT_NEAR(counted[pixel], expected[pixel], 1.3) << pixel;
    }
    EXPECT_NEAR(crosstalk[10], 4, 1e-6);  // of the calibration pixel
    EXPECT_EQ(output("BRANCHEST", "RATEGOOD")[12], 4);
    // The calibration pixel's rate enters the estimate, but no events are simulated for it.
    EXPECT_EQ(output("BRANCHCALC", "RATEGOOD")[12], 0);
    // 10 of cross-talk among 20 in all.
    EXPECT_NEAR(output("BRANCHEST", "FRACCT")[0], 0.5, 1e-6);
}

TEST_F(QmvbranchTest, CountsTheEventsOfAFile) {
    // What a single event must be counted as; neither still adds to the total rate.
    enum Kind { good, crosstalk, neither };
    // Each in a pixel of its own.
    const struct {
        // The place in this list is the pixel. The calibration pixel's case must therefore stay at
        // place 12 and the low secondary at place 1, where the checks below look for them; new
        // cases belong at the end.
        const char* kind;
        EventValues event;
        Kind expected;
    } cases[] = {
        {"good", {}, good},
        {"low secondary", {{"ITYPE", 4}}, good},
        {"baseline", {{"ITYPE", 5}}, neither},
        {"lost", {{"ITYPE", 6}}, neither},
        {"rejected", {{"ITYPE", 7}}, neither},
        {"cross-talk", {{"STATUS", bitCell(16, {7})}}, crosstalk},
        {"the event that causes it", {{"STATUS", bitCell(16, {7, 8})}}, good},
        {"proximity", {{"STATUS", bitCell(16, {4})}}, neither},
        {"two at once, as cross-talk",
         {{"QUICK_DOUBLE", 1}, {"STATUS", bitCell(16, {7})}},
         neither},
        {"odd slope", {{"SLOPE_DIFFER", 1}}, neither},
        {"longest rise", {{"RISE_TIME", 60}}, good},
        {"longer rise", {{"RISE_TIME", 61}}, neither},
        {"calibration pixel", {}, good},
        {"smallest pulse", {{"DERIV_MAX", 40}}, good},
        {"smaller pulse", {{"DERIV_MAX", 39}}, neither},
        {"afterglow", {{"STATUS", bitCell(16, {10})}}, neither},
    };
    // Two events without a usable pixel: none at all, and 36 where 35 is the last.
    std::vector<EventValues> events = {{{"PIXEL", null}}, {{"PIXEL", 36}}};
    // Pixel 30 gets three events that aren't among the cases. With the 16 cases they make 19
    // events on a pixel, or 18 without the calibration pixel's, which is the 0.018 a second of the
    // estimate.
    for (EventValues event : {EventValues{}, EventValues{{"QUICK_DOUBLE", 1}},
                              EventValues{{"ITYPE", 6}, {"EL_LOST_CNT", 5}}}) {
        event.emplace("PIXEL", 30);
        events.push_back(event);
    }
    for (size_t pixel = 0; pixel < std::size(cases); ++pixel) {
        events.push_back(cases[pixel].event);
        events.back().emplace("PIXEL", pixel);
    }
    writeFits(folder / "real.fits", {calorimeterEvents(events)});
    // rtmax and dmmin lie exactly on the values of the longest rise and the smallest pulse, so the
    // limits themselves must still pass.
    const ProgramResult result = run({"infile=real.fits", "filetype=real", "rtmax=60", "dmmin=40"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::vector<double> all = output("BRANCHCALC", "RATETOT"),
                              goodRates = output("BRANCHCALC", "RATEGOOD"),
                              crosstalkRates = output("BRANCHCALC", "RATECTHP");
    // The rates are compared exactly, so this has to be rounded to single precision first; the
    // double 0.001 would differ.
    const double rate = 0.001f;  // one event in 1000 s
    for (size_t pixel = 0; pixel < std::size(cases); ++pixel) {
        const auto& [kind, event, expected] = cases[pixel];
        EXPECT_EQ(all[pixel], rate) << kind;
        EXPECT_EQ(goodRates[pixel], expected == good ? rate : 0) << kind;
        EXPECT_EQ(crosstalkRates[pixel], expected == crosstalk ? rate : 0) << kind;
    }
    EXPECT_EQ(output("BRANCHCALC", "RATEGOODLS")[1], rate);
    EXPECT_EQ(output("BRANCHCALC", "EXPOSUREHP")[30], 125);  // one photon of eight
    // The estimate leaves out the calibration pixel's event and those without a pixel.
    EXPECT_NEAR(key("BRANCHEST", "RATEGOOD"), 0.018, 1e-9);
    EXPECT_EQ(readKey(folder / "out.fits", "BRANCHCALC", "FILETYPE"), "REAL");
}

TEST_F(QmvbranchTest, GradesASimulatedFile) {
    // With intervals of 20 s, the events at 1 and 50 s in pixel 35 are both undisturbed, so
    // everything gets grade 0.
    const std::vector<std::string> simulated = {"infile=sim.fits[EVENTS]", "filetype=sim",
                                                "dtmidhigh=20000", "dtprimary=20000"};
    const ProgramResult result = run(simulated);
    ASSERT_EQ(result.status, 0) << result.err;
    // Reads the file at each call, so after another run it gives that run's result.
    const auto copy = [&](const std::string& column) {
        return readColumn(folder / "sim.fits.out", "EVENTS", column);
    };
    // The rows stay in the file's order although grading goes by time.
    EXPECT_THAT(copy("TIME"), ElementsAre(50, 40, 1));
    EXPECT_THAT(copy("X"), ElementsAre(109, 91, 109));
    EXPECT_THAT(copy("PIXEL"), ElementsAre(35, 18, 35));
    EXPECT_THAT(copy("ITYPE"), Each(0));
    EXPECT_THAT(copy("PILEUP"), ElementsAre(0, 1, 0));
    EXPECT_THAT(copy("SOURCE"), Each(7));

    // The copy serves as input, too; now its first and last events arrive 0.5 s apart.
    std::filesystem::copy(folder / "sim.fits.out", folder / "copy.fits");
    // The position 110, 208 is still on pixel 35, so the pixels compared below must agree.
    FitsTable close = skyEvents({{50, 109, 209}, {40, 91, 209}, {49.5, 110, 208}});
    writeFits(folder / "sim.fits", {close});
    // This run writes copy.fits.out and leaves sim.fits.out as the first run made it.
    ASSERT_EQ(run({"infile=copy.fits", "filetype=SIM"}).status, 0);
    EXPECT_EQ(readColumn(folder / "copy.fits.out", "EVENTS", "PIXEL"), copy("PIXEL"));

    auto again = simulated;
    // The copy exists by now, hence clobber. The interval of 0.5 s is now below dtlowmid, 0.6 s.
    again.insert(again.end(), {"clobber=yes", "dtlowmid=600"});
    ASSERT_EQ(run(again).status, 0);
    // The event at 49.5 s has quiet before it and a close follower, grade 3; the one at 50 s
    // follows closely, grade 4.
    EXPECT_THAT(copy("ITYPE"), ElementsAre(4, 0, 3));
    // dtmerge has to lie between the 500 ms of the two events and dtlowmid, and below dtmax.
    again.insert(again.end(), {"flagmerge=yes", "dtmerge=550", "dtmax=1000", "maxenergy=2"});
    const ProgramResult merged = run(again);
    ASSERT_EQ(merged.status, 0) << merged.err;
    EXPECT_THAT(copy("TIME"), ElementsAre(40, 49.5));
    // The merged event has the sum of both energies and the time of the first; it stays below
    // maxenergy.
    EXPECT_THAT(copy("PI"), ElementsAre(1000, 2000));
    EXPECT_THAT(copy("PILEUP"), ElementsAre(0, 1));
    EXPECT_THAT(merged.out, HasSubstr("after merging = 2\n"));
}

TEST_F(QmvbranchTest, WritesNoValueForWhatItCannotTell) {
    // A 1 switches a pixel off. Only pixel 12 stays on, and that has no events at calpixrate=0.
    std::string mask;
    for (int pixel = 0; pixel < pixelCount; ++pixel)
        mask += std::to_string(pixel) + (pixel == 12 ? " 0\n" : " 1\n");
    writeText(folder / "mask.txt", mask);
    const ProgramResult result = run({"pixmask=mask.txt"});
    ASSERT_EQ(result.status, 0) << result.err;
    // The keyword is there but has no value, unlike an absent one, for which readKey gives
    // nullopt.
    EXPECT_EQ(readKey(folder / "out.fits", "BRANCHEST", "BRANCHHP"), "");
    EXPECT_EQ(readKey(folder / "out.fits", "BRANCHCALC", "BRANCHLS"), "");
    EXPECT_EQ(key("BRANCHCALC", "RATETOT"), 0);
    EXPECT_EQ(output("BRANCHCALC", "EXPOSUREHP")[3], 0);
}

TEST_F(QmvbranchTest, TakesIntervalsFromTheDeltaTimeFile) {
    writeFits(folder / "deltat.fits", {deltaTimeTable()});
    // QUIRN makes the tool look up its files here by telescope, instrument and kind of data.
    const auto database = writeCalibrationDatabase(
        folder.path(),
        {{"deltat.fits", "QORVAN", "QMV", "DELTIMES"}, {"map.fits", "QORVAN", "QMV", "PIXMAP"}});
    const ProgramResult result =
        run({"dtmidhigh=QUIRN", "dtlowmid=QUIRN", "ctelpixfile=QUIRN"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    // Printed in seconds; dtprimary is still the 70 ms of the fixture.
    EXPECT_THAT(result.out, HasSubstr("dtprimary = 0.07, dtmidhigh = 0.07 dtlowmid = 0.0175\n"));
}

TEST_F(QmvbranchTest, ChoosesTheExposure) {
    const struct {
        // The cases go down the order of preference: EXPOSURE, then ONTIME if that is 0, and
        // LIVETIME ahead of the good times.
        std::vector<std::pair<const char*, double>> keys;
        double exposure;
        // Good times may be out of order and overlap: 200 s, 100 s and 50 s that are within the
        // 100 s make 300 s.
        std::vector<std::pair<double, double>> good = {};
    } cases[] = {
        {{{"EXPOSURE", 500}, {"ONTIME", 800}}, 500},
        {{{"EXPOSURE", 0}, {"ONTIME", 800}}, 800},
        {{{"LIVETIME", 400}}, 400, {{1000, 1300}}},
        {{}, 300, {{1500, 1700}, {1000, 1100}, {1050, 1100}}},
        {{}, 1000},
        {{{"TSTOP", 1000}}, 250},
    };
    for (const auto& [keys, exposure, good] : cases) {
        FitsTable events = calorimeterEvents({{}, {{"TIME", 1750.0}}});
        for (const auto& [name, value] : keys) events.key(name, value);
        // Written even without rows, so an empty table of good times must not count as an exposure
        // of 0.
        FitsTable goodTimes("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}});
        for (const auto& [start, stop] : good) goodTimes.row({start, stop});
        writeFits(folder / "real.fits", {events, goodTimes});
        // From the standard input, which can be read only once.
        const ProgramResult result =
            run({"infile=-", "filetype=REAL"}, {}, readText(folder / "real.fits"));
        ASSERT_EQ(result.status, 0) << result.err;
        // Two events in each file, so the rate tells which exposure was used.
        EXPECT_NEAR(key("BRANCHCALC", "RATETOT"), 2 / exposure, 1e-9) << exposure;
    }
}

TEST_F(QmvbranchTest, SaysWhatIsWrong) {
    writeFits(folder / "antico.fits", {anticoEvents({{}}).key("INSTRUME", "ZRP")});
    // One event and a TSTOP of 0 leave nothing to take an exposure from.
    writeFits(folder / "single.fits", {calorimeterEvents({{}}).key("TSTOP", 0.0)});
    writeFits(folder / "odd.fits", {calorimeterEvents({{{"ITYPE", null}}})});
    writeFits(folder / "lost.fits", {calorimeterEvents({{{"ITYPE", 6}}})});
    // The calibration pixel's events don't count towards the rate, so this file has none.
    writeFits(folder / "pixel12.fits", {calorimeterEvents({{{"PIXEL", 12}}})});
    // 400 sky pixels from the axis are 23 pixels of the detector, far off its grid.
    writeFits(folder / "outside.fits", {skyEvents({{1, 500, 200}})});
    // NAN is a missing time; the message must name the second row.
    writeFits(folder / "timeless.fits", {skyEvents({{1, 100, 200}, {NAN, 100, 200}})});
    const auto map = [](const std::vector<int>& pixels) {
        FitsTable table("PIXMAP", {{"PIXEL", "1I"}, {"SPCQUAD", "1I"}, {"SPCPIXEL", "1I"}});
        table.key("TELESCOP", "QORVAN").key("INSTRUME", "QMV");
        for (const int pixel : pixels) table.row({pixel, 0, pixel});
        return table;
    };
    std::vector<int> pixels(pixelCount);
    std::iota(pixels.begin(), pixels.end(), 0);
    // The right number of rows, but two of them in the wrong order; short.fits below is the
    // opposite.
    std::swap(pixels[2], pixels[3]);
    writeFits(folder / "disorder.fits", {map(pixels)});
    writeFits(folder / "short.fits", {map({0, 1})});
    writeText(folder / "mask.txt", "0 1\n");
    const std::string real = "filetype=REAL", simulated = "filetype=SIM";
    const struct {
        // Several cases set a limit equal to its bound, such as dtlowmid=70 with dtmidhigh=70,
        // since the bounds are exclusive. At countrate=0.001 only 0.1 events are expected in 100
        // s.
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=antico.fits", real}, "INSTRUME keyword is not QMV"},
        {{"infile=single.fits", simulated, "debin=0"}, "debin: '0' is below the minimum"},
        {{"infile=real.fits", "filetype=raw"}, "The filetype specified is not recognized"},
        {{"infile=single.fits", real}, "Exposure time is zero"},
        {{"infile=odd.fits", real}, "event grade not recognized"},
        {{"infile=lost.fits", real}, "Total number of good events is 0"},
        {{"infile=pixel12.fits", real}, "Total count rate is less than or equal to 0"},
        {{"infile=outside.fits", simulated}, "Attempting to assign non-existent pixel"},
        {{"infile=timeless.fits", simulated}, "row 2 of timeless.fits has no TIME"},
        {{"infile=sim.fits", simulated, "outfile=sim.fits.out"}, "sim.fits.out"},
        {{"infile=real.fits", real, "outfile=!map.fits"}, "map.fits is named by the parameters"},
        {{"ctelpixfile=short.fits"}, "does not match the number of qmv pixels"},
        {{"ctelpixfile=disorder.fits"}, "pixel number does not match the row number"},
        {{"pixmask=mask.txt"}, "not every pixel was assigned a mask value"},
        {{"dtprimary=0"}, "dtprimary parmater must be greater than zero"},
        {{"dtlowmid=70"}, "dtlowmid must be smaller than dtmidhigh"},
        {{"dtlowmid=a.fits", "dtprimary=b.fits"}, "time interval QUIRN file names must be"},
        {{"flagmerge=yes", "dtmerge=17.5", "dtmax=20"}, "dtmerge must be smaller than dtlowmid"},
        {{"flagmerge=yes", "dtmerge=10", "dtmax=9"}, "dtmerge must be smaller than dtmax"},
        {{"countrate=-1"}, "countrate = -1 and exposure = 100"},
        {{"countrate=1e6", "exposure=3000"}, "countrate = 1e+06 and exposure = 3000"},
        {{"countrate=0.001"}, "Total number of good events is 0"},
        {{"flagburst=yes", "ratburst=1", "tburst=0", "trise=-1", "tdecay=0"}, "trise must not"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // No failure may leave an output file behind, not even one found after reading events.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    EXPECT_FALSE(std::filesystem::exists(folder / "outside.fits.out"));
}
