/*
 * Runs the qwt tool on small files made for the purpose and compares the effective areas it writes
 * with products worked out by hand. The fixture EffectiveArea writes the files that both kinds of
 * detector share, and its two derived classes add their own files and choose the chain of modules.
 * A test changes some arguments, runs the tool and reads out.arf, so a successful run must come
 * before column or expectArea. That file stays in the folder between runs of one test, which is
 * why some later runs ask for clobber.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>

#include "mission/test/teldeffile.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// A table with rows at 0 and 10 keV, between which the tool interpolates: from 0 to 1, the value
// at 1.5 keV is 0.15.
FitsTable energyTable(const std::string& column, double atLow, double atHigh) {
    return FitsTable("TABLE", {{"ENERGY", "1D"}, {column, "1D"}}).row({0, atLow}).row({10, atHigh});
}

/// Three energy bins, a mirror whose area falls from 500 to 300 cm2 at 0 to 10 keV, and a
/// point-spread function of 2.4 mm that is the same everywhere.
class EffectiveArea : public ToolTest {
protected:
    EffectiveArea(const std::string& modules, const std::vector<std::string>& arguments)
        : ToolTest("qwt", withChanges({"modules=" + modules, "teldef=teldef.fits",
                                       "rmffile=matrix.rmf", "outfile=out.arf", "pos_xcen=0.3",
                                       "pos_ycen=0.3", "psf_file=psf.fits", "psf_pixel_size=0.05",
                                       "ea_file=area.fits", "shieldfile=shield.fits"},
                                      arguments)) {
        FitsTable matrix("SPECRESP MATRIX", {{"ENERG_LO", "1D"}, {"ENERG_HI", "1D"}});
        // The bins are 1 to 2, 2 to 4 and 4 to 8 keV, with their middles at 1.5, 3 and 6.
        for (const double low : {1, 2, 4}) matrix.row({low, 2 * low});
        writeFits(folder / "matrix.rmf", {FitsTable("EBOUNDS", {{"CHANNEL", "1I"}}), matrix});
        // Given in eV and square meters so that the units have to be converted: 0.05 m2 at 0 eV is
        // 500 cm2, and 10000 eV is 10 keV.
        writeFits(folder / "area.fits",
                  {FitsTable("TABLE", {{"ENERGY", "1D", "eV"}, {"Area", "1D", "m**2"}})
                       .row({0, 0.05})
                       .row({10000, 0.03})
                       .row({0, 0})});  // never filled
        // Half of the light passes at all energies. The last row has neither energy nor value and
        // must be passed over.
        writeFits(folder / "shield.fits", {energyTable("TRANSMISSION", 0.5, 0.5).row({NAN, NAN})});
        // Nothing is known of the first pixel: it counts as dark.
        std::vector<std::vector<double>> psf(48, std::vector<double>(48, 1 / 2304.0));
        // The 48 by 48 pixels of 0.05 mm make 2.4 mm and share the light evenly. The lost pixel
        // takes 1/2304, about 0.0004, which is within the tolerance of expectArea.
        psf[0][0] = NAN;
        writeFits(folder / "psf.fits", {FitsTable::image("", psf)});
    }

    std::vector<double> column(const std::string& name) const {
        return readColumn(folder / "out.arf", "SPECRESP", name);
    }

    /// Checks SPECRESP, by the area times the shield and what else the light passes.
    void expectArea(double share, const std::vector<double>& transmissions) const {
        // The area falls by 20 cm2 per keV: 500 less 30, 60 and 120 at 1.5, 3 and 6 keV.
        const double areas[] = {470, 440, 380};  // in the middle of each bin
        for (int bin = 0; bin < 3; ++bin) {
            // The shield lets half through, so 470 becomes 235.
            EXPECT_NEAR(column("EFFAREA")[bin], areas[bin] / 2, 1e-4);
            // The tolerance is the light of between four and five pixels of the point-spread
            // function, as the edge of a region cuts through pixels.
            EXPECT_NEAR(column("EXPOSURE")[bin], share * transmissions[bin], 2e-3);
            EXPECT_NEAR(column("SPECRESP")[bin], column("EFFAREA")[bin] * column("EXPOSURE")[bin],
                        1e-4);
        }
    }
};

// Uses a circle of 0.6 mm radius around the source, which stands at 0.3 mm on both axes.
class CcdArea : public EffectiveArea {
protected:
    CcdArea()
        : EffectiveArea("QPWarfRoot,VMQeffectiveArea,VMQthermalShield,QPWcalcExposure,QPWarfBuild",
                        {"position_type=point_qpwxy_mm", "reg_xcen=0.3", "reg_ycen=0.3",
                         "reg_rmin=0", "reg_rmax=0.6"}) {
        writeFits(folder / "teldef.fits", {headerOf(ccdKeywords(2, 128))});
    }
};

TEST_F(CcdArea, IsMirrorTimesShieldTimesShareOfTheLight) {
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("ENERG_LO"), ElementsAre(1, 2, 4));
    EXPECT_THAT(column("ENERG_HI"), ElementsAre(2, 4, 8));
    // The circle covers 1.131 of the 5.76 mm2 over which the light is spread, a share of 0.196.
    expectArea(M_PI * 0.36 / 5.76, {1, 1, 1});

    // The image in front of the table holds the light of the region times a million, so its sum
    // must be near 196350. Negative pixels are left out of the sum.
    double light = 0;
    for (const auto& row : readPixelRows(folder / "out.arf", ""))
        for (const double pixel : row) light += std::max(pixel, 0.0);
    EXPECT_NEAR(light / 1e6, column("EXPOSURE")[0], 1e-5);
    EXPECT_EQ(readKey(folder / "out.arf", "", "HDUCLAS2"), "WMAP");
    EXPECT_EQ(readKey(folder / "out.arf", "SPECRESP", "INSTRUME"), "QPW0");
}

TEST_F(CcdArea, FailsWithAReasonAndWithoutAFile) {
    writeFits(folder / "cube.fits", {FitsTable("TABLE", {{"TIME", "1D"}})});
    writeText(folder / "old.arf", "kept");
    writeFits(
        folder / "falling.fits",
        {FitsTable("TABLE", {{"ENERGY", "1D"}, {"Area", "1D"}}).row({10, 300}).row({0, 500})});
    // The table begins at 20 keV, above the highest bin, which ends at 8, so the area is 0 in all
    // of them.
    writeFits(
        folder / "high.fits",
        {FitsTable("TABLE", {{"ENERGY", "1D"}, {"Area", "1D"}}).row({20, 500}).row({30, 500})});
    // Here a row has an energy but no value, which is an error, unlike the wholly empty row in
    // shield.fits.
    writeFits(folder / "gap.fits", {energyTable("TRANSMIS", 0.5, NAN)});
    // The message has to name the cause, not just any failure. The 219 is CFITSIO's status for a
    // column that isn't there; and a "!" must not let the output replace the matrix that the run
    // reads.
    const struct {
        const char *change, *message;
    } cases[] = {{"position_type=SKY", "QMBGet('position_type') failed"},
                 {"region_type=BOX", "QMBGet('region_type') failed"},
                 {"teldef=none.fits", "QPW teldef file 'none.fits' open failed"},
                 {"rmffile=none.fits", "QPW RMF file 'none.fits' open failed"},
                 {"rmffile=area.fits", "no SPECRESP extension in 'area.fits'"},
                 {"modules=QPWarfRoot,QPWarfBuild,VMQeffectiveArea", "the last module must be"},
                 {"outfile=none", "output ARF name not specified"},
                 {"outfile=old.arf", "creating ARF file 'old.arf' failed"},
                 {"outfile=!matrix.rmf", "creating ARF file '!matrix.rmf' failed"},
                 {"ea_file=none.fits", "VMQ effective area table 'none.fits' open failed"},
                 {"ea_file=shield.fits", "Energy/Area column read error for 'shield.fits'"},
                 {"ea_file=falling.fits", "the energies in 'falling.fits' don't rise"},
                 {"ea_file=high.fits", "the effective area is 0 at all energies"},
                 {"shieldfile=gap.fits", "a number is missing in row 2 of 'gap.fits'"},
                 {"shieldfile=area.fits", "fits_get_colunm('TRANSMIS') failed (219)"},
                 {"psf_file=none.fits", "VMQ image file 'none.fits' open failed"},
                 {"psf_pixel_size=0", "invalid pixel size (0.000000 mm)"}};
    for (const auto& [change, message] : cases) {
        expectError({change}, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.arf")) << change;
    }
    // The next two chains have valid names and order, but a module in them lacks what an earlier
    // one should supply: events in one, the position in the other.
    writeCalorimeter(folder / "calorimeter.fits");
    expectError({"modules=QPWarfRoot,ZHVpixelToXY,QPWarfBuild", "zhv_teldef=calorimeter.fits"},
                "ZHVeventFitsRD must come first");
    expectError({"modules=QPWarfRoot,ZHVcalcExposure,QPWarfBuild"},
                "no module before this one gives NORVARF:POS:ZHV_XMM");
    // The refused outputs must be untouched: the old text is the same, and the matrix has its
    // three rows.
    EXPECT_EQ(readText(folder / "old.arf"), "kept");
    EXPECT_EQ(countRows(folder / "matrix.rmf", "SPECRESP MATRIX"), 3);
}

TEST_F(CcdArea, TakesFilesFromTheCalibrationDatabase) {
    const auto database = writeCalibrationDatabase(
        folder.path(),
        {{"teldef.fits", "PRUVEK", "QPW0", "TELDEF"}, {"shield.fits", "PRUVEK", "VMQ", "FTRANS"}});
    const ProgramResult result =
        run({"teldef=QUIRN", "instrume=QPW0", "shieldfile=quirn"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("teldef.fits' (QUIRN)"));
    EXPECT_THAT(result.out, HasSubstr("shield.fits' (QUIRN)"));
    // The file found through the database is an input like one named directly, so "!" must not
    // replace it either.
    const ProgramResult replacing =
        run({"teldef=QUIRN", "instrume=QPW0", "outfile=!teldef.fits"}, database);
    EXPECT_THAT(replacing.err, HasSubstr("creating ARF file '!teldef.fits' failed"));

    // The database knows no QPW1. With clobber, the out.arf of the first run can't be the reason
    // for the failure.
    const ProgramResult missing = run({"teldef=QUIRN", "instrume=QPW1", "clobber=yes"}, database);
    EXPECT_EQ(missing.status, 1);
    EXPECT_THAT(missing.err, HasSubstr("no QUIRN entry for 'TELDEF'"));
}

// Selects pixels instead of a circle, and has the exposure computed before shield and mirror, so
// the product must not depend on the modules' order.
class CalorimeterArea : public EffectiveArea {
protected:
    CalorimeterArea()
        : EffectiveArea("ZHVarfRoot,ZHVcalcExposure,VMQthermalShield,VMQeffectiveArea,ZHVarfBuild",
                        {"position_type=POINT_ZHVXY", "pixel_select=0-31"}) {
        writeCalorimeter(folder / "teldef.fits");
        // Transmits a tenth of the light per keV: 0.15, 0.3 and 0.6 in the middle of the three
        // bins.
        writeFits(folder / "filter.fits", {energyTable("TRANSMIS", 0, 1)});
        writeFits(folder / "efficiency.fits", {energyTable("QE", 0.5, 0.5)});
    }
};

TEST_F(CalorimeterArea, CountsSelectedPixelsBehindTheirFilters) {
    // The middle of pixel 12 is at 0.3 mm, and the image reaches two pixels to each side. A table
    // without a row hinders no light.
    writeFits(folder / "empty.fits", {FitsTable("TABLE", {{"ENERGY", "1D"}, {"TRANSMIS", "1D"}})});
    // The light covers four by four pixels, so one pixel gets a sixteenth, 0.0625.
    ASSERT_EQ(run({"pixel_select=12", "bf_file=empty.fits"}).status, 0);
    expectArea(0.0625, {1, 1, 1});
    // The same filter stands in the way twice, which squares its transmission, and the efficiency
    // halves the rest: 0.15 * 0.15 / 2 is 0.01125 in the first bin. NONE stands for no filter.
    const std::vector<std::string> filtered{"clobber=yes", "fw_file=filter.fits",
                                            "gv_file=filter.fits", "bf_file=NONE",
                                            "qe_file=efficiency.fits"};
    // Pixels 0 to 31 count here, and 3.5 of the image's 4 rows of pixels fall on them, a share of
    // 0.875.
    const ProgramResult result = run(filtered);
    ASSERT_EQ(result.status, 0) << result.err;
    // The image reaches half a pixel beyond the array, which is four pixels high.
    expectArea(0.875, {0.15 * 0.15 / 2, 0.3 * 0.3 / 2, 0.6 * 0.6 / 2});
}

// No energy bins is no error: the run succeeds and the table is there with 0 rows. The extension's
// name MATRIX is accepted as well as SPECRESP MATRIX.
TEST_F(CalorimeterArea, GivesAFileWithoutRowsForAnEmptyMatrix) {
    writeFits(folder / "matrix.rmf",
              {FitsTable("MATRIX", {{"ENERG_LO", "1D"}, {"ENERG_HI", "1D"}})});
    EXPECT_EQ(run().status, 0);
    EXPECT_EQ(countRows(folder / "out.arf", "SPECRESP"), 0);
}

TEST_F(CalorimeterArea, TakesItsSettingsFromMenus) {
    // The answers have to come in the order in which the chain asks, and each EXIT leaves one
    // menu. POSITION_TYPE takes three lines, the type and both coordinates.
    const std::string input =
        "TELDEF\nteldef.fits\nRMFFILE\nmatrix.rmf\nARFFILE\nout.arf\n"
        "POSITION_TYPE\nPOINT_ZHVXY\n0.3\n0.3\nEXIT\nPIXEL_SELECT\n12\nSHOW\nEXIT\n"
        "IMAGE_file\npsf.fits\nPIXEL_SIZE\n0.05\nEXIT\n"
        "SHIELDFILE\nshield.fits\nEXIT\nAREA_file\narea.fits\nEXIT\n";
    const ProgramResult result = run({"menu=yes"}, {}, input);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("    PIXEL_SELECT        [12]\n"));
    // Pixel 12 chosen in the menu must give the same sixteenth as when it comes from the parameter
    // file.
    expectArea(0.0625, {1, 1, 1});
}

}  // namespace
