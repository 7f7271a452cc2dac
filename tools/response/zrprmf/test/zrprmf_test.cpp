/*
 * Runs the whole tool on small FITS files and checks its matrix, headers, warnings and errors. The
 * fixture writes a spectrum file with a weighting map and a calibration file with two tables; a
 * test overwrites what it wants to vary and then runs the tool with changed parameters where
 * needed. Several tests tell which profile was used by the width of the line at 5 keV, so their
 * subregions differ in FWHM.
 */
#include <cmath>
#include <filesystem>
#include <gmock/gmock.h>

#include "testdata/lineprofiles.h"
#include "testdata/readmatrix.h"
#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::HasSubstr;
using testing::Optional;

namespace {

using Arguments = std::vector<std::string>;
using Pixels = std::vector<std::vector<double>>;

/// Two pixels beside each other, of 320 detector pixels each way.
FitsTable weightMap(const Pixels& counts = {{3, 1}}) {
    // With offsets of 1 and a WMREBIN of 320, the pixels stand at X 1 and 321, both at Y 1.
    // Subregions 300 pixels wide that begin at X 1 and 301 therefore hold one pixel each, with 3
    // and 1 counts.
    return FitsTable::image("WMAP", counts)
        .key("INSTRUME", "ZRP")
        .key("TELESCOP", "QORVAN")
        .key("MTYPE1", "DET")
        .key("TSTART", 1000.0)
        .key("TSTOP", 2000.0)
        .key("DATAMODE", "WINDOW1")
        .key("CISTATUS", 0)
        .key("X-OFFSET", 1)
        .key("Y-OFFSET", 1)
        .key("WMREBIN", 320)
        .key("DATE-OBS", "2016-03-01T12:34:56");
}

// readWeightMap moves to this extension and asks for the range of CHANNEL, so a spectrum file
// needs it beside the map.
FitsTable spectrum() { return FitsTable("SPECTRUM", {{"CHANNEL", "J"}}).row({0}); }

class Zrprmf : public ToolTest {
protected:
    /// Photons of 5 and 6 keV in channels of 10 eV.
    Zrprmf()
        : ToolTest("zrprmf", {"infile=in.fits", "outfile=!out.rmf", "rmfparam=par.fits",
                              "eminin=4500", "dein=1000", "nchanin=2", "deout=10", "nchanout=800",
                              "rmfthresh=0", "logfile=NONE"}) {
        writeFits(folder / "in.fits", {weightMap(), spectrum()});
        // The first table serves the map's WINDOW1. The second has 0.3 keV in both subregions, a
        // width that shows when it was taken instead.
        const std::vector<Subregion> both{{0, 1, 0.1}, {0, 301, 0.2}};
        writeFits(folder / "par.fits", {profiles(both), profiles({{0, 1, 0.3}, {0, 301, 0.3}})});
    }

    /// The FWHM of the first row, in keV, when it has the profile of one subregion.
    double widthOfLine() const {
        const std::vector<double> row = readMatrix(folder / "out.rmf")[0];
        // The area of a Gaussian divided by its height is sigma times the root of 2 pi, and 2.3548
        // turns sigma into the FWHM. Channel 500 begins at the line's 5 keV and stands for the
        // height. A mixture of different widths would give a value that belongs to none of them.
        return sumOf(row) * 0.01 / row[500] / std::sqrt(2 * M_PI) * 2.3548;
    }
};

/// The same spectrum file, with its map as tiles in a table.
void compressMap(const std::string& path, const std::string& output) {
    fitsfile *plain = nullptr, *packed = nullptr;
    // The cfitsio calls do nothing once status holds an error, so the single check at the end
    // covers all the steps.
    int status = 0;
    fits_open_file(&plain, path.c_str(), READONLY, &status);
    fits_create_file(&packed, output.c_str(), &status);
    // The map is in the second HDU and the spectrum in the third. Only the map is compressed; the
    // spectrum is copied as it is.
    fits_movabs_hdu(plain, 2, nullptr, &status);
    fits_img_compress(plain, packed, &status);
    fits_movabs_hdu(plain, 3, nullptr, &status);
    fits_copy_hdu(plain, packed, 0, &status);
    fits_close_file(packed, &status);
    fits_close_file(plain, &status);
    ASSERT_EQ(status, 0);
}

}  // namespace

TEST_F(Zrprmf, MixesTheProfilesByTheirCounts) {
    ASSERT_EQ(run().status, 0);
    const std::vector<double> row = readMatrix(folder / "out.rmf")[0];
    const auto expected = [](double energy) {
        double sum = 0;
        // Of the 4 counts, 3 lie in the subregion with 0.1 keV and 1 in that with 0.2 keV.
        for (const auto& [weight, fwhm] : {std::pair(0.75, 0.1), std::pair(0.25, 0.2)}) {
            const double sigma = fwhm / 2.3548200450309493;
            // Densities by keV, whose sums over channels of 10 eV are 100 and start at 1.
            sum += weight * std::exp(-0.5 * std::pow((energy - 5) / sigma, 2)) / sigma /
                   std::sqrt(2 * M_PI) / 101;
        }
        return sum;
    };
    // Densities are compared at the middle of a channel, which is 5.005 keV for channel 500.
    for (int channel = 480; channel < 520; ++channel)
        ASSERT_NEAR(row[channel], expected(0.01 * channel + 0.005), 1e-6) << channel;

    compressMap(folder / "in.fits", folder / "packed.fits");
    ASSERT_EQ(run({"infile=packed.fits"}).status, 0);
    // The way the map is stored must not change the result at all, so the rows are compared
    // exactly.
    EXPECT_EQ(readMatrix(folder / "out.rmf")[0], row);
}

