/*
 * Runs the whole tool on small files written for each test and checks its tables, keywords, image
 * and messages. The fixture fills a folder with a standard set of input and sets default
 * arguments. A test replaces input by writing a file of the same name before the run, and
 * arguments by passing others to run. The helpers column, key and image read out.fits, so they
 * show the result of the latest successful run.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <memory>

#include "libtrasvfits/teldef.h"
#include "testdata/alignment.h"
#include "testdata/areacalibration.h"
#include "testdata/attitudetable.h"
#include "testdata/definition.h"
#include "testdata/instrumentmap.h"
#include "testdata/observation.h"
#include "testing/calibrationdatabase.h"
#include "testing/imagespot.h"
#include "testing/tooltest.h"

using testing::AllOf, testing::DoubleNear, testing::Each, testing::ElementsAre, testing::HasSubstr;
using testing::Pointwise;

namespace {

using Rows = std::vector<std::vector<double>>;

constexpr double arcmin = 1 / 60.0;  // degrees

// x and y count from 1, as DETX and DETY do, and must not exceed size.
Rows onePixel(int size, int x, int y) {
    Rows pixels(size, std::vector<double>(size));
    pixels[y - 1][x - 1] = 1;
    return pixels;
}

/// Observations with detectors of 6 x 6 pixels. The target is 0.5 arcmin off the axis for 60 s,
/// then 1.5 arcmin for 40 s.
struct Qorexpmap : ToolTest {
    Qorexpmap()
        : ToolTest("qorexpmap", {"ehkfile=ehk.fits", "gtifile=gti.fits", "instrume=ZRP",
                                 "instmap=ZRP.map", "badimgfile=none", "pixgtifile=none",
                                 "outfile=out.fits", "delta=1", "stopsys=DET", "clobber=yes"}) {
        writeFits(folder / "gti.fits", {goodTimes({{100, 200}})});
        // The same good times as in gti.fits, together with the events that runs for QMV need.
        writeFits(folder / "events.fits",
                  {goodTimes({{100, 200}}), calorimeterEvents("OPEN2", "CLOSED")});
        for (const std::string instrument : {"ZRP", "QMV", "JVD1", "JVD2"})
            writeFits(folder / (instrument + ".map"), {instrumentMap(instrument, pixelsInUse(6))});
        // Each row has the time, right ascension, declination and roll, and its attitude holds
        // until the next row. The good times end at 200, so the row at 160 counts for 40 s, and
        // the one at 210 only ends it.
        writeFits(folder / "ehk.fits", {housekeeping({{100, 80, 20 - .5 * arcmin, 30},
                                                      {130, 80, 20 - .5 * arcmin, 30},
                                                      {160, 80, 20 - 1.5 * arcmin, 30},
                                                      {210, 80, 20, 30}})});
    }
    std::vector<double> column(const std::string& table, const std::string& name) const {
        return readColumn(folder / "out.fits", table, name);
    }
    std::optional<std::string> key(const std::string& table, const std::string& name) const {
        return readKey(folder / "out.fits", table, name);
    }
    Rows image() const { return readPixelRows(folder / "out.fits", ""); }
};

}  // namespace

TEST_F(Qorexpmap, TellsWhereAndWhenTheTargetWas) {
    // The name is given in lower case, yet the output below must have it in upper case.
    const ProgramResult result = run({"instrume=zrp"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("OFFAXISHIST", "TIMEINTERVAL"), ElementsAre(60, 40));
    EXPECT_THAT(column("OFFAXISHIST", "FRACTION"), ElementsAre(0.6, 0.4));
    EXPECT_THAT(column("OFFAXISHIST", "OFFAXISVAL"),
                Pointwise(DoubleNear(1e-8), std::vector{0.5, 1.5}));
    // With delta=1 the rings are 1 arcmin wide: 0.5 falls into the one that ends at 1, 1.5 into
    // the one that ends at 2.
    EXPECT_THAT(column("OFFAXISHIST", "OFFAXISHI"), ElementsAre(1, 2));
    EXPECT_THAT(column("OFFAXISHIST", "AZIMUTHLO"), ElementsAre(0, 90));
    EXPECT_THAT(column("OFFAXISHIST", "PA_NOMXP"), ElementsAre(30, 30));
    EXPECT_THAT(column("OFFAXISHIST", "DEC_PNT"),
                Pointwise(DoubleNear(1e-9), std::vector{20 - .5 * arcmin, 20 - 1.5 * arcmin}));
    EXPECT_EQ(key("OFFAXISHIST", "INSTRUME"), "ZRP");
    EXPECT_EQ(key("OFFAXISHIST", "CREATOR"), "qorexpmap");
    EXPECT_EQ(key("OFFAXISHIST", "OBJECT"), "target") << "as in the housekeeping";
    EXPECT_EQ(std::stod(*key("OFFAXISHIST", "EXPOSURE")), 100);
    EXPECT_EQ(std::stod(*key("OFFAXISHIST", "CRPIX1")), 1);
    EXPECT_EQ(key("OFFAXISHIST", "NUMEXMAP"), "2");
    EXPECT_EQ(key("OFFAXISHIST", "NUMTHETA"), "2");
    // The mean is weighted by time: 0.6 * 0.5 + 0.4 * 1.5 = 0.9 arcmin off the target.
    EXPECT_NEAR(std::stod(*key("OFFAXISHIST", "DEC_PNT")), 20 - .9 * arcmin, 1e-9);

    // The rows at 100 and 130 have the same attitude and share one exposure, which lasts until the
    // attitude changes at 160.
    EXPECT_THAT(column("GTIEXP001", "START"), ElementsAre(100));
    EXPECT_THAT(column("GTIEXP001", "STOP"), ElementsAre(160));
    EXPECT_THAT(column("GTIEXP002", "START"), ElementsAre(160));
    EXPECT_EQ(std::stod(*key("GTIEXP002", "TSTOP")), 200);
    EXPECT_EQ(countRows(folder / "out.fits", "PARTIALEXP002"), 0);
    // In DET both pointings add up, 60 + 40 s, wherever the target was.
    EXPECT_THAT(image(), Each(Each(100)));
    EXPECT_EQ(key("", "NUMEXMAP"), "2");
    EXPECT_EQ(std::stod(*key("", "EXPOSURE")), 100) << "not that of the housekeeping";
    EXPECT_EQ(key("", "CTYPE1"), "DETX");
    EXPECT_EQ(key("", "CUNIT1"), std::nullopt);
    // In DET the axes count pixels, so the reference value equals the reference pixel and the step
    // is 1.
    EXPECT_EQ(std::stod(*key("", "CRVAL2")), std::stod(*key("", "CRPIX2")));
    EXPECT_EQ(std::stod(*key("", "CDELT1")), 1);
}

TEST_F(Qorexpmap, LeavesOutWhenPixelsWereOff) {
    Rows pixels(6, std::vector<double>(6));
    // From the left: inactive, calibration source, bad, and three good pixels.
    pixels[0] = {-1, 1, 2, 0, 0, 0};
    writeFits(folder / "bad.fits", {FitsTable::image("", pixels)});
    const std::vector<Column> columns{
        {"DETX", "1J"}, {"DETY", "1J"}, {"START", "1D", "s"}, {"STOP", "1D", "s"}};
    // The first table is the one that counts for the calorimeter in the last run, the second for
    // ZRP. Pixel (4, 1) has two times off, (3, 1) is bad anyway, (5, 1) has a time without an end,
    // and (7, 1) lies outside the 6 x 6 pixels.
    writeFits(folder / "off.fits",
              {FitsTable("GTIPIXELOFF", columns).row({6, 6, 0, 500}), FitsTable("PIXELS", columns)
                                                                          .row({4, 1, 90, 130})
                                                                          .row({4, 1, 150, 170})
                                                                          .row({3, 1, 150, 170})
                                                                          .row({5, 1, 170, null})
                                                                          .row({7, 1, 150, 170})});
    const ProgramResult result =
        run({"badimgfile=bad.fits", "pixgtifile=off.fits", "maskcalsrc=no", "chatter=3"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("Pixel 3 1 is both BAD and present in PIXEL_GTI"));
    EXPECT_THAT(result.out + result.err,
                AllOf(HasSubstr("Row 4 of the pixel GTI file off.fits has no valid START and STOP"),
                      HasSubstr("Pixel 7 1 of the pixel GTI lies outside the detector")));
    // Pixel 4 was off from 90 to 130 and from 150 to 170, which takes 30 + 20 of the 100 s from
    // 100 to 200. Pixel 2 counts because the calibration source isn't masked, and pixel 5 because
    // its row is ignored.
    EXPECT_THAT(image()[0], ElementsAre(0, 100, 0, 50, 100, 100));
    EXPECT_THAT(image()[1], Each(100));
    // The table lists the pixels that weren't exposed all the time, including those with no
    // exposure at all.
    EXPECT_THAT(column("PARTIALEXP001", "DETX"), ElementsAre(1, 3, 4));
    // Of the 60 s up to 160, pixel 4 was off for 30 + 10, which leaves 1/3. Of the 40 s after that
    // it lost 10, which leaves 0.75.
    EXPECT_THAT(column("PARTIALEXP001", "FRACTION"), ElementsAre(0, 0, DoubleNear(1 / 3., 1e-7)));
    EXPECT_THAT(column("PARTIALEXP002", "FRACTION"), ElementsAre(0, 0, 0.75));
    // Without times off, the mask alone takes pixel 2 out.
    ASSERT_EQ(run({"badimgfile=bad.fits", "maskcalsrc=yes"}).status, 0);
    EXPECT_EQ(image()[0][1], 0);
    ASSERT_EQ(run({"instrume=QMV", "instmap=QMV.map", "gtifile=events.fits", "pixgtifile=off.fits"})
                  .status,
              0);
    // Only pixel (6, 6) is dark, off from 0 to 500, so the times in the table PIXELS had no
    // effect.
    EXPECT_THAT(image()[5], ElementsAre(100, 100, 100, 100, 100, 0));
}

TEST_F(Qorexpmap, StripImagersHaveNoImage) {
    // Neither of the files called missing exists, so the run succeeds only if the tool doesn't
    // open them for this instrument.
    const ProgramResult result = run({"instrume=JVD2", "instmap=JVD2.map", "badimgfile=missing",
                                      "pixgtifile=missing", "stopsys=none"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(key("", "NAXIS"), "0");
    EXPECT_EQ(key("", "CTYPE1"), "RAWX");
    EXPECT_EQ(key("OFFAXISHIST", "DETNAM"), "DWQ");
    // The number of raw pixels is the width of the map, 6, and differs from the detector's 12.
    EXPECT_EQ(std::stod(*key("OFFAXISHIST", "RAW_XSIZ")), 6);
    EXPECT_EQ(key("OFFAXISHIST", "DET_XSIZ"), "12");
    EXPECT_THAT(column("GTIEXP002", "STOP"), ElementsAre(200));
    // There is no table of partial pixels to read, so the helper throws.
    EXPECT_THROW(column("PARTIALEXP001", "DETX"), std::runtime_error);
}

TEST_F(Qorexpmap, RegridsToTheFocalPlane) {
    const int x = 2, y = 5;
    // The offsets move FOC's centre from the middle of DET at (3.5, 3.5) to (4.5, 3). The turn by
    // 90 degrees swaps the axes, so a wrong order or sign of the two steps would show in the
    // position.
    writeFits(folder / "one.map", {instrumentMap("ZRP", onePixel(6, x, y))
                                       .key("FOC_XOFF", 1.0)
                                       .key("FOC_YOFF", -0.5)
                                       .key("FOC_ROTD", 90.0)});
    ASSERT_EQ(run({"stopsys=Foc", "instmap=one.map"}).status, 0);
    EXPECT_EQ(key("", "CTYPE2"), "FOCY");
    // From FOC's centre, at (4.5, 3) in DET, the pixel lies 2.5 to the left and 2 up.
    const ImageSpot spot(image());
    // FOC's centre is at 12.5 and two of its pixels span one of DET. After the turn, 2 up becomes
    // 4 pixels to the left and 2.5 to the left becomes 5 pixels down, so the spot lies at (8.5,
    // 7.5).
    EXPECT_NEAR(spot.x, 12.5 - 2 * 2, 1e-3);
    EXPECT_NEAR(spot.y, 12.5 - 2 * 2.5, 1e-3);
    double highest = 0;
    for (const auto& row : image()) highest = std::max(highest, *std::ranges::max_element(row));
    EXPECT_NEAR(highest, 100, 1e-3) << "pixels wholly inside keep the value";
}

// Where the coordinate library puts the same pixel under the same attitude.
TEST_F(Qorexpmap, RegridsToTheSky) {
    Definition definition = calorimeterDefinition();
    // The library takes the rotation from this definition and the tool from the map below, so both
    // must say 20 degrees.
    addAlignment(definition[0], 0.01, 40).key("FOC_ROTD", 20.0);
    writeFits(folder / "qmv.teldef", definition);
    TELDEF2* read = nullptr;
    ASSERT_EQ(readTelDef2((folder / "qmv.teldef").c_str(), &read), 0);
    // Takes over what readTelDef2 allocated, so that it is freed even when an assertion leaves the
    // test early.
    const std::unique_ptr<TELDEF2, decltype(&destroyTelDef2)> teldef(read, destroyTelDef2);
    // FOC directly follows DET in the definition.
    const int det = getCoordSystemNumberFromName(read, "DET"), foc = det + 1;

    const std::vector<double> turn = quaternionOf({80, 20, 65});
    const QUAT attitude{{turn[0], turn[1], turn[2], turn[3]}};
    double ra, dec, roll;
    // The library turns the quaternion into the pointing with the alignment included. These angles
    // go into the housekeeping, so the tool and the library work from one attitude.
    convertQuatToRADecRoll(&read->steps[foc].skyatt.align, &ra, &dec, &roll, &attitude);
    // The image's centre is set apart from the pointing, so the spot is right only if the tool
    // allows for the difference.
    const double raNominal = ra + 0.01, decNominal = dec - 0.005;
    setSkyCoordCenterInTelDef2(read, raNominal, decNominal, 0);
    // Two rows with one attitude keep the pointing constant over all the good times.
    writeFits(folder / "ehk.fits", {housekeeping({{100, ra, dec, roll}, {200, ra, dec, roll}})
                                        .key("RA_NOM", raNominal)
                                        .key("DEC_NOM", decNominal)});
    // Two pixels fix the direction and scale of the grid, where a single one could match by its
    // offset alone.
    for (const auto& [x, y] : {std::pair{2, 3}, {6, 5}}) {
        FitsTable map = instrumentMap("QMV", onePixel(8, x, y)).key("FOC_ROTD", 20.0);
        // SKY takes its size and scale from FOC, so these keywords decide how large the output is.
        map.key("FOC_XSIZ", 64).key("FOC_YSIZ", 64).key("FOC_XSCL", 0.1).key("FOC_YSCL", 0.1);
        writeFits(folder / "one.map", {map});
        const ProgramResult result =
            run({"instrume=QMV", "instmap=one.map", "gtifile=events.fits", "stopsys=SKY"});
        ASSERT_EQ(result.status, 0) << result.err;
        const double still[3]{};
        double xSky, ySky;
        // First from DET to FOC, then from there to SKY with the attitude. In between, xSky and
        // ySky hold the position in FOC.
        ASSERT_EQ(convertToHigherCoordBasic(read, &xSky, &ySky, det, x, y), 0);
        ASSERT_EQ(
            convertToHigherCoordSkyAtt(read, &xSky, &ySky, foc, &attitude, still, xSky, ySky, 0),
            0);
        const ImageSpot spot(image());
        EXPECT_NEAR(spot.x, xSky, 0.01);
        EXPECT_NEAR(spot.y, ySky, 0.01);
        EXPECT_EQ(key("", "CTYPE1"), "RA---TAN");
        EXPECT_EQ(std::stod(*key("", "EQUINOX")), 2000);
        // A pixel of SKY in degrees.
        EXPECT_NEAR(std::stod(*key("", "CDELT2")), read->systems.back().y_scale, 1e-12);
        EXPECT_NEAR(std::stod(*key("", "CRVAL1")), raNominal, 1e-12);
        EXPECT_EQ(std::stod(*key("", "CRPIX1")), read->systems.back().x_center);
    }
}

TEST_F(Qorexpmap, MapsTheEfficiencyOfTheCamera) {
    writeAreaCalibration(folder.path(), 6, 6);
    // Equal weights at 2 and 4 keV, both within the band from 1 to 5, so the plain mean of the two
    // efficiencies is expected. The size of the weights cancels, as the sum is divided by their
    // total.
    writeText(folder / "spectrum.txt", "2 0.3\n4 0.3\n");
    // TSTART is 100, when there is a tenth of the final contamination.
    const double thin = std::exp(-0.3 * 0.1), thick = std::exp(-0.3 * 0.2);
    const struct {
        std::vector<std::string> spectrum;
        double qe;
    } cases[] = {{{"energy=2"}, 0.2},
                 {{"specmode=SPEC", "specform=ASCII", "specfile=spectrum.txt", "energy=1,5"}, 0.3}};
    for (const auto& [spectrum, qe] : cases) {
        std::vector<std::string> arguments{"outmaptype=Efficiency", "qefile=qe.fits",
                                           "contamifile=contami.fits", "vigfile=vignet.fits"};
        // The cases add their own arguments; the first names only an energy, the second a text
        // file and a band.
        arguments.insert(arguments.end(), spectrum.begin(), spectrum.end());
        const ProgramResult result = run(arguments);
        ASSERT_EQ(result.status, 0) << result.err;
        // The pixels on the right have half the quantum efficiency and twice the contamination of
        // those on the left; the first pixel of the row has no efficiency at all.
        const double left = qe * thin, right = qe / 2 * thick;
        EXPECT_THAT(image()[0],
                    Pointwise(DoubleNear(1e-7), std::vector{0.0, left, left, right, right, right}));
    }
    // An efficiency map still has one row for each of the two pointings, but no tables of good
    // times.
    EXPECT_EQ(countRows(folder / "out.fits", "OFFAXISHIST"), 2);
    EXPECT_THROW(column("GTIEXP001", "START"), std::runtime_error);
}

TEST_F(Qorexpmap, WarnsWhereSpectraHoldMoreThanNumbers) {
    writeAreaCalibration(folder.path(), 6, 6);
    // The remark stands between the two pairs, so reading stops after the first. That pair lies in
    // the band and is enough for a run with status 0; the warning must appear exactly when there
    // is a remark.
    for (const std::string remark : {"", "# behind beryllium\n"}) {
        writeText(folder / "spectrum.txt", "2 0.3\n" + remark + "4 0.3\n");
        const ProgramResult result =
            run({"outmaptype=EFFICIENCY", "qefile=qe.fits", "contamifile=none", "vigfile=none",
                 "specmode=SPEC", "specform=ASCII", "specfile=spectrum.txt", "energy=1,5"});
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_EQ(result.err.find("spectrum.txt is read up to the first text that is no number") !=
                      std::string::npos,
                  !remark.empty());
    }
}

TEST_F(Qorexpmap, MapsTheEfficiencyOfTheCalorimeterBehindItsFilters) {
    writeAreaCalibration(folder.path(), 6, 6);
    // The arguments of the first runs name none of these files, so the tool has to find them in
    // the database.
    const auto database = writeCalibrationDatabase(
        folder.path(), {{"QMV.map", "QORVAN", "QMV", "INSTMAP_DET"},
                        {"qe.fits", "QORVAN", "QMV", "QE"},
                        {"contami.fits", "QORVAN", "QMV", "COLUMN_DENSITY"},
                        {"vignet.fits", "QORVAN", "GEN", "VIGNCOEF"},
                        {"obf.fits", "QORVAN", "QMV", "TRANSBLOCKING"},
                        {"filter.fits", "QORVAN", "QMV", "BETRANS"},
                        {"gatevalve.fits", "QORVAN", "QMV", "GATEVALVTRANS"}});
    // The size of a pixel over the focal length is its angle in radians; a radian has about 3437
    // arcmin, which gives 0.491 arcmin.
    const double pixel = 0.8 / 5600 * 3437;  // arcmin
    // Pixel (6, 6) is 2.5 pixels from the centre at 3.5 along both axes, so about 1.74 arcmin
    // away.
    const double theta = std::hypot(2.5, 2.5) * pixel;
    // Quantum efficiency, contamination and vignetting, in this order. The last takes 1.5 percent
    // per arcmin, about 2.6 percent here.
    const double bare = 0.25 * std::exp(-0.3 * 0.2) * (1 - 0.015 * theta);
    const double filter = 0.9 * 0.5;  // blocking filter, gate valve
    // DEFAULT leaves the choice to the events, whose filter OPEN2 takes nothing away; be adds a
    // factor of 0.8 and is accepted in lower case.
    for (const auto& [fwtype, expected] :
         {std::pair{"fwtype=DEFAULT", bare * filter}, {"fwtype=be", bare * filter * 0.8}}) {
        const ProgramResult result = run({"instrume=QMV", "instmap=QUIRN", "gtifile=events.fits",
                                          "outmaptype=EFFICIENCY", "energy=5", fwtype},
                                         database);
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_NEAR(image()[5][5], expected, 1e-7) << fwtype;
    }
    // The last run used the filter be, yet the keyword still names the one from the events.
    EXPECT_EQ(key("OFFAXISHIST", "FILTER"), "OPEN2");
    EXPECT_EQ(key("OFFAXISHIST", "RAW_XSIZ"), std::nullopt);
    EXPECT_EQ(std::stod(*key("OFFAXISHIST", "QMVPXGAP")), 0.02);
    // A filter name that the tool doesn't know has to end in an error rather than count as no
    // filter.
    const ProgramResult result = run({"instrume=QMV", "instmap=QMV.map", "gtifile=events.fits",
                                      "outmaptype=EFFICIENCY", "fwtype=Al"},
                                     database);
    EXPECT_THAT(result.err, HasSubstr("Bad FWTYPE parameter = Al; exiting"));
}

TEST_F(Qorexpmap, PassesOverRowsWithNulls) {
    FitsTable table = housekeeping({{110, 80, 20}, {150, 80, 20}});
    // A full row of the housekeeping has 12 cells, with the time in the first.
    std::vector<Cell> cells(12, 0.0);
    cells[0] = 120;
    // A null in the last cell alone must rule the row out. Its time, 120, follows 150, so if the
    // row were used, the tool would stop because TIME runs backwards.
    cells[11] = null;
    table.row(cells);
    // The second row has no time either.
    cells[0] = null;
    writeFits(folder / "ehk.fits", {table.row(cells)});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    // From 100 to 150: the first attitude, at 110, also counts for the good time before it, but
    // the last one, at 150, doesn't reach beyond its own time.
    EXPECT_THAT(column("OFFAXISHIST", "TIMEINTERVAL"), ElementsAre(50));
    EXPECT_THAT(result.err, HasSubstr("The EHK file covers only 50 of 100 s of good times"));
}

TEST_F(Qorexpmap, CountsGoodTimesOnceInAnyOrder) {
    // The intervals are out of order and overlap from 150 to 160. Together they cover 100 s, where
    // their lengths add up to 110.
    writeFits(folder / "gti.fits", {goodTimes({{150, 200}, {100, 160}})});
    writeFits(folder / "ehk.fits", {housekeeping({{110, 80, 20}, {190, 80, 20}, {210, 80, 20}})});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(result.err, "");
    EXPECT_THAT(column("OFFAXISHIST", "TIMEINTERVAL"), ElementsAre(100));
    // The later interval loses the 10 s they share and starts where the earlier one ends.
    EXPECT_THAT(column("GTIEXP001", "START"), ElementsAre(100, 160));
}

TEST_F(Qorexpmap, CountsABurstBetweenTwoAttitudes) {
    // These 20 s lie between the rows at 130 and 160, so no attitude falls into them, and the one
    // from 130 has to serve.
    writeFits(folder / "gti.fits", {FitsTable("STDGTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}})
                                        .key("TSTART", 135)
                                        .key("TSTOP", 155)
                                        .row({135, 155})});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("OFFAXISHIST", "TIMEINTERVAL"), ElementsAre(20));
    EXPECT_THAT(column("OFFAXISHIST", "OFFAXISVAL"), ElementsAre(DoubleNear(0.5, 1e-8)));
    EXPECT_THAT(image(), Each(Each(20)));
}

TEST_F(Qorexpmap, ReadsTheTableThatTheNameSelects) {
    // The first table would cover all 100 s, the second only 50, so the time in the output tells
    // which of them was read.
    writeFits(folder / "ehk.fits", {housekeeping({{100, 10, 0}, {200, 10, 0}}),
                                    housekeeping({{100, 80, 20}, {150, 80, 20}})});
    const ProgramResult result = run({"ehkfile=ehk.fits[2]"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("OFFAXISHIST", "TIMEINTERVAL"), ElementsAre(50));
}

TEST_F(Qorexpmap, CountsItsBranches) {
    // The rows at 120 and 150 lie in the good times from 100 to 200, the one at 250 beyond them.
    // Hence two rows are counted within a good time and three as normal rows.
    writeFits(folder / "ehk.fits", {housekeeping({{120, 80, 20}, {150, 80, 20}, {250, 80, 20}})});
    const ProgramResult result = run({"debug=yes"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::string log = result.out + result.err;
    EXPECT_THAT(log, HasSubstr("Execution counts for preview code paths: "));
    for (const char* count :
         {"   path  5:          2  current EHK time is within current GTI",
          "   path  1:          1  previous EHK time not in GTI; GTI pointer has gone out of range",
          "   path  9:          2  current EHK time is in current GTI and attitude is in current",
          "   path 16:          3  current EHK row is a normal EHK row"})
        EXPECT_THAT(log, HasSubstr(count));
}

TEST_F(Qorexpmap, RefusesWrongInput) {
    // These good times begin after the last row of the housekeeping, at 210.
    writeFits(folder / "late.fits", {goodTimes({{300, 400}})});
    // The reference date is in one keyword here and split into a whole number and a fraction in
    // later.fits. Both make 56658.5, so only TIMEZERO sets the two files apart.
    writeFits(folder / "dated.fits", {goodTimes({{100, 200}}).key("MJDREF", 56658.5)});
    writeFits(folder / "later.fits", {housekeeping({{100, 80, 20}, {200, 80, 20}})
                                          .key("MJDREFI", 56658)
                                          .key("MJDREFF", 0.5)
                                          .key("TIMEZERO", 50.0)});
    // Half a day from the date in dated.fits. The table lacks the pixels' columns, so the date
    // must be refused before they are missed.
    writeFits(folder / "off.fits", {FitsTable("PIXELS", {{"START", "1D"}, {"STOP", "1D"}})
                                        .key("MJDREFI", 56659)
                                        .row({100, 200})});
    writeFits(folder / "back.fits", {housekeeping({{100, 80, 20}, {150, 80, 20}, {140, 80, 20}})});
    writeFits(folder / "small.fits", {FitsTable::image("", pixelsInUse(5))});
    // Only one side is changed to 7, so that the grid is no longer square.
    writeFits(folder / "oblong.map", {instrumentMap("ZRP", pixelsInUse(6)).key("DET_YSIZ", 7)});
    writeFits(folder / "oblongfoc.map", {instrumentMap("ZRP", pixelsInUse(6)).key("FOC_YSIZ", 7)});
    const struct {
        std::vector<std::string> arguments;
        const char* message;
    } cases[] = {
        {{"instrume=foo"}, "INSTRUME parameter foois invalid.  Exiting."},
        {{"instmap=JVD1.map", "instrume=JVD2"}, "JVD1.map is for JVD1, not for JVD2"},
        {{"instmap=oblong.map"}, "DET not square"},
        {{"instmap=oblongfoc.map"}, "FOC not square"},
        {{"badimgfile=ehk.fits"}, "badimgfile primary HDU does not contain a correctly sized"},
        {{"badimgfile=small.fits"}, "small.fits has 5 x 5 pixels, but the detector 6 x 6"},
        {{"delta=0"}, "DELTA parameter = 0; should be positive.  Exiting."},
        {{"delta=1e-12"}, "too many wedges"},
        {{"numphi=0.5"}, "NUMPHI parameter = 0; should be positive.  Exiting."},
        {{"stopsys=RAW"}, "stopsys must be FOC or SKY; exiting"},
        {{"gtifile=late.fits"}, "the EHK file ehk.fits covers no good time of late.fits"},
        {{"gtifile=dated.fits", "ehkfile=later.fits"}, "count from different dates"},
        {{"gtifile=dated.fits", "pixgtifile=off.fits"},
         "the times in off.fits and the other input count from different dates"},
        {{"ehkfile=back.fits"}, "TIME runs backwards in row 3 of the EHK file back.fits"},
        {{"instrume=QMV", "instmap=QMV.map"}, "EVENTS"},
        {{"outfile=gti.fits"}, "gti.fits"},
        {{"outfile=ZRP.map"}, "ZRP.map"},
    };
    // One case names this input as the output, and clobber=yes is among the default arguments. The
    // copy shows afterwards whether the input survived.
    std::filesystem::copy_file(folder / "gti.fits", folder / "gti.copy");
    for (const auto& [arguments, message] : cases) {
        expectError(arguments, message);
        // A refused run must not leave any output. The folder is the same for all cases, so a file
        // left by one would also fail those after it.
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
    }
    EXPECT_EQ(readText(folder / "gti.fits"), readText(folder / "gti.copy"));
}
