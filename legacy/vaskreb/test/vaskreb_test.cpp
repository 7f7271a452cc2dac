/*
 * Runs the whole program on small images and reads back the pixels and keywords it writes. Each
 * test starts from the same three images and parameters and changes only what it is about, either
 * by writing an image anew or by passing parameters that replace the defaults. Expected values are
 * built from levels with the weights 1, 32 and 1024.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;

namespace {

using Rows = std::vector<std::vector<double>>;

struct Vaskreb : ToolTest {
    // Red reaches 62 and the others 31, so that the same intensity gives different levels. Some
    // pixels have one colour only, which shows its level undisturbed.
    Vaskreb()
        : ToolTest("vaskreb", {"rfile=red.fits", "gfile=green.fits", "bfile=blue.fits",
                               "outfile=out.fits", "cutmode=linear", "clobber=yes"}) {
        write("red.fits", {{0, 31, 62}, {5, 0, 0}});
        write("green.fits", {{0, 0, 31}, {0, 31, 0}});
        write("blue.fits", {{0, 0, 0}, {0, 0, 31}});
    }
    // OBJECT has to reach the output and BLANK has to be left out, so both are put into each
    // image.
    void write(const std::string& name, const Rows& rows) const {
        writeFits(folder / name,
                  {FitsTable::image("", rows).key("OBJECT", "Cas A").key("BLANK", -1)});
    }
    // Clobbering is on by default, so a test can call this several times, each run replacing the
    // last output.
    Rows encoded(const std::vector<std::string>& changes) const {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 0) << result.out << result.err;
        return readPixelRows(folder / "out.fits", "");
    }
};

constexpr double green = 32, blue = 32 * 32;

TEST_F(Vaskreb, EncodesThreeLevelsInAPixel) {
    // Red 31 of 62 is level 15, and 5 of 62 is 2.5, cut to 2. The greatest value, 31 * 1024 =
    // 31744, still fits 16 bits.
    EXPECT_THAT(encoded({}), ElementsAre(ElementsAre(0, 15, 31 + 31 * green),
                                         ElementsAre(2, 31 * green, 31 * blue)));
    EXPECT_EQ(readKey(folder / "out.fits", "", "BITPIX"), "16");
    EXPECT_EQ(readKey(folder / "out.fits", "", "VSKBASE"), "32");
    EXPECT_EQ(readKey(folder / "out.fits", "", "OBJECT"), "Cas A");
    EXPECT_EQ(readKey(folder / "out.fits", "", "BLANK"), std::nullopt);
    // The highest level is now 32, and 32 * 33 * 33 = 34848 needs 32 bits.
    EXPECT_THAT(encoded({"base=33"}).back(), ElementsAre(2, 32 * 33, 32 * 33 * 33));
    EXPECT_EQ(readKey(folder / "out.fits", "", "BITPIX"), "32");
}

TEST_F(Vaskreb, KnowsFourScales) {
    // Red is 31 of 62 here, alone in its pixel. The logarithms give 0.83 of 31, so 25; as the only
    // colour it is the brightest, so 31; and among the positive reds 5, 31 and 62 it is the
    // second, so level 2.
    const struct {
        const char* mode;
        double level;  ///< of red, where it has half of its highest intensity
    } cases[] = {{"LIN", 15}, {"log", 25}, {"Maxcol", 31}, {"HISTOGRAM", 2}};
    for (const auto& [mode, level] : cases)
        EXPECT_EQ(encoded({std::string("cutmode=") + mode})[0][1], level) << mode;
}

TEST_F(Vaskreb, TakesOneCutFromTheImage) {
    // Between 31 and 62, the lower value falls to level 0 and the upper one stays at 31.
    EXPECT_EQ(encoded({"rmin=31"})[0][2], 31 + 31 * green);
    EXPECT_EQ(encoded({"rmin=31"})[0][1], 0);
    EXPECT_EQ(encoded({"rmax=31"})[0][1], 31);
}

TEST_F(Vaskreb, LeavesUndefinedPixelsDark) {
    // The defined reds run from 10 to 41. The histogram has just the values 10, 20 and 41 to share
    // out, so the brightest gets level 3.
    write("red.fits", {{NAN, 10, 20}, {41, 10, 10}});
    for (const char* mode : {"linear", "log", "maxcol", "hist"}) {
        const Rows rows = encoded({std::string("cutmode=") + mode});
        EXPECT_EQ(rows[0][0], 0) << mode;
        // Few pixels fill as few levels of the histogram.
        EXPECT_EQ(rows[1][0], std::string(mode) == "hist" ? 3 : 31) << mode;
    }
    // If the undefined pixel counted as 0, the lower cut would be 0 and this pixel would get level
    // 7.
    EXPECT_EQ(encoded({})[0][1], 0);  // the lowest of the others
}

TEST_F(Vaskreb, MakesDarkImagesBlack) {
    // Without a positive pixel all boundaries are 0, and both 0 and -3 are at level 0.
    for (const char* name : {"red.fits", "green.fits", "blue.fits"}) write(name, {{0, 0}, {-3, 0}});
    EXPECT_THAT(encoded({"cutmode=hist"}), ElementsAre(ElementsAre(0, 0), ElementsAre(0, 0)));
}

TEST_F(Vaskreb, WantsRatesScaled) {
    // As integers these would all be 0. Scaled, the first row becomes 0, 31 and 62, the same as in
    // the usual red image.
    writeFits(folder / "rates.fits",
              {FitsTable::image("", {{0, 0.0031, 0.0062}, {0.001, 0, NAN}})});
    expectError({"rfile=rates.fits"},
                "The pixels of rates.fits don't differ in whole numbers, which alone count. "
                "Scale them: 'rates.fits[pixr X*1e4]'");
    EXPECT_THAT(encoded({"rfile=rates.fits[pixr X*1e4]"})[0], ElementsAre(0, 15, 31 + 31 * green));
}

TEST_F(Vaskreb, RefusesWhatItCannotCombine) {
    write("small.fits", {{1, 2, 3}});
    write("cut.fits", {{1, 2, 3}});
    promiseRows(folder / "cut.fits");
    // Its content is compared at the end, to see that no refused run has touched an existing
    // output.
    writeText(folder / "out.fits", "old");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"gfile=none.fits"}, "none.fits"},
        {{"rfile=cut.fits"}, "The red image cut.fits is cut short"},
        {{"bfile=small.fits"}, " Image size mismatch"},
        {{"cutmode=lo"}, "Invalid CUTMODE (Use HIST, LINEAR, LOG or MAXCOL)"},
        {{"gmin=5", "gmax=4"}, " Bad cut value (gmin >= gmax)"},
        {{"base=0"}, "BASE"},
        {{"base=1291"}, "BASE"},
        {{"clobber=no"}, " File already exists"},
        {{"outfile=red.fits"}, "red.fits"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    EXPECT_EQ(readText(folder / "out.fits"), "old");
    // The last case names the red image as the output, too; it must still be there with both its
    // rows.
    EXPECT_EQ(readPixelRows(folder / "red.fits", "").size(), 2);
}

}  // namespace