TEST_F(Zrprmf, DescribesTheMatrixInItsHeaders) {
    // The value differs from the 0 that weightMap sets, so the headers must follow the map to
    // pass.
    writeFits(folder / "in.fits", {weightMap().key("CISTATUS", 1), spectrum()});
    ASSERT_EQ(run().status, 0);
    // The date and time are the two halves of DATE-OBS around its T. The last channel is 799
    // because nchanout is 800 and channels count from 0.
    const struct {
        const char *extension, *key, *value;
    } cases[] = {
        {"MATRIX", "INSTRUME", "ZRP"},
        {"MATRIX", "CVSD0001", "2016-03-01"},
        {"MATRIX", "CVST0001", "12:34:56"},
        {"MATRIX", "CDES0001", "ZRP RMF based on ground calibration"},
        {"MATRIX", "CBD10001", "CHAN(0-799)"},
        {"MATRIX", "CBD20001", "CISTATUS(1)"},
        {"EBOUNDS", "CISTATUS", "1"},
        {"EBOUNDS", "TLMAX1", "799"},
    };
    for (const auto& [extension, name, value] : cases)
        EXPECT_THAT(readKey(folder / "out.rmf", extension, name), Optional(std::string(value)))
            << extension << " " << name;
}

TEST_F(Zrprmf, TakesTheProfilesOfTheObservation) {
    // The only pixel is at (1, 1), so a subregion that begins at X 301 gets no counts and the line
    // has the width of a single profile.
    writeFits(folder / "in.fits", {weightMap({{1}}), spectrum()});
    // The middle of the observation is at 1500.
    const struct {
        // The rows used are those with the latest TIME up to 1500, that time included. When all
        // are later, the earliest are used. A filler row without corners must not disturb the
        // choice, even if it has no TIME.
        const char* name;
        std::vector<Subregion> subregions;
        double width;
    } cases[] = {
        {"a single row", {{0, 1, 0.1}}, 0.1},
        {"the last epoch has one row", {{0, 1, 0.1}, {0, 301, 0.1}, {1400, 1, 0.2}}, 0.2},
        {"the last epoch begins at the middle", {{0, 1, 0.1}, {1500, 1, 0.2}}, 0.2},
        {"between epochs", {{0, 1, 0.1}, {1200, 1, 0.2}, {1501, 1, 0.3}}, 0.2},
        {"before all epochs", {{1600, 1, 0.1}, {1700, 1, 0.2}}, 0.1},
        {"beside a filler row", {{0, NAN, 0.1}, {0, 1, 0.2}}, 0.2},
        {"beside one without TIME", {{0, 1, 0.2}, {NAN, NAN, 0.1}}, 0.2},
    };
    for (const auto& [name, subregions, width] : cases) {
        writeFits(folder / "par.fits", {profiles(subregions)});
        const ProgramResult result = run();
        ASSERT_EQ(result.status, 0) << name << result.err;
        // Channel 500's middle is 0.005 keV off the line, which makes a width of 0.1 come out
        // about 0.0007 too large. The tolerance covers that and is far below the steps of 0.1
        // between the cases.
        EXPECT_NEAR(widthOfLine(), width, 0.002) << name;
    }
}

TEST_F(Zrprmf, FollowsTheDataMode) {
    // The mode is in lower case on purpose: it must still select the second table.
    writeFits(folder / "in.fits", {weightMap().key("DATAMODE", "window2"), spectrum()});
    ASSERT_EQ(run().status, 0);
    EXPECT_NEAR(widthOfLine(), 0.3, 0.002);
}

