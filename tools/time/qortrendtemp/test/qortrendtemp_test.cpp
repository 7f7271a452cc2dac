/*
 * Runs the qortrendtemp program on small FITS files and compares its exit status, printed text and
 * output files with values worked out by hand or taken from DriftingClock. The fixture supplies a
 * set of default parameters and an old frequency table. A test writes its housekeeping before it
 * calls run, since the default infile names a file that SetUp doesn't make. Arguments given to run
 * take the place of the defaults of the same name.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testdata/clocktables.h"
#include "testdata/driftingclock.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The default arguments name files without a folder, while the tests look for them in folder, so
// both meet only if the program works in that folder.
class QortrendtempTest : public ToolTest {
protected:
    QortrendtempTest()
        : ToolTest("qortrendtemp", {"infile=hk.fits", "frqtemfile=old.fits", "outtemp=points.txt",
                                    "outfile=new.fits", "clobber=yes", "chatter=3",
                                    "leapsecfile=" + leapSecondFile()}) {}
    // The old table has 64 Hz at both 10 and 30 degrees. FindsTheFrequencyLaw expects it to come
    // through as extension 1, with the new table after it as extension 2.
    void SetUp() override {
        writeFits(folder / "old.fits",
                  {FitsTable("FVT", {{"TEMP", "1D"}, {"FREQ", "1D"}}).row({10, 64}).row({30, 64})});
    }
    /// Temperatures from 100 to 160 s, with a gap from 120 to 150 s, and these clock readings:
    /// time, counted from 1000, and value.
    void writeSmallHousekeeping(const std::vector<std::vector<Cell>>& readings,
                                const std::string& unit = "A", const char* file = "hk.fits") {
        // The program has to subtract GPSOFFET from QUARTZ_U32TI and divide QUARTZ_CLOCK by
        // PERIODCL. A reading {1100, 128} therefore means 1100 - 1000 = 100 s and 128 / 2 = 64 Hz.
        // The -1 stands for null, as an integer column has no NaN.
        FitsTable quartz(
            "HK_QUARTZ",
            {{"QUARTZ_L32TI", "1J"}, {"QUARTZ_U32TI", "1J", "", -1}, {"QUARTZ_CLOCK", "1D"}});
        for (const auto& reading : readings) quartz.row({0, reading[0], reading[1]});
        quartz.key("SMUUNIT", unit).key("DATE-OBS", "2014-01-01T00:00:00");
        quartz.key("GPSOFFET", 1000.0).key("PERIODCL", 2.0);
        FitsTable temperature("HK_HCE", {{"S_TIME", "1D"}, {"TEMPERATURE", "1D"}});
        // The null at 115 s must not count as a sample: a reading there lies between 110 and 120 s
        // and gets (21 + 22) / 2 = 21.5 degrees.
        for (const std::vector<Cell>& sample : std::vector<std::vector<Cell>>{
                 {100, 20}, {110, 21}, {115, null}, {120, 22}, {150, 25}, {160, 26}})
            temperature.row(sample);
        writeFits(folder / file, {withEpoch(quartz), temperature});
    }
};

}  // namespace

// Readings come every 50 s and temperatures every 8 s, so many readings need a temperature
// interpolated between two samples. The law is linear, so the mean frequency of a bin is the
// frequency at its mean temperature, and the tolerance of 1e-9 Hz need only cover interpolation
// and rounding.
TEST_F(QortrendtempTest, FindsTheFrequencyLaw) {
    writeFits(folder / "hk.fits", {quartzHousekeeping(evenTimes(100, 39900, 50)),
                                   temperatureHousekeeping(evenTimes(0, 40000, 8))});
    const ProgramResult result = run({"tempresol=0.25"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::vector<double> temperatures = readColumn(folder / "new.fits", "2", "TEMP"),
                              frequencies = readColumn(folder / "new.fits", "2", "FREQ");
    // Temperatures run from 15 to 25 degrees, which makes about 10 / 0.25 = 40 bins. The number
    // may differ a little, as a bin begins at a point and not on a fixed grid.
    ASSERT_THAT(temperatures.size(), testing::AllOf(testing::Ge(38u), testing::Le(41u)));
    for (size_t i = 0; i < temperatures.size(); ++i)
        EXPECT_THAT(frequencies[i], DoubleNear(DriftingClock::frequency(temperatures[i]), 1e-9));
    EXPECT_THAT(columnNames(folder / "new.fits", "2"), ElementsAre("TEMP", "NPTTEMP", "FREQ"));
    EXPECT_THAT(readColumn(folder / "new.fits", "1", "TEMP"), ElementsAre(10, 30));
    // There are (39900 - 100) / 50 + 1 = 797 readings. The dates are those of the first and the
    // last: 100 s after the epoch is 00:01:40, and 39900 s after it is 11:05:00.
    const struct {
        const char *key, *value;
    } keys[] = {{"EXTNAME", "FVT"},
                {"SMUUNIT", "A"},
                {"NUMCLQRZ", "797"},
                {"AVGMODE", "1"},
                {"DATE-OBS", "2014-01-01T00:01:40.000000"},
                {"DATE-END", "2014-01-01T11:05:00.000000"}};
    for (const auto& [key, value] : keys) EXPECT_EQ(readKey(folder / "new.fits", "2", key), value);
}

TEST_F(QortrendtempTest, TakesReadingsBetweenNearTemperatures) {
    // With stimemax=5, four of these ten remain. 1090 and 0 lie before the first temperature and
    // 1161 after the last, if only by 1 s; 1135 is 15 s from both samples around it; one has no
    // time and one no value. The reading at 124 s is 4 s from a sample and gets 22 + 3 * 4 / 30 =
    // 22.4 degrees.
    writeSmallHousekeeping({{1090, 128},
                            {0, 128},
                            {null, 128},
                            {1100, 128},
                            {1112, null},
                            {1115, 128.5},
                            {1124, 129},
                            {1135, 130},
                            {1160, 131},
                            {1161, 131}});
    const char* header = "#  Temperature   Frequency\n";
    const std::string at100 = "  2.0000e+01      6.40000000e+01\n",
                      at115 = "  2.1500e+01      6.42500000e+01\n",
                      at124 = "  2.2400e+01      6.45000000e+01\n",
                      at160 = "  2.6000e+01      6.55000000e+01\n";
    // A limit of 3 s drops the readings at 115 s, 5 s from its neighbours, and at 124 s, but keeps
    // those at 100 and 160 s, which fall on samples. Start and stop are inclusive: 00:01:55 is 115
    // s and 00:02:04 is 124 s, and both readings stay.
    const struct {
        std::vector<std::string> arguments;
        std::string points;
    } cases[] = {
        {{}, at100 + at115 + at124 + at160},
        {{"stimemax=3"}, at100 + at160},
        {{"starttime=2014-01-01T00:01:55.5"}, at124 + at160},
        {{"starttime=2014-01-01T00:01:55", "stoptime=2014-01-01T00:02:04"}, at115 + at124},
    };
    for (const auto& [more, points] : cases) {
        // The case's own arguments are appended, as the later of two with the same name has to
        // win.
        std::vector<std::string> arguments = {"stimemax=5", "starttime=ALL", "stoptime=all"};
        arguments.insert(arguments.end(), more.begin(), more.end());
        const ProgramResult result = run(arguments);
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_EQ(readText(folder / "points.txt"), header + points);
    }
}

// All readings have the same time and so fall into one bin, with two points more than the greatest
// value of a signed 16-bit column. The column stops there and the message tells the real number.
TEST_F(QortrendtempTest, CountsAsFarAsTheColumnGoes) {
    writeSmallHousekeeping(std::vector<std::vector<Cell>>(32769, {1100, 128}));
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(readColumn(folder / "new.fits", "2", "NPTTEMP"), ElementsAre(32767));
    EXPECT_THAT(result.out, HasSubstr("NPTTEMP stops at 32767, the bin at 20 has 32769 points"));
}

// Two strays among eight points are just a quarter, which may still be left out: 0 Hz and 129 / 2
// = 64.5 Hz are both more than 0.1 % off 64. Six among twelve are too many, so all stay and the
// mean is (6 * 64 + 6 * 0) / 12 = 32 Hz.
TEST_F(QortrendtempTest, LeavesOutDamagedReadings) {
    const struct {
        size_t count;
        double value, frequency;
        bool warns;
    } cases[] = {{2, 0, 64, true}, {2, 129, 64, true}, {6, 0, 32, false}};
    for (const auto& [count, value, frequency, warns] : cases) {
        std::vector<std::vector<Cell>> readings(6, {1100, 128});
        readings.resize(6 + count, {1100, value});
        writeSmallHousekeeping(readings);
        const ProgramResult result = run();
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(readColumn(folder / "new.fits", "2", "FREQ"), ElementsAre(frequency));
        EXPECT_EQ(result.err.find("off the median: 2") != std::string::npos, warns);
    }
}

// A file that gives no points must not keep the later ones from being read, so hk.fits comes last
// in the list. It stands there twice and its single reading counts both times, hence NPTTEMP 2.
TEST_F(QortrendtempTest, PassesOverUselessFiles) {
    writeSmallHousekeeping({{1100, 128}});
    writeFits(folder / "one.fits", {quartzHousekeeping({100}), temperatureHousekeeping({100})});
    writeFits(folder / "none.fits", {quartzHousekeeping({100}), temperatureHousekeeping({})});
    writeFits(folder / "other.fits", {quartzHousekeeping({100})});
    writeText(folder / "list.txt", "one.fits\nnone.fits\nother.fits\nhk.fits\nhk.fits\n");
    ProgramResult result = run({"infile=@list.txt"});
    ASSERT_EQ(result.status, 0) << result.err;
    for (const char* message : {"there are fewer than two temperatures in it: one.fits",
                                "there are no rows in the temperature extension: none.fits",
                                "temperature extension is missing: other.fits"})
        EXPECT_THAT(result.out, HasSubstr(std::string("  Skipping file because ") + message));
    EXPECT_THAT(readColumn(folder / "new.fits", "2", "NPTTEMP"), ElementsAre(2));

    // Without a single usable file the run still succeeds and leaves an empty table. The ! before
    // the name is CFITSIO's mark for overwriting.
    result = run({"infile=one.fits", "outfile=!empty.fits"});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("*** No valid points read; nothing to be done"));
    EXPECT_EQ(countRows(folder / "empty.fits", "TEMPORARY"), 0);
}

// Each case changes one argument of a valid run. The check for new.fits is inside the loop, so
// that a leftover is reported with the case that made it.
TEST_F(QortrendtempTest, LeavesNoOutputAfterAnError) {
    writeSmallHousekeeping({{1100, 128}});
    writeSmallHousekeeping({{1100, 128}}, "B", "other.fits");
    const struct {
        const char *argument, *message;
    } cases[] = {
        {"averagemode=2", "only averagemode=1 currently supported"},
        {"tempresol=0", "tempresol must be positive"},
        {"infile=hk.fits,other.fits", "  inconsistent SMUUNIT keyword in input file list"},
        {"infile=nothing.fits", "nothing.fits"},
        {"quartzext=HK_CLOCK", "HK_CLOCK"},
        {"stoptime=later", "stoptime=later: "},
        {"starttime=2013-12-31T23:59:59",
         "  starttime parameter cannot be earlier than epoch; file:hk.fits"},
        {"stoptime=2014-01-01T00:00:00", "starttime/stoptime parameters define invalid range"},
        {"outtemp=missing/points.txt", "missing/points.txt"},
        {"outtemp=hk.fits", "hk.fits is named by the parameters"},
        {"outtemp=new.fits", "new.fits is named by the parameters"},
        {"frqtemfile=hk.fits", "FVT"},
    };
    // outtemp=hk.fits could overwrite the input, so its content is kept from before the cases and
    // compared after them.
    const std::string before = readText(folder / "hk.fits");
    for (const auto& [argument, message] : cases) {
        expectError({argument}, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "new.fits")) << message;
    }
    EXPECT_EQ(readText(folder / "hk.fits"), before);
    // clobber=no also covers the text output: an existing points.txt stops the run and keeps its
    // content.
    writeText(folder / "points.txt", "old");
    expectError({"clobber=no"}, "points.txt exists");
    EXPECT_EQ(readText(folder / "points.txt"), "old");
}
