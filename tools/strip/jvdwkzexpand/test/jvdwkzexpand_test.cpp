/*
 * Runs the jvdwkzexpand tool on small FITS files and compares the EVENTS table it writes with
 * expected numbers. The calibration files have to lie in the folder before a run, and in.fits
 * holds the occurrences to expand. Further runs in a test reuse these inputs and replace out.fits,
 * so a column read back belongs to the latest run.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "testdata/occurrences.h"
#include "testdata/stripcalibration.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::Not;

namespace {

using Numbers = std::vector<double>;

// These parameters hold for a run unless the test passes others. The "!" makes CFITSIO overwrite
// out.fits, so that one test can run the tool several times.
class JvdwkzexpandTest : public ToolTest {
protected:
    JvdwkzexpandTest()
        : ToolTest("jvdwkzexpand",
                   {"infile=in.fits", "outfile=!out.fits", "remapfile=remapping.fits",
                    "badpixfile=badpix.fits", "chatter=3"}) {}

    Numbers output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

/// The n-th element is that of the n-th row.
Numbers bitRows(int width, const std::vector<std::vector<int>>& rows) {
    // Flat, like a bit column read back: seven rows of 16 bits become 112 numbers.
    Numbers bits;
    for (const auto& row : rows)
        for (const double bit : bitCell(width, row)) bits.push_back(bit);
    return bits;
}

}  // namespace

TEST_F(JvdwkzexpandTest, GivesEachSignalOfTheImagerARow) {
    writeStripCalibration(folder.path(), "JVD");
    // Readout 9999 lies nowhere, and the last signal's energy is missing.
    writeFits(folder / "in.fits",
              {imagerOccurrences({{{"READOUT_ID_RMAP", Numbers{266, 394, 9999, 1024}},
                                   {"EPI", Numbers{30.04, NAN, 300}},
                                   {"OCCURRENCE_ID", (1LL << 31) + 7}},
                                  {{"PROC_STATUS", bitCell(32, {1})}},
                                  {},
                                  withSignals({{0, 1}}, {{"FLAG_TRIGPAT", bitCell(8, {})}})})});
    ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(
        columnNames(folder / "out.fits", "EVENTS"),
        ElementsAre("TIME", "OCCURRENCE_ID", "CATEGORY", "FLAG_SEU", "FLAG_LCHK", "FLAG_TRIG",
                    "FLAG_TRIGPAT", "FLAG_HITPAT", "FLAG_FASTBGO", "LIVETIME", "PROC_STATUS",
                    "STATUS", "READOUT_ID_INDEX", "LAYER", "PI", "RECO_STATUS", "RAWX", "RAWY"));
    // 2147483655 exceeds a signed 32-bit column. Its low 32 bits read as a signed number give
    // 2147483655 - 4294967296 = -2147483641, which is 7 - 2147483648.
    const double shortened = 7 - 2147483648.0;
    EXPECT_THAT(output("OCCURRENCE_ID"),
                ElementsAre(shortened, shortened, shortened, shortened, 1, 1, 1));
    EXPECT_THAT(output("CATEGORY"), testing::Each(200));
    // The first occurrence gives four rows, the next two one placeholder row each, and the last
    // one its single signal: 4 + 1 + 1 + 1 = 7.
    EXPECT_THAT(output("READOUT_ID_INDEX"), ElementsAre(266, 394, 9999, 1024, -999, -999, 0));
    // A channel is 0.1 wide: 30.04 gives 300 and 1 gives 10. An energy that is NAN, or lacking
    // because the list is shorter than that of the readouts, gives -999.
    EXPECT_THAT(output("PI"), ElementsAre(300, -999, -999, -999, -999, -999, 10));
    // Layer 0 exists, so 99 stands for no layer.
    EXPECT_THAT(output("LAYER"), ElementsAre(1, 1, 99, 4, 99, 99, 0));
    // A strip tells one coordinate and leaves the other 0: 266 lies at (11, 0), 394 at (0, 11).
    // Without a strip both are -1.
    EXPECT_THAT(output("RAWX"), ElementsAre(11, 0, -1, 1, -1, -1, 1));
    EXPECT_THAT(output("RAWY"), ElementsAre(0, 11, -1, 0, -1, -1, 0));
    // Bit 6 comes with the bad PROC_STATUS, bit 8 with the lack of signals, and bit 2 with the
    // empty FLAG_TRIGPAT, whose signal is expanded all the same.
    EXPECT_THAT(output("RECO_STATUS"),
                ElementsAreArray(bitRows(16, {{}, {}, {}, {}, {6}, {8}, {2}})));
    // The 5 expanded signals are the first occurrence's four, with the one at 9999, and the last
    // one's. Placeholder rows don't count.
    for (const char* line : {"  TOTAL PROCESSED (ROWS):                  4\n",
                             "  BAD STATUS:                              1\n",
                             "  NO SIGNALS:                              1\n",
                             "  EXPANDED SIGNALS:                        5\n", "    LAYER 1:  2\n",
                             "    LAYER 4:  1\n"})
        EXPECT_THAT(result.out, HasSubstr(line));

    // The first occurrence has another identifier, so its four rows go and three remain.
    ASSERT_EQ(run({"occurrenceid=1"}).status, 0);
    EXPECT_THAT(output("READOUT_ID_INDEX"), ElementsAre(-999, -999, 0));

    // The coordinate along a strip may be undefined in place of 0.
    writeFits(folder / "remapping.fits", {imagerRemapping().key("TNULL6", 0).key("TNULL7", 0)});
    ASSERT_EQ(run().status, 0);
    // What was 0 becomes -1 and the rest stays: the first signal moves from (11, 0) to (11, -1).
    EXPECT_THAT(output("RAWX"), ElementsAre(11, -1, -1, 1, -1, -1, 1));
    EXPECT_THAT(output("RAWY"), ElementsAre(-1, 11, -1, -1, -1, -1, -1));
}

TEST_F(JvdwkzexpandTest, GivesEachSignalOfTheComptonCameraARow) {
    writeStripCalibration(folder.path(), "WKZ");
    const double silicon = comptonReadout(1, 2, 3), cdte = comptonReadout(200, 1, 1);
    writeFits(folder / "in.fits",
              {comptonOccurrences({{{"READOUT_ID_RMAP", Numbers{silicon, cdte, 9999}},
                                    {"EPI", Numbers{511, 1024, -1}},
                                    {"PHA", Numbers{1023, 7, 2047}},
                                    {"FLAG_CALMODE", 1}}})
                   .key("INSTRUME", "wkz1")
                   .key("DETNAM", "qk1")});
    ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(
        columnNames(folder / "out.fits", "EVENTS"),
        ElementsAre("TIME", "OCCURRENCE_ID", "CATEGORY", "FLAG_SEU", "FLAG_LCHK", "FLAG_TRIG",
                    "FLAG_TRIGPAT", "FLAG_HITPAT", "FLAG_FASTBGO", "LIVETIME", "PROC_STATUS",
                    "STATUS", "FLAG_LCHKQXO", "FLAG_CCBUSY", "FLAG_HITPAT_CC", "FLAG_CALMODE",
                    "READOUT_ID_INDEX", "PI", "RECO_STATUS", "MATTYPE"));
    EXPECT_THAT(output("FLAG_TRIG"), ElementsAre(5, 5, 5));
    // A channel is 0.5 wide here: 511 gives 1022. 1024 would give 2048 and -1 a negative channel,
    // and -999 stands for both.
    EXPECT_THAT(output("PI"), ElementsAre(1022, -999, -999));
    EXPECT_THAT(output("MATTYPE"), ElementsAre(1, 2, -999));
    EXPECT_THAT(output("RECO_STATUS"), ElementsAreArray(bitRows(40, {{3}, {3}, {3}})));
    EXPECT_THAT(result.out, Not(HasSubstr("COUNTS PER LAYER")));

    result = run({"expandcol=pha"});
    // Heights go into PI unscaled, even that of readout 9999, which has no MATTYPE.
    EXPECT_THAT(output("PI"), ElementsAre(1023, 7, 2047));
    EXPECT_THAT(result.out, HasSubstr("Output expanded on PHA columns"));
    // An unusable column name doesn't end the run: the channels come from EPI, as without the
    // parameter.
    result = run({"expandcol=PI"});
    EXPECT_THAT(output("PI"), ElementsAre(1022, -999, -999));
    EXPECT_THAT(result.out, HasSubstr("Invalid value of expandcol parameter"));
}

TEST_F(JvdwkzexpandTest, RefusesWhatItCantUse) {
    writeStripCalibration(folder.path(), "JVD");
    const struct {
        const char *key, *value, *message;
        std::vector<std::string> changes = {};
    } cases[] = {
        {"INSTRUME", "QMV", "wrong INSTRUME value; should be JVD1, JVD2, WKZ1, or WKZ2"},
        {"DETNAM", "QK1", "wrong DETNAM value; should be CAMERA"},
        {"INSTRUME", "WKZ1", "wrong DETNAM value; should be QK1, QK2, or QK3"},
        {"DATAMODE", "NORMAL1", "expecting underscore character in input DATAMODE"},
        {"DETNAM", "CAMERA", "badpix.fits", {"outfile=badpix.fits", "clobber=yes"}},
    };
    for (const auto& [key, value, message, changes] : cases) {
        writeFits(folder / "in.fits", {imagerOccurrences({{}}).key(key, value)});
        expectError(changes, message);
    }
    // With clobber=yes the output could have replaced this input, so its rows must still be there
    // after the refusal.
    EXPECT_GT(countRows(folder / "badpix.fits", "BADPIX"), 0);
}
