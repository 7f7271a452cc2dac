/*
 * Runs the whole program on small files in a folder of its own and reads back its table, its
 * keywords and its messages. The fixture lays down definitions and one row for each camera; a test
 * overwrites the streams it cares about and passes only the parameters that differ from the
 * defaults. The last test goes through the errors and makes sure that none of them leaves an
 * output or damages a file.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testdata/definition.h"
#include "testdata/metrologydata.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNan;

namespace {

// How a null looks when an integer column is read back as numbers.
constexpr int none = 32767;

class Vonk2detTest : public ToolTest {
protected:
    Vonk2detTest()
        : ToolTest("vonk2det", {"instrume=1", "infile1=vonk1.fits", "infile2=vonk2.fits",
                                "outfile=out.fits", "vonk1teldef=vonk1.teldef",
                                "vonk2teldef=vonk2.teldef", "jvdteldef=jvd1.teldef"}) {}
    void SetUp() override {
        writeMetrologyDefinitions(folder.path());
        // One row in which each value is the default; an empty list would make a table without
        // rows.
        writeStream(1, {{}});
        writeStream(2, {{}});
    }

    void writeStream(int unit, const std::vector<EventValues>& rows) {
        writeFits(folder / ("vonk" + std::to_string(unit) + ".fits"), {cameraStream(unit, rows)});
    }

    std::vector<double> output(const std::string& column) {
        return readColumn(folder / "out.fits", "VONK_OFFSETS", column);
    }
    // Tells an absent keyword from one whose value is null, which reads as "NULL".
    std::string outputKey(const std::string& key) {
        return readKey(folder / "out.fits", "VONK_OFFSETS", key).value_or("missing");
    }
};

}  // namespace

// Of VONK1's rows the one at 1 is dropped for its status, of VONK2's the one without a time. That
// leaves 2, 3 and 4 for both cameras, 6 for VONK2 and 10 for VONK1.
TEST_F(Vonk2detTest, UsesEveryGoodRow) {
    const std::vector<double> bad = bitCell(32, {1});
    // Rows of either stream wait for the other one's, the last of VONK1 past the end of VONK2.
    writeStream(1, {{{"TIME", 1}, {"PROC_STATUS", bad}},
                    {{"TIME", 2}, {"X", 5}},
                    {{"TIME", 3}, {"X_RAW", null}},
                    {{"TIME", 4}, {"X", double{NAN}}},
                    {{"TIME", 10}, {"X", 7}}});
    writeStream(2, {{{"TIME", 2}, {"QUALITY", 3}},
                    {{"TIME", null}},
                    {{"TIME", 3}},
                    {{"TIME", 4}, {"Y_RAW", null}},
                    {{"TIME", 6}}});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("TIME"), ElementsAre(2, 3, 4, 6, 10));
    // 1 stands for a missing VONK1, 2 for a missing VONK2 and 3 for both. At 4 both cameras have a
    // row, but neither gives a position.
    EXPECT_THAT(output("BAD_UNITS"), ElementsAre(0, 1, 3, 1, 2));
    // 5 is the mark for an unknown twist together with the one for no calculation.
    EXPECT_THAT(output("CALC_QUALITY"), ElementsAre(0, 1, 5, 1, 1));
    EXPECT_THAT(output("X1"), ElementsAre(5, none, none, none, 7));
    // The last jump is 7 - 5: it reaches back over three rows in which VONK1 had no position.
    EXPECT_THAT(output("JUMPX1"), ElementsAre(0, none, none, none, 2));
    // 1 stands for a missing position that telemetry calls good.
    EXPECT_THAT(output("QUALITY1"), ElementsAre(0, 1, 0, none, 0));
    // Null only where the stream had no row for that time; a row without a position still hands on
    // its quality.
    EXPECT_THAT(output("QUALITY2"), ElementsAre(3, 0, 0, 0, none));
    EXPECT_THAT(output("DELTARAWX")[2], IsNan());
    // VONK1's x axis points against the satellite's y axis.
    EXPECT_NEAR(output("XDISTANCE")[0], -1200, 1e-9);
    // VONK1's 5 pixels are 0.005 mm. They move it down in y, so VONK2 lies higher by as much.
    EXPECT_NEAR(output("YDISTANCE")[0], 0.005, 1e-9);
    // The times are those of rows written, so the dropped row at 1 doesn't count.
    EXPECT_EQ(std::stod(outputKey("TSTART")), 2);
    EXPECT_EQ(std::stod(outputKey("TSTOP")), 10);
    for (const char* line :
         {"rows with bad PROC_STATUS:    1\n", "rows with null time:          1\n",
          "rows written to output file:    5\n", "null rows written to output file:    1\n"})
        EXPECT_THAT(result.out, HasSubstr(line));
}

TEST_F(Vonk2detTest, PassesOverWrongTimes) {
    std::vector<EventValues> rows;
    for (int time = 1; time <= 40; ++time) rows.push_back({{"TIME", time}});
    writeStream(1, rows);
    // VONK1 was written before this and keeps the right times. VONK2 now leaps to 9000 in its
    // tenth row and has 21 ahead of 20.
    rows[9] = {{"TIME", 9000}};
    std::swap(rows[19], rows[20]);
    writeStream(2, rows);
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("TIME"), testing::SizeIs(40));
    // Each of the two disturbances costs one match, and VONK1 then stands alone. The leap to 9000
    // must not make the rows after it look late.
    EXPECT_THAT(output("BAD_UNITS"), testing::Contains(2).Times(2));
}

TEST_F(Vonk2detTest, TakesOneCameraAndTheDatabasesDefinitions) {
    writeStream(2, {{{"TIME", 5}, {"X", 100}}});
    // The database's names select extensions, which don't matter here.
    writeFits(folder / "jvd2.teldef",
              {imagerDefinition(2)[0], FitsTable("DETAILS", {{"ROW", "1J"}})});
    const auto database =
        writeCalibrationDatabase(folder.path(), {{"vonk1.teldef", "QORVAN", "VONK1", "TELDEF", 0},
                                                 {"vonk2.teldef", "QORVAN", "VONK2", "TELDEF", 0},
                                                 {"jvd2.teldef", "QORVAN", "JVD2", "TELDEF", 1}});
    // Unit, start system and "none" are given in lower case and still have to be understood.
    const ProgramResult result =
        run({"instrume=jvd2", "infile1=none", "infile2=vonk2.fits[1]", "startsys=foc",
             "flipsign=no", "vonk1teldef=QUIRN", "vonk2teldef=QUIRN", "jvdteldef=QUIRN"},
            database);
    ASSERT_EQ(result.status, 0) << result.err;
    const std::string ignored = "extended filename syntax ignored (infile2).";
    EXPECT_THAT(result.err, Not(HasSubstr(ignored))) << "it is the table that is read";
    // Writes to another file, because the checks below still read out.fits from the first run.
    EXPECT_THAT(run({"infile1=NONE", "infile2=vonk2.fits[1][TIME>9]", "outfile=all.fits"}).err,
                HasSubstr(ignored));
    // The message names the definition as entered, not the file that the database led to.
    EXPECT_THAT(result.out, HasSubstr("Reading JVD TelDef file QUIRN."));
    // At the height of the imager, in pixels of 0.125 mm.
    EXPECT_THAT(output("DELTASATX"), ElementsAre(testing::DoubleNear(0.11, 1e-9)));
    // 0.11 mm divided by 0.125 mm per pixel is 0.88.
    EXPECT_THAT(output("DELTARAWX"), ElementsAre(testing::DoubleNear(-0.88, 1e-9)));
    const std::pair<const char*, const char*> keys[] = {
        {"CAM1DATA", "NO"}, {"CAM2DATA", "YES"},  {"ORIGSYS", "FOC"},
        {"DESTSYS", "ACT"}, {"INSTRUME", "JVD2"}, {"TELESCOP", "QORVAN"}};
    for (const auto& [key, value] : keys) EXPECT_EQ(outputKey(key), value) << key;
    EXPECT_EQ(columnNames(folder / "out.fits", "VONK_OFFSETS").size(), 21);
    // Readers of the table need this keyword to take 32767 in the sixth column as null.
    EXPECT_EQ(outputKey("TNULL6"), "32767");
}

// A stream whose rows are all dropped for their status is no error: the run succeeds with an empty
// table, and both times are present but null.
TEST_F(Vonk2detTest, HasNoTimesWithoutRows) {
    writeStream(1, {{{"PROC_STATUS", bitCell(32, {1})}}});
    ASSERT_EQ(run({"infile2=NONE"}).status, 0);
    EXPECT_EQ(countRows(folder / "out.fits", "VONK_OFFSETS"), 0);
    EXPECT_EQ(outputKey("TSTART"), "NULL");
    EXPECT_EQ(outputKey("TSTOP"), "NULL");
}

TEST_F(Vonk2detTest, WarnsOfFilesOfOtherInstruments) {
    writeFits(folder / "vonk1.fits", {cameraStream(1, {{}}).key("INSTRUME", "vonk1")});
    // One file serves as both inputs, so it is right for the first camera and wrong for the
    // second. A wrong instrument only brings a warning, which appears even at this low chatter.
    const ProgramResult result = run({"infile2=vonk1.fits", "jvdteldef=jvd2.teldef", "chatter=1"});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.err,
                HasSubstr("INSTRUME = 'vonk1' in extension VONK_DATA of file vonk1.fits, "
                          "but this file was expected to have data from VONK2."));
    EXPECT_THAT(result.err, HasSubstr("INSTRUME = 'JVD2' in TelDef file jvd2.teldef, "
                                      "but this file was expected to have data from JVD1."));
    // The lower case of the keyword's value is no reason to warn.
    EXPECT_THAT(result.err, Not(HasSubstr("expected to have data from VONK1")));
}

TEST_F(Vonk2detTest, SaysWhatIsWrong) {
    writeFits(folder / "empty.fits", {cameraStream(1, {})});
    writeFits(folder / "untimed.fits", {cameraStream(1, {{{"TIME", null}}})});
    writeFits(folder / "short.fits", {FitsTable("VONK_DATA", {{"TIME", "1D"}, {"X_RAW", "1I"}})
                                          .key("TELESCOP", "QORVAN")
                                          .key("INSTRUME", "VONK1")
                                          .row({1, 1})});
    // A longer stream gets over such a leap in time, but with three rows it is an error.
    writeFits(folder / "wrong.fits",
              {cameraStream(2, {{{"TIME", 1}}, {{"TIME", 900}}, {{"TIME", 2}}})});
    writeText(folder / "there.fits", "old");
    // A leading "!" allows overwriting, yet never of an input or a definition, not even when the
    // path is spelled differently, as with ./vonk2.fits. Two names of NONE also count as the same
    // file.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"instrume=JVD3"}, "Parameter instrume must specify either JVD1 or JVD2."},
        {{"infile1=none", "infile2=NONE"}, "At least one of the VONK1 and VONK2 data files"},
        {{"outfile=there.fits"}, "Clobbering disabled, but the output file there.fits already"},
        {{"outfile=!./vonk2.fits"}, "Output filename same as one of the input filenames."},
        {{"infile2=NONE", "outfile=NONE"}, "Output filename same as one of the input filenames."},
        {{"outfile=!jvd1.teldef"}, "jvd1.teldef is named by the parameters"},
        {{"infile1=empty.fits"}, "No rows found in VONK_DATA extension of file empty.fits."},
        {{"infile1=untimed.fits"}, "no row of untimed.fits has a TIME"},
        {{"infile1=short.fits"}, "Cannot find column 'Y_RAW' in VONK_DATA extension of file short"},
        {{"infile2=wrong.fits"}, "wrong.fits is not sorted by TIME"},
        {{"inext=OTHER"}, "OTHER"},
        {{"startsys=DET"}, "Starting coordinate system DET is not supported."},
        {{"vonk1teldef=jvd1.teldef"}, "X_SIGN"},
        {{"jvdteldef=vonk1.teldef"}, "X_SIZE"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // Checked after all cases, so a single one that wrote something would show here.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    EXPECT_EQ(readText(folder / "there.fits"), "old");
    // Still the one row from the set-up: the attempt to write over the input failed before
    // touching it.
    EXPECT_EQ(countRows(folder / "vonk2.fits", "VONK_DATA"), 1);
}
