/*
 * Runs jvdrspeffimg on small made-up files whose results can be worked out by hand. The fixture
 * writes a complete set of input for an observation of 40 s; a test then replaces single files or
 * parameters and runs the program through areas, flatField, run or expectError. The files stay in
 * the fixture's folder between runs of one test, so whatever a test has rewritten also holds for
 * its later runs. Pixels are 0.5 mm wide, with eight of RAW in the middle of twelve of ACT and
 * DET.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "imagerdata.h"
#include "testdata/areacalibration.h"
#include "testdata/responsematrix.h"
#include "testdata/tracedphotons.h"
#include "testing/calibrationdatabase.h"
#include "testing/imagespot.h"
#include "testing/tooltest.h"
#include "trasv.h"

using testing::DoubleNear, testing::Each, testing::ElementsAre, testing::HasSubstr;
using testing::Pointwise;

namespace {

constexpr int rawSize = 8;
// The sum of the five layers in qe.fits: 0.3 + 0.2 + 0.1 + 0.05 + 0.05.
constexpr double summedQe = 0.7, radiansPerDegree = 3.14159265358979324 / 180;

using Pixels = std::vector<std::vector<double>>;

/// The photons that arrive: of each direction, as many as given for their energy.
std::vector<TestPhoton> arriving(const TestTrace& trace, const std::vector<int>& perEnergy) {
    std::vector<TestPhoton> photons;
    int first = 1;
    for (std::size_t direction = 0; direction < trace.directions.size(); ++direction)
        for (const int count : perEnergy) {
            for (int i = 0; i < count; ++i) photons.push_back({first + i, 0.1, 0.1});
            // Traced photons are numbered from 1 in blocks of photonsEach, energy by energy within
            // a direction. With 100 in a block, counts of 50 and 20 become the photons 1 to 50 and
            // 101 to 120.
            first += trace.photonsEach;
        }
    return photons;
}

// The default input lets each arriving photon hit: the axis is in the middle of the detector, at
// RAW 4.5, and so is the baffle, whose openings have a radius of 10 mm. The 20 photons at the
// higher energy are just enough for minphoton=20.
struct Jvdrspeffimg : ToolTest {
    Jvdrspeffimg()
        : ToolTest(
              "jvdrspeffimg",
              {"instrume=JVD1", "erange=2,4", "dattfile=NONE", "filtoffsetfile=NONE",
               "emapfile=map.fits", "qefile=qe.fits", "rmffile=layers.rmf", "onaxisffile=fine.fits",
               "onaxiscfile=coarse.fits", "vigfile=NONE", "outflatfile=flat.fits", "stopsys=ACT",
               "outfile=out", "regionfile=NONE", "vmqevtfile=photons.fits", "minphoton=20",
               "baffle=4.5,4.5,10,0,10,100", "clobber=yes"}) {
        writeFits(folder / "qe.fits",
                  {evenEfficiency({{2, {0.3, 0.2, 0.1, 0.05, 0.05}}}, rawSize)});
        writeFits(folder / "vignet.fits", {vignetting()});
        // The bins have their middles at 2, 3, 4 and 5 keV.
        writeFits(folder / "layers.rmf", layerMatrices({1.5, 2.5, 3.5, 4.5, 5.5}, 5));
        writeFits(folder / "coarse.fits", {onAxisArea({{1, 60}, {2, 50}, {4, 20}, {5, 10}})});
        writeBaffle(Pixels(rawSize, std::vector<double>(rawSize, 1)));
        writeFits(folder / "map.fits", exposureMap({}));
        writePhotons({50, 20});
    }

    // The fine areas skip 4 keV, where interpolation between 30 at 3 keV and 10 at 5 keV gives 20,
    // the same as in the coarse file. So the two files agree at both traced energies.
    void writeBaffle(const Pixels& rows) {
        writeFits(folder / "fine.fits",
                  {FitsTable::image("", rows), onAxisArea({{1, 60}, {2, 50}, {3, 30}, {5, 10}})});
    }
    /// An even field seen through a single RAW pixel.
    void writeHole(int x, int y) {
        Pixels baffle(rawSize, std::vector<double>(rawSize));
        // Rows come first, and RAW counts from 1.
        baffle[y - 1][x - 1] = 1;
        writeBaffle(baffle);
    }
    // Uses trace as it is now, so a test has to change the directions before it calls this.
    void writePhotons(const std::vector<int>& perEnergy) {
        writeFits(folder / "photons.fits", photonHistory(trace, arriving(trace, perEnergy)));
    }
    /// The optical axis on the detector and its offsets, at 10, 20, 30 s and so on.
    void writeMetrology(const std::vector<double>& axisx, const std::vector<double>& deltax) {
        FitsTable axis("AXIS", {{"TIME", "1D"}, {"RAWX_FLOAT", "1D"}, {"RAWY_FLOAT", "1D"}});
        FitsTable offsets(
            "VONK_OFFSETS",
            {{"DELTARAWX", "1D"}, {"DELTARAWY", "1D"}, {"COSANGLE", "1D"}, {"SINANGLE", "1D"}});
        // The optical axis keeps to the middle row, RAW 4.5.
        for (std::size_t i = 0; i < axisx.size(); ++i) axis.row({10 * (i + 1), axisx[i], 4.5});
        // Cosine 1 and sine 0 mean no turn. There may be fewer offsets than rows of the axis: an
        // empty list suits tests that leave filtoffsetfile at NONE.
        for (const double delta : deltax) offsets.row({delta, 0, 1, 0});
        writeFits(folder / "axis.fits", {axis});
        writeFits(folder / "offsets.fits", {offsets});
    }

    /// Runs for a response; returns the effective areas at 2 and 4 keV.
    std::vector<double> areas(const std::vector<std::string>& changes = {}) {
        const ProgramResult result = run(withChanges({"outflatfile=NONE"}, changes));
        EXPECT_EQ(result.status, 0) << result.err;
        const std::vector<double> all = readColumn(folder / "out.arf", "SPECRESP", "SPECRESP");
        // The bins at 2 and 4 keV; the one between them is at 3 keV.
        return {all.at(0), all.at(2)};
    }
    /// Runs for a flat field.
    Pixels flatField(const std::vector<std::string>& changes = {}) {
        const ProgramResult result = run(withChanges({"outfile=none"}, changes));
        EXPECT_EQ(result.status, 0) << result.err;
        // Rows come first and count from 0, so flat[5][2] is the pixel 3, 6.
        return readPixelRows(folder / "flat.fits", "");
    }

    // Set before the constructor's body runs, which already writes photons from it.
    TestTrace trace{.directions = {{60, 0}}, .photonsEach = 100};
};

}  // namespace

// Follows the plain case and then takes away time or photons. Half of the 100 photons arrive at 2
// keV and a fifth at 4 keV, which makes 50 and 20 cm^2 before the slant of the aperture and the
// efficiency.
TEST_F(Jvdrspeffimg, MakesTheAreaOfTheDetectedPhotons) {
    const double cosine = std::cos(radiansPerDegree);  // of 60 arcmin
    const auto expected = [&](double efficiency) {
        return Pointwise(DoubleNear(1e-4), {50 * cosine * efficiency, 20 * cosine * efficiency});
    };
    EXPECT_THAT(areas(), expected(summedQe));
    EXPECT_EQ(readKey(folder / "out.arf", "SPECRESP", "DETNAM"), "DWQ");
    EXPECT_EQ(readKey(folder / "out.arf", "SPECRESP", "MJDREFI"), "56658");
    // Without a file the detector counts as fully efficient.
    EXPECT_THAT(areas({"qefile=none"}), expected(1));
    // The bins around take over the time of the missing offset.
    writeMetrology({4.5, 4.6, 4.4, 4.5}, {0, NAN, 1, 0});
    EXPECT_THAT(areas({"dattfile=axis.fits", "filtoffsetfile=offsets.fits"}), expected(summedQe));
    // From 15 to 25 s and from 35 to 40 s the photons miss the detector.
    writeMetrology({4.5, 40, 4.5, 40}, {0, 0, 0, 0});
    EXPECT_THAT(areas({"dattfile=axis.fits"}), expected(summedQe * 25 / 40));
    // Every second row is taken, at 10 and 30 s. In both the axis is on the detector, so no time
    // is lost.
    EXPECT_THAT(areas({"dattfile=axis.fits", "sampling=2"}), expected(summedQe));
    // The upper opening is now so narrow that no photon comes through. That is an area of 0 if no
    // photons are demanded, and an error as soon as one is.
    EXPECT_THAT(areas({"baffle=4.5,4.5,10,0,0.1,100", "minphoton=0"}), expected(0));
    expectError({"baffle=4.5,4.5,10,0,0.1,100", "minphoton=1"}, "1 must reach the detector");
}

// Three directions stand for two off-axis bins, with 10 and 30 s. Weighted by time the area is 50
// / 4 + 20 * 3 / 4 = 27.5; if each direction counted the same, it would be 30.
TEST_F(Jvdrspeffimg, CountsEachDirectionByItsTime) {
    // For a quarter of the time half of the photons arrived, then a fifth of them. More directions
    // are traced for the longer time, whose good times are shorter than the steps of the metrology.
    writeFits(folder / "map.fits",
              exposureMap({.goodTimes = {{{0, 10}}, {{10, 12}, {12, 18}, {18, 40}}}}));
    trace.directions = {{1, 90}, {2, 90}, {2, 90}};
    std::vector<TestPhoton> photons;
    // Each direction has two blocks of 100, so the photons from 201 on belong to the second and
    // third direction.
    for (const auto& [first, count] :
         {std::pair(1, 50), {101, 50}, {201, 20}, {301, 20}, {401, 20}, {501, 20}})
        for (int i = 0; i < count; ++i) photons.push_back({first + i, 0.1, 0.1});
    writeFits(folder / "photons.fits", photonHistory(trace, photons));
    writeMetrology({4.5, 4.5, 4.5, 4.5}, {});
    // The cosine is left out: at 2 arcmin it differs from 1 by less than 2e-7.
    const double expected = summedQe * (50 * 0.25 + 20 * 0.75);
    EXPECT_NEAR(areas()[0], expected, 1e-4);
    EXPECT_NEAR(areas({"dattfile=axis.fits"})[0], expected, 1e-4);
}

// Checks on which side of the axis a photon lands, by putting the axis so close to the edge that
// the side decides between a hit and a miss.
TEST_F(Jvdrspeffimg, PutsPhotonsOnTheSideWhereDetRuns) {
    // They arrive 0.2 pixels right of and above the optical axis, which is 0.1 pixels from the
    // right edge of RAW, the eight pixels in the middle of DET's twelve. A quarter turn takes them
    // to its left in DET.
    const struct {
        int flip;
        double rotation;
        bool arrive;
    } cases[] = {{1, 0, false}, {-1, 0, true}, {1, 90, true}, {-1, 90, false}};
    for (const auto& [flip, rotation, arrive] : cases) {
        auto map = exposureMap({});
        // RAW covers 2.5 to 10.5 in DET. With flip 1 the axis is at 10.4 and the photon at 10.6,
        // outside; with flip -1 they are at 2.6 and 2.8, inside. Turned by 90 degrees the photon
        // goes to 10.2, inside, or 2.4, outside.
        map[0].key("OPTAXISX", 6.5 + flip * 3.9).key("DETXFLIP", flip).key("OPT_ROTD", rotation);
        writeFits(folder / "map.fits", map);
        // minphoton=0 turns a miss into an area of 0 instead of an error.
        EXPECT_EQ(areas({"minphoton=0"})[0] > 0, arrive) << flip << " " << rotation;
    }
}

// Mirrors DET in x, in y and in both, together with the optics, so that the same photons have to
// hit each time.
TEST_F(Jvdrspeffimg, GivesOneAreaWhicheverWayDetRuns) {
    // The upper half of a ring, turned by 30 degrees, around the optical axis in the upper right
    // corner of the detector: what lies above 165.5 degrees is on it.
    std::vector<TestPhoton> photons;
    // 100 photons for each of the two energies, 1.8 degrees apart on a radius of 0.2 mm. The edges
    // are 0.1 pixels or 0.05 mm away, hence the limit: sin(165.5 degrees) = 0.05 / 0.2.
    for (int i = 0; i < 200; ++i) {
        const double angle = 1.8 * (i % 100) * radiansPerDegree;
        photons.push_back({i + 1, 0.2 * std::cos(angle), 0.2 * std::sin(angle)});
    }
    writeFits(folder / "photons.fits", photonHistory(trace, photons));
    for (const int xflip : {1, -1})
        for (const int yflip : {1, -1}) {
            auto map = exposureMap({});
            map[0].key("DETXFLIP", xflip).key("OPTXFLIP", xflip).key("OPTAXISX", 6.5 + xflip * 3.9);
            map[0].key("DETYFLIP", yflip).key("OPTYFLIP", yflip).key("OPTAXISY", 6.5 + yflip * 3.9);
            // Mirroring one axis reverses the sense of the rotation, mirroring both restores it,
            // so the angle takes the product of the flips.
            writeFits(folder / "map.fits", {map[0].key("OPT_ROTD", xflip * yflip * 30.0), map[1]});
            // After the turn photon i is at 30 + 1.8 i degrees. It lies above 165.5 from i = 76 to
            // 99, which makes 24 of 100.
            EXPECT_NEAR(areas()[0], 24 * std::cos(radiansPerDegree) * summedQe, 1e-4)
                << xflip << " " << yflip;
        }
}

// Writes the same matrices in keV, in eV and without a unit. The results must be in keV in the
// three cases, so a missing unit counts as keV.
TEST_F(Jvdrspeffimg, AddsTheLayersResponses) {
    for (const std::string unit : {"keV", "eV", ""}) {
        const double scale = unit == "eV" ? 1000 : 1;
        writeFits(folder / "layers.rmf",
                  layerMatrices({1.5 * scale, 2.5 * scale, 3.5 * scale, 4.5 * scale}, 5, unit));
        // The area at 4 keV, the last of the three bins. Dividing it by summedQe below gives the
        // telescope's area without the detector.
        const double area = areas()[1];
        EXPECT_THAT(readColumn(folder / "out.rsp", "EBOUNDS", "CHANNEL"), ElementsAre(0, 1, 2));
        EXPECT_THAT(readColumn(folder / "out.rsp", "EBOUNDS", "E_MIN"), ElementsAre(1.5, 2.5, 3.5));
        EXPECT_THAT(readColumn(folder / "out.rsp", "MATRIX", "ENERG_LO"),
                    ElementsAre(1.5, 2.5, 3.5));
        EXPECT_THAT(readColumn(folder / "out.arf", "SPECRESP", "ENERG_LO"),
                    ElementsAre(1.5, 2.5, 3.5));
        // Channels count as in EBOUNDS.
        EXPECT_THAT(readColumn(folder / "out.rsp", "MATRIX", "F_CHAN"), ElementsAre(0, 0, 0));
        EXPECT_EQ(readKey(folder / "out.rsp", "MATRIX", "TLMIN4"), "0");
        const std::vector<double> elements = readColumn(folder / "out.rsp", "MATRIX", "MATRIX");
        // The factors 0.4 and 0.3 add up to summedQe, so these two elements of the last row hold
        // the whole area of the layers together.
        EXPECT_NEAR(elements.at(elements.size() - 3), area * 0.4 / summedQe, 1e-4);
        EXPECT_NEAR(elements.back(), area * 0.3 / summedQe, 1e-4);
    }
}

// Follows one open pixel, RAW 2, 7, into each coordinate system. The names of the systems are
// written in different cases and have to be understood anyway.
TEST_F(Jvdrspeffimg, MakesFlatFieldsInEachSystem) {
    writeHole(2, 7);
    auto map = exposureMap({});
    // DET runs against ACT in x, so that a mix-up of the two shows: the spot is at 4 in ACT but at
    // 13 - 4 = 9 in DET.
    map[0].key("DETXFLIP", -1);
    writeFits(folder / "map.fits", map);
    // RAW lies in the middle of ACT.
    const struct {
        const char* system;
        double x, y, sum;
        const char* type;
    } cases[] = {{"ACT", 4, 9, 1, "ACTX"},
                 {"det", 13 - 4, 9, 1, "DETX"},
                 {"FOC", 24.5 + 5, 24.5 + 5, 4, "FOCX"},
                 {"Sky", 24.5 + 5, 24.5 + 5, 4, "RA---TAN"}};
    // In FOC the middle is 24.5 and pixels are half as wide, so 2.5 DET pixels from the axis
    // become 5. One pixel of ACT covers four of FOC, which is why the sum is 4.
    for (const auto& [system, x, y, sum, type] : cases) {
        const ImageSpot spot(flatField({"qefile=none", "stopsys=" + std::string(system)}));
        EXPECT_NEAR(spot.sum, sum, 1e-5) << system;
        EXPECT_NEAR(spot.x, x, 1e-5) << system;
        EXPECT_NEAR(spot.y, y, 1e-5) << system;
        EXPECT_EQ(readKey(folder / "flat.fits", "", "CTYPE1"), type);
    }
}

// Calculates the direction of the open pixel in two ways, from the header of the flat field and
// from the satellite's attitude, and compares them.
TEST_F(Jvdrspeffimg, PutsTheSkysDirectionsIntoTheHeader) {
    writeHole(2, 7);
    auto map = exposureMap({});
    // A roll of 30 degrees has to be in the pixels themselves: the header is read below with a
    // rotation of 0.
    map[0].key("PA_NOM", 30.0);
    writeFits(folder / "map.fits", map);
    const ImageSpot spot(flatField({"stopsys=SKY"}));
    double ra = 0, dec = 0;
    const auto key = [&](const std::string& name) {
        return std::stod(readKey(folder / "flat.fits", "", name).value());
    };
    int status = 0;
    char type[] = "-TAN";
    fits_pix_to_world(spot.x, spot.y, key("CRVAL1"), key("CRVAL2"), key("CRPIX1"), key("CRPIX2"),
                      key("CDELT1"), key("CDELT2"), 0, type, &ra, &dec, &status);
    ASSERT_EQ(status, 0);

    // The pixel is 1.25 mm from the axis in both directions.
    ALIGN* align = allocateDefaultAlign();
    // The sign of the roll has to be set before the attitude is made from it.
    align->roll_sign = -1;
    QUAT attitude;
    convertRADecRollToQuat(align, &attitude, 83.6, 22, 30);
    destroyAlign(align);
    ROTMATRIX turn;
    convertQuatToRotMatrix(&turn, &attitude);
    // The vector from the focal plane along the focal length of 5600 mm. The inverse of the
    // attitude's matrix takes it from the satellite's frame to the sky.
    const double inFocalPlane[] = {1.25, 1.25, 5600};
    double direction[3];
    applyInverseRotMatrixToVector(&turn, direction, inFocalPlane);
    EXPECT_NEAR(ra, std::atan2(direction[1], direction[0]) / radiansPerDegree, 1e-6);
    EXPECT_NEAR(dec,
                std::atan2(direction[2], std::hypot(direction[0], direction[1])) / radiansPerDegree,
                1e-6);
}

// Compares a steady pointing with one that changes in the second off-axis bin. The spot's middle
// is the mean over time: four pixels during 10 of 40 s shift it by one, and no light is lost.
TEST_F(Jvdrspeffimg, FollowsThePointingOnTheSky) {
    writeHole(2, 7);
    const ImageSpot still(flatField({"stopsys=SKY"}));
    EXPECT_EQ(std::stod(readKey(folder / "flat.fits", "", "EQUINOX").value()), 2000);
    // For a quarter of the time the satellite points four pixels further north.
    const double pixel = 0.25 / 5600 / radiansPerDegree;
    writeFits(folder / "map.fits", exposureMap({.goodTimes = {{{0, 30}}, {{30, 40}}},
                                                .declinations = {22, 22 + 4 * pixel}}));
    const ImageSpot moving(flatField({"stopsys=SKY"}));
    EXPECT_NEAR(moving.x, still.x, 1e-3);
    EXPECT_NEAR(moving.y, still.y + 1, 1e-3);
    EXPECT_NEAR(moving.sum, still.sum, 1e-5);
}

// Checks single pixels of the flat field, whose RAW part covers 3 to 10 in ACT at first and 5 to
// 12 after the move.
TEST_F(Jvdrspeffimg, AveragesTheFlatFieldOverTime) {
    // 15 and 25 s; the second time the detector has moved by two pixels.
    writeMetrology({4.5, 4.5}, {0, 2});
    const std::vector<std::string> metrology{"dattfile=axis.fits", "filtoffsetfile=offsets.fits"};
    Pixels flat = flatField(metrology);
    // Pixel 3 is seen just before the move, pixel 5 at both places and pixel 12 just after it. Row
    // 2 lies below RAW, which begins at row 3.
    EXPECT_NEAR(flat[5][2], summedQe * 15 / 40, 1e-6);
    EXPECT_NEAR(flat[5][4], summedQe, 1e-6);
    EXPECT_NEAR(flat[5][11], summedQe * 25 / 40, 1e-6);
    EXPECT_EQ(flat[1][5], 0);

    // An exposure map is in seconds and leaves the efficiency out: 15 s instead of 0.7 * 15 / 40.
    flat = flatField(withChanges(metrology, {"outmaptype=exposure"}));
    EXPECT_NEAR(flat[5][2], 15, 1e-5);
    EXPECT_NEAR(flat[5][4], 40, 1e-5);

    // The layers add up to 0.2 at 2 keV and 0.6 at 4 keV, whose mean is 0.4. The rows at 1 and 5
    // keV would raise it to 0.475 if they were taken in.
    writeFits(folder / "rising.fits", {evenEfficiency({{1, {0.1, 0, 0, 0, 0}},
                                                       {2, {0.2, 0, 0, 0, 0}},
                                                       {4, {0.3, 0, 0, 0, 0.3}},
                                                       {5, {0.5, 0, 0, 0, 0.5}}},
                                                      rawSize)});
    for (const char* range : {"erange=2,4", "erange=2.5,4"})  // both from 2 to 4 keV
        EXPECT_NEAR(flatField({"qefile=rising.fits", range})[5][5], 0.4, 1e-6) << range;

    // A quarter of a mm from the axis in both directions, at 3 keV
    flat = flatField({"vigfile=vignet.fits"});
    // The pixel 6, 6 is half a pixel from the middle at 6.5, which makes 0.217 arcmin. The loss of
    // 0.27 percent is well above the tolerance.
    const double theta = std::hypot(0.25, 0.25) / 5600 / radiansPerDegree * 60;
    EXPECT_NEAR(flat[5][5], summedQe * (1 - 0.0125 * theta), 1e-6);
}

// Neither 10 nor 20 s lies within the good time from 12 to 18 s. For the response the bins around
// these times still cover it, and the length of the observation drops out of the area. The second
// run also asks for the flat field, and that fails.
TEST_F(Jvdrspeffimg, ABurstMayLieBetweenTwoTimesOfTheMetrology) {
    writeMetrology({4.5, 4.5}, {});
    writeFits(folder / "burst.fits", exposureMap({.goodTimes = {{{12, 18}}}}));
    EXPECT_EQ(areas({"dattfile=axis.fits", "emapfile=burst.fits"}), areas());
    expectError({"dattfile=axis.fits", "emapfile=burst.fits"}, "good time interval");
}

// The photons land 0.2 pixels right of and above the axis, at 6.7, 6.7 in DET: well inside the
// first circle and outside the second.
TEST_F(Jvdrspeffimg, CountsWhatLiesInTheRegion) {
    writeText(folder / "hit.reg", "image;circle(6.5,6.5,1)\n");
    writeText(folder / "miss.reg", "image;circle(8.5,8.5,1)\n");
    const double all = areas()[0];
    EXPECT_NEAR(areas({"regionfile=hit.reg"})[0], all, 1e-9);
    EXPECT_THAT(areas({"regionfile=miss.reg", "minphoton=0"}), Each(0));

    // Regions lie about the optical axis of the map's keywords, whichever way DET runs.
    auto map = exposureMap({});
    // The photons are now at 8.7, 6.7. The small circle would miss them if the region were
    // mirrored along with DET or kept to the old axis.
    map[0].key("OPTAXISX", 8.5).key("DETXFLIP", -1);
    writeFits(folder / "map.fits", map);
    writeText(folder / "right.reg", "image;circle(8.7,6.7,0.1)\n");
    EXPECT_NEAR(areas({"regionfile=right.reg"})[0], all, 1e-9);
}

// Region files are matched to the directions in order, and a single file serves both.
TEST_F(Jvdrspeffimg, TakesARegionForEachDirection) {
    // 15 and 25 s, or 3/8 and 5/8 of the time. When one direction's region misses its photons, the
    // share of the other is left.
    writeFits(folder / "map.fits", exposureMap({.goodTimes = {{{0, 15}}, {{15, 40}}}}));
    trace.directions = {{1, 90}, {2, 90}};
    writePhotons({50, 20});
    writeText(folder / "hit.reg", "image;circle(6.5,6.5,1)\n");
    writeText(folder / "miss.reg", "image;circle(8.5,8.5,1)\n");
    const double all = areas({"regionfile=hit.reg"})[0];
    EXPECT_NEAR(all, areas()[0], 1e-9);
    EXPECT_NEAR(areas({"regionfile=hit.reg,miss.reg", "minphoton=0"})[0], all * 3 / 8, 1e-4);
    EXPECT_NEAR(areas({"regionfile=miss.reg,hit.reg", "minphoton=0"})[0], all * 5 / 8, 1e-4);
    // Two directions take one file or two, but not three.
    expectError({"regionfile=hit.reg,hit.reg,hit.reg"}, "number of detector regions");
}

// The higher energy has no photons at all. The run must fail before it writes: the old response
// stays as it was, although clobber=yes would allow replacing it, and no flat field appears.
TEST_F(Jvdrspeffimg, WritesNothingFromTooFewPhotons) {
    writeText(folder / "out.arf", "old");
    writePhotons({50, 0});
    const ProgramResult result = run({"minphoton=1"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.out, HasSubstr("Number of raytrace photons is too low"));
    EXPECT_THAT(result.err, HasSubstr("too few photons"));
    EXPECT_EQ(readText(folder / "out.arf"), "old");
    EXPECT_FALSE(std::filesystem::exists(folder / "flat.fits"));
}

// The value QUIRN sends the program to the calibration database instead of a file name. Vignetting
// is filed under the instrument GEN, the other files under JVD1.
TEST_F(Jvdrspeffimg, FindsCalibrationFilesInTheDatabase) {
    const auto environment =
        writeCalibrationDatabase(folder.path(), {{"qe.fits", "QORVAN", "JVD1", "QE"},
                                                 {"vignet.fits", "QORVAN", "GEN", "VIGNCOEF"},
                                                 {"layers.rmf", "QORVAN", "JVD1", "RMF_LAYER0"},
                                                 {"fine.fits", "QORVAN", "JVD1", "EFFAREAFNE"},
                                                 {"coarse.fits", "QORVAN", "JVD1", "EFFAREACRS"}});
    const ProgramResult result = run({"qefile=QUIRN", "vigfile=QUIRN", "rmffile=QUIRN",
                                      "onaxisffile=QUIRN", "onaxiscfile=QUIRN"},
                                     environment);
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_TRUE(std::filesystem::exists(folder / "out.rsp"));
}

// First writes one file for each kind of bad input, then runs the cases one by one. Each has to
// fail with its message before anything is written.
TEST_F(Jvdrspeffimg, RefusesWrongInput) {
    writeFits(folder / "two.fits", exposureMap({.goodTimes = {{{0, 20}}, {{20, 40}}}}));
    writeFits(folder / "late.fits", exposureMap({.goodTimes = {{{90, 100}}}}));
    auto map = exposureMap({});
    map[0].key("ACT_YSIZ", 11);
    writeFits(folder / "oblong.fits", map);
    // This map keeps the ACT_YSIZ of 11 from before, so its message appears just because the
    // number of rows is checked ahead of the shape.
    map[0].key("NUMEXMAP", 2);
    writeFits(folder / "short.fits", map);
    map = exposureMap({});
    map[0].key("FOC_XSCL", 0.0);
    writeFits(folder / "point.fits", map);
    map = exposureMap({});
    map[0].key("MJDREFI", 56658);
    writeFits(folder / "dated.fits", map);
    writeFits(folder / "later.fits", {FitsTable("AXIS", {{"TIME", "1D"}}).key("MJDREFI", 56659)});
    map = exposureMap({});
    // DET 11 is RAW 9, beyond the upper edge at 8.5.
    map[0].key("OPTAXISY", 11.0);
    writeFits(folder / "beside.fits", map);
    // Two rows for the axis but one for the offsets.
    writeMetrology({4.5, 4.5}, {0});
    // An on-axis area of 0 can't be used, since the off-axis area is divided by it.
    writeFits(folder / "dark.fits", {onAxisArea({{2, 50}, {4, 0}})});
    writeFits(folder / "four.rmf", layerMatrices({1.5, 2.5}, 4));
    auto layers = layerMatrices({1.5, 2.5}, 5);
    // Adds a second row with a NaN element to each of the five layers.
    for (int layer = 0; layer < 5; ++layer) layers[layer].row({2.5, 3.5, 1, 1, 1, NAN});
    writeFits(folder / "nan.rmf", layers);
    writeFits(folder / "gap.fits", exposureMap({.goodTimes = {{{0, 20}, {NAN, 40}}}}));
    writeFits(folder / "small.fits",
              {FitsTable::image("", {{1, 1}}), onAxisArea({{2, 1}, {4, 1}})});
    // One direction with two energies of 100 photons makes 200, so there is no photon 500.
    auto history = photonHistory(trace, {{500, 0, 0}});
    writeFits(folder / "stray.fits", history);
    // From here on trace itself is changed, and each file takes the state it has at that point.
    trace.energies = {2};
    writeFits(folder / "one.fits", photonHistory(trace, {{1, 0, 0}}));
    trace.energies = {2, 3, 4};
    writeFits(folder / "other.fits", photonHistory(trace, {{1, 0, 0}}));
    // Two directions, as many as two.fits has bins, but at other angles than its 1 and 2 arcmin.
    trace = {.directions = {{60, 0}, {60, 0}}};
    writeFits(folder / "same.fits", photonHistory(trace, {{1, 0, 0}}));
    // A flat field from before, whose text shows after each case whether the program has touched
    // it.
    writeText(folder / "flat.fits", "old");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"outfile=NONE", "outflatfile=none"}, "Both OUTFLATFILE and OUTFILE are set to NONE"},
        {{"baffle=1,2,3"}, "parameter baffle needs 6 numbers"},
        {{"erange=2"}, "parameter erange needs 2 numbers"},
        {{"erange=4,2"}, "parameter erange needs the lower energy first"},
        {{"sampling=0"}, "sampling"},
        {{"stopsys=RAW"}, "Invalid value for STOPSYS"},
        {{"instrume=JVD2"}, "MISMATCH between QE map INSTRUME keyword and INSTRUME parameter"},
        {{"instrume=JVD2", "qefile=NONE"}, "map.fits is the exposure map of JVD1, not of JVD2"},
        {{"emapfile=short.fits"}, "OFFAXISHIST should have NUMEXMAP rows, but does not"},
        {{"emapfile=oblong.fits"}, "oblong.fits: ACT must be square"},
        {{"emapfile=point.fits"}, "point.fits: FOC_XSCL must be positive"},
        {{"emapfile=dated.fits", "dattfile=later.fits"}, "count from different dates"},
        {{"emapfile=beside.fits"}, "beside the detector, at RAW pixel 4.5, 9"},
        {{"emapfile=late.fits", "dattfile=axis.fits", "outflatfile=NONE"}, "good time interval"},
        {{"dattfile=axis.fits", "filtoffsetfile=offsets.fits"}, "different numbers of rows"},
        {{"filtoffsetfile=offsets.fits"}, "different numbers of rows"},
        {{"emapfile=two.fits"}, "Number of off-axis angles in raytracing event file does not"},
        {{"emapfile=two.fits", "vmqevtfile=same.fits"},
         "has 2 off-axis bins\nTrace the photons with "
         "offaxis=\"1 2\" roll=\"-90 90\""},
        {{"vmqevtfile=one.fits"}, "At least 2 are required"},
        {{"vmqevtfile=other.fits"}, "traced at other energies"},
        {{"vmqevtfile=stray.fits"}, "ROWINDEX 500 is none of the 200 photons traced"},
        {{"onaxiscfile=dark.fits"}, "no on-axis effective area at 4 keV"},
        {{"rmffile=four.rmf"}, "RMF_LAYER4"},
        {{"rmffile=nan.rmf"}, "nan.rmf: row 2 of RMF_LAYER0 has elements without a value"},
        {{"emapfile=gap.fits"}, "gap.fits: row 2 of GTIEXP001 has no valid START and STOP"},
        {{"onaxisffile=small.fits"}, "JVD baffle image size 2 X 1 not the expected RAW image"},
        {{"outfile=out", "outflatfile=out.arf"}, "During main: output out.arf is named for two"},
        {{"outflatfile=map.fits"}, "map.fits"},
        {{"outfile=nowhere/out"}, "nowhere/out.arf can't be written"},
        {{"regionfile=,"}, "number of detector regions"},
        {{"clobber=no"}, "flat.fits"},
    };
    for (const auto& [changes, message] : cases) {
        // The parameters of the fixture hold clobber=yes, so in most cases the old file survives
        // because the input is refused in time, not because overwriting is forbidden.
        expectError(changes, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.arf")) << message;
        EXPECT_EQ(readText(folder / "flat.fits"), "old") << message;
    }
}
