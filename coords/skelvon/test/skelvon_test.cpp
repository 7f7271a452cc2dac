/*
 * Runs the skelvon program on small FITS files made in a scratch folder and reads its output back.
 * The fixture writes the definitions and a default offsets.fits; a test overrides single
 * parameters through run, or writes offsets.fits anew before it. One test passes events through a
 * chain of four programs, to see that the offsets are applied with the right sign.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "testdata/definition.h"
#include "testdata/metrologydata.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

struct Skelvon : ToolTest {
    Skelvon()
        : ToolTest("skelvon", {"infile=offsets.fits", "outfile=delta.fits",
                               "teldeffile=jvd1.teldef", "clobber=yes"}) {
        writeMetrologyDefinitions(folder.path());
        // Of these rows the first is complete, the second lacks an offset and the third its time.
        // The fourth lacks only the sine, so it is still converted.
        writeOffsets({{100, 1, 2, 0.1, 0.995},
                      {101, null, 2, 0, 1},
                      {null, 1, 2, 0, 1},
                      {103, 1, 2, null, 1}});
    }
    // Another name for the sine column makes a file in which the program doesn't find SINANGLE.
    void writeOffsets(const std::vector<std::vector<Cell>>& rows, const char* sine = "SINANGLE") {
        FitsTable table("VONK_OFFSETS", {{"TIME", "1D", "s"},
                                         {"DELTARAWX", "1D"},
                                         {"DELTARAWY", "1D"},
                                         {sine, "1D"},
                                         {"COSANGLE", "1D"}});
        table.key("TELESCOP", "QORVAN").key("INSTRUME", "JVD1").key("MJDREFI", 56658);
        for (const std::vector<Cell>& row : rows) table.row(row);
        writeFits(folder / "offsets.fits", {table});
    }
    std::vector<double> output(const char* column) const {
        return readColumn(folder / "delta.fits", "ATTITUDE", column);
    }
    double key(const char* name) const {
        return std::stod(readKey(folder / "delta.fits", "ATTITUDE", name).value());
    }
};

// The first program writes moved events and camera data, the second makes offsets from the camera
// data, skelvon makes attitudes of these, and tavrend applies them to the moved events. ACTX and
// ACTY must then agree with the original events.
TEST_F(Skelvon, BringsEventsBackToTheirPixels) {
    std::vector<EventValues> rows;
    // Ten times with five places each, which lie on a slanting line through the image, from (80,
    // 180) to (180, 80), so that a wrong turn shows in both coordinates.
    for (int time = 100; time < 110; ++time)
        for (int act : {80, 100, 128, 150, 180})
            rows.push_back({{"TIME", time}, {"ACTX", act}, {"ACTY", 260 - act}});
    writeFits(folder / "jvd1.fits", {imagerEvents(1, rows)});
    const struct {
        const char* program;
        // The exclamation mark before offsets.fits lets CFITSIO replace the file that the fixture
        // has written. With randomize=no the positions compared have no random part.
        std::vector<std::string> arguments;
    } chain[] = {
        {"vonksim",
         {"infile1=jvd1.fits", "infile2=none", "outrootjvd=moved", "outrootvonk=camera",
          "jvd1teldef=jvd1.teldef", "jvd2teldef=jvd2.teldef", "vonk1teldef=vonk1.teldef",
          "vonk2teldef=vonk2.teldef", "seed=1", "typemotion=3", "freq1=0.1", "freq2=0.03",
          "xamp1=1", "yamp1=1", "ramp1=2", "xamp2=-1", "ramp2=1"}},
        {"vonk2det",
         {"instrume=1", "infile1=camera1.fits", "infile2=camera2.fits", "outfile=!offsets.fits",
          "vonk1teldef=vonk1.teldef", "vonk2teldef=vonk2.teldef", "jvdteldef=jvd1.teldef"}},
        {"skelvon", {"infile=offsets.fits", "outfile=delta.fits", "teldeffile=jvd1.teldef"}},
        {"tavrend",
         {"infile=moved1.fits", "outfile=back.fits", "teldeffile=jvd1.teldef", "attfile=none",
          "dattfile=delta.fits", "stopsys=ACT", "randomize=no"}},
    };
    // Each program reads files of those before it, so the test ends at the first failure.
    for (const auto& [program, arguments] : chain) {
        const ProgramResult result = runProgram(program, folder.path(), arguments);
        ASSERT_EQ(result.status, 0) << program << ": " << result.err;
    }
    for (const char* column : {"ACTX", "ACTY"})
        EXPECT_THAT(readColumn(folder / "back.fits", "EVENTS", column),
                    Pointwise(DoubleNear(1), readColumn(folder / "jvd1.fits", "EVENTS", column)));
}

TEST_F(Skelvon, LeavesOutRowsWithoutATimeOrOffset) {
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(output("TIME"), ElementsAre(100, 103));
    // QPARAM has four components a row, and the third belongs to the turn about the line of sight.
    // Index 2 is that of the row at 100, index 6 that of the row at 103.
    const std::vector<double> quaternions = output("QPARAM");
    // A sine of 0.1 is a turn of about 0.1 radian, and a quaternion holds the sine of half the
    // angle, about 0.05.
    EXPECT_GT(std::abs(quaternions[2]), 0.04);
    EXPECT_NEAR(quaternions[6], 0, 1e-9) << "a null sine means no rotation";
    EXPECT_EQ(readKey(folder / "delta.fits", "ATTITUDE", "DESTSYS"), "ACT");
    EXPECT_EQ(key("TSTART"), 100);
    // From 100 to 103, the rows that were written; those left out don't count.
    EXPECT_EQ(key("TELAPSE"), 3);
    EXPECT_EQ(key("MJDREFI"), 56658);

    // The column still holds 0.1, but under a name that isn't asked for, so the result must have
    // no turn. The warning needs chatter=4 to be seen.
    writeOffsets({{100, 1, 2, 0.1, 0.995}}, "OTHER");
    EXPECT_THAT(run({"chatter=4"}).out, HasSubstr("Continuing by assuming that no time-dependent"));
    EXPECT_NEAR(output("QPARAM")[2], 0, 1e-9);

    // An empty table is no error: the file is written with times of 0.
    writeOffsets({});
    EXPECT_THAT(run().out, HasSubstr("skelvon finished processing 0 rows."));
    EXPECT_EQ(key("TSTOP"), 0);
}

/// Without types of steps a definition has one system that attitudes lead out of.
TEST_F(Skelvon, TakesDefinitionsWithoutStepTypes) {
    // The result with step types, for the same offsets, is what the older form must reproduce.
    ASSERT_EQ(run({"startsys=FOC"}).status, 0);
    const std::vector<double> expected = output("QPARAM");
    writeFits(folder / "old.teldef",
              {imagerDefinition(1)[0].key("ACTXFLIP", 1).key("ACTYFLIP", 1)});
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_file(&file, (folder / "old.teldef").c_str(), READWRITE, &status);
    // Without STEP0 the program takes the definition for one without step types; only then does
    // findSystem accept sky_from.
    fits_delete_key(file, "STEP0", &status);
    fits_close_file(file, &status);
    const ProgramResult result = run({"teldeffile=old.teldef", "startsys=sky_from", "debug=yes"});
    ASSERT_EQ(result.status, 0) << result.err;
    // Equal to the last bit, as both runs must come to the same system, scale and alignment.
    EXPECT_EQ(output("QPARAM"), expected);
    // writeKeywords isn't called for such a definition.
    EXPECT_EQ(readKey(folder / "delta.fits", "ATTITUDE", "DESTSYS"), std::nullopt);
    EXPECT_THAT(result.out, HasSubstr("\ntime=103.000000\nxf_trans:\n"));
}

TEST_F(Skelvon, TakesTheDefinitionOfTheCalibrationDatabase) {
    const auto database =
        writeCalibrationDatabase(folder.path(), {{"jvd1.teldef", "QORVAN", "JVD1", "TELDEF", 0}});
    // Small letters will do to ask for the database.
    EXPECT_EQ(run({"teldeffile=quirn"}, database).status, 0);
    EXPECT_THAT(output("TIME"), ElementsAre(100, 103));
}

// Each case changes the fixture's good parameters just enough for one check to fail, and looks for
// a part of its message.
TEST_F(Skelvon, SaysWhatIsWrong) {
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, "none.fits"},
        {{"infile=days.fits"}, "days.fits: TIME must be in s, not d"},
        {{"deltaxcol=DX"}, "Could not find columns DX, DELTARAWY, or TIME in offsets.fits"},
        {{"teldeffile=none.teldef"}, "Can't open teldef none.teldef"},
        {{"teldeffile=quirn"}, "unable to resolve teldeffile=quirn"},
        {{"startsys=sky_from"}, "'SKY_FROM' is not compatible with the TelDef file."},
        {{"startsys=DOT"}, "startsys 'DOT' is not a coordinate system for QORVAN JVD1 found in"},
        {{"startsys=SKY"}, "startsys 'SKY' is not a possible originating coordinate system"},
        {{"startsys=DET"}, "startsys 'DET' is not associated with a subsequent"},
        {{"outfile=offsets.fits"}, "offsets.fits is named by the parameters"},
        {{"outfile=old.fits", "clobber=no"}, "Can't open output file old.fits"},
    };
    // Has the columns that are asked for, so that only the unit of TIME can be refused.
    writeFits(folder / "days.fits",
              {FitsTable("VONK_OFFSETS",
                         {{"TIME", "1D", "d"}, {"DELTARAWX", "1D"}, {"DELTARAWY", "1D"}})});
    writeText(folder / "old.fits", "old");
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // With clobber=no an existing file must keep its content.
    EXPECT_EQ(readText(folder / "old.fits"), "old");
    // The cases that keep outfile=delta.fits fail before the output is created.
    EXPECT_FALSE(std::filesystem::exists(folder / "delta.fits"));
}

}  // namespace