TEST_F(Zrprmf, FindsProfilesInTheCalibrationDatabase) {
    // Both entries name the same file and fit WINDOW1, so CISTATUS decides. The map has 0, which
    // leads to the second table and its width of 0.3 keV.
    const auto database =
        writeCalibrationDatabase(folder.path(), {{"par.fits", "QORVAN", "ZRP", "RMF_PARAMETERS", 1,
                                                  "2000-01-01", "DATAMODE(WINDOW1);CISTATUS(1)"},
                                                 {"par.fits", "QORVAN", "ZRP", "RMF_PARAMETERS", 2,
                                                  "2000-01-01", "DATAMODE(WINDOW1);CISTATUS(0)"}});
    const ProgramResult result = run({"rmfparam=QUIRN"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_NEAR(widthOfLine(), 0.3, 0.002);
}

TEST_F(Zrprmf, WarnsOfProfilesForOtherSettings) {
    // Text that can't be parsed as a boundary counts as fitting, so the last case expects no
    // warning.
    const struct {
        const char* validity;
        bool fits;
    } cases[] = {{"CISTATUS(0)", true}, {"CISTATUS(1)", false}, {"no boundary", true}};
    for (const auto& [validity, fits] : cases) {
        writeFits(folder / "par.fits", {profiles({{0, 1, 0.1}})
                                            .key("CBD10001", "DATAMODE(WINDOW1)")
                                            .key("CBD20001", validity)});
        const ProgramResult result = run();
        EXPECT_EQ(result.status, 0) << result.err;
        const std::string warning = std::string("is made for ") + validity;
        // The run succeeds either way; only the presence of the warning depends on the validity.
        EXPECT_EQ((result.out + result.err).find(warning) == std::string::npos, fits) << validity;
    }
}

TEST_F(Zrprmf, WarnsOfChannelsThatSpectraDoNotHave) {
    EXPECT_THAT(run({"deout=12", "eminout=300", "chatter=1"}).err,
                HasSubstr("The matrix has channels of 12 eV from 300 eV on, but those of PI have "
                          "6 eV and begin at 0."));
    // A wrong width or a wrong start is enough for the warning by itself. Channels of 6 eV from 0
    // on leave the error output empty.
    EXPECT_THAT(run({"deout=12"}).err, HasSubstr("12 eV from 0 eV on"));
    EXPECT_THAT(run({"deout=6", "eminout=300"}).err, HasSubstr("6 eV from 300 eV on"));
    EXPECT_EQ(run({"deout=6"}).err, "");
}

TEST_F(Zrprmf, RefusesWhatItCantUse) {
    const std::vector<Subregion> one{{0, 1, 0.1}};
    // Each case departs from a usable set of map, table and parameters, and gives a part of the
    // message that this must cause.
    const struct {
        // Subregions at 1, 100 and 301 all meet the map, one more than the NSUBREG of 2, while one
        // at 5000 misses it. A left edge of -1 is the column's mark for a missing value. A row
        // with corners but no TIME is an error, unlike a filler row.
        const char* message;
        FitsTable map, table;
        Arguments changes = {};
    } cases[] = {
        {"should be ZRP, not QMV", weightMap().key("INSTRUME", "QMV"), profiles(one)},
        {"Invalid coordinate type in WMAP image", weightMap().key("MTYPE1", "SKY"), profiles(one)},
        {"unexpected value for DATE-OBS keyword: 2016-03-01;",
         weightMap().key("DATE-OBS", "2016-03-01"), profiles(one)},
        {"No image in PHA file in.fits", FitsTable("WMAP", {{"A", "J"}}), profiles(one)},
        {"must be either Window1 or Window2", weightMap().key("DATAMODE", "WINDOW3"),
         profiles(one)},
        {"INSTRUME keyword in inputfile should be ZRP, not XYZ", weightMap(),
         profiles(one).key("INSTRUME", "XYZ")},
        {"Invalid data for TIME column in RMF file at row 1", weightMap(), profiles({})},
        {"more than its NSUBREG of 2", weightMap(),
         profiles({{0, 1, 0.1}, {0, 100, 0.1}, {0, 301, 0.1}})},
        {"par.fits has no TIME in row 2", weightMap(), profiles({{0, 1, 0.1}, {NAN, 100, 0.1}})},
        {"par.fits has a subregion without one of its corners", weightMap(),
         profiles({{0, 1, 0.1}, {0, -1, 0.1}})},
        {"ENERGY of par.fits", weightMap(), profiles(one, {1})},
        {"ENERGY of par.fits", weightMap(), profiles(one, {1, 3, 2})},
        {"Sum of all weights in subregions is zero", weightMap({{0, -1}}), profiles(one)},
        {"Sum of all weights in subregions is zero", weightMap(), profiles({{0, 5000, 0.1}})},
        {"Error creating response. Primary FWHM should not be zero", weightMap(),
         profiles({{0, 1, 0}})},
        {"deout parameter should be a positive", weightMap(), profiles(one), {"deout=-1"}},
        {"dein parameter should be a positive", weightMap(), profiles(one), {"dein=x"}},
        {"par.fits", weightMap(), profiles(one), {"outfile=!par.fits"}},
    };
    // The outfile parameter begins with an exclamation mark, which allows overwriting, yet a
    // failed run must leave the old file as it was.
    writeText(folder / "out.rmf", "old");
    for (const auto& [message, map, table, changes] : cases) {
        writeFits(folder / "in.fits", {map, spectrum()});
        writeFits(folder / "par.fits", {table});
        // The last case names the calibration file itself as the output, so its content is kept
        // here to show that it survives.
        const std::string calibration = readText(folder / "par.fits");
        expectError(changes, message);
        EXPECT_EQ(readText(folder / "out.rmf"), "old") << message;
        EXPECT_EQ(readText(folder / "par.fits"), calibration) << message;
    }
}

TEST_F(Zrprmf, MakesNoFileCalledNone) {
    const ProgramResult result = run({"outfile=none"});
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_FALSE(std::filesystem::exists(folder / "none"));
}
