// From the telescope's foils and the satellite's attitude to the effective area, by way of the
// ray-trace tool and the exposure-map generator.

#include <gmock/gmock.h>

#include <sstream>

#include "detsky.h"
#include "testdata/exposuremaps.h"
#include "testdata/instrumentmap.h"
#include "testdata/observation.h"
#include "testdata/responsematrix.h"
#include "testdata/testtelescope.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

namespace {

using Values = std::vector<double>;

// Fifteen digits keep the angles practically unchanged on their way through the command line; a
// stream's default of six would round them. Each value ends with a blank, the last one too.
std::string listOf(const Values& values) {
    std::ostringstream text;
    text.precision(15);
    for (const double value : values) text << value << " ";
    return text.str();
}

// The steps hand their results on as files in the scratch folder, so their order matters. areas
// needs map.fits as well as the area.fits and photons.fits that trace leaves behind. A test either
// calls observe, which makes the map and then traces its directions, or calls trace and writes a
// map itself. observe in turn needs an instmap.fits from the test.
struct RayTracedArea : testing::Test {
    /// Traces photons from pairs of an off-axis angle and an azimuth.
    void trace(const Values& angles, Values azimuths) {
        // An azimuth of 90 becomes -90. 0 can't carry a sign, so a full turn the other way
        // replaces it. The list must not be empty; it is a copy, so the caller's stays as it was.
        azimuths[0] = azimuths[0] > 0 ? -azimuths[0] : -360;  // the sign asks for pairs
        TestTelescope telescope({60, 62});
        telescope.frontReflectivity = 0.8;
        std::vector<std::string> arguments = writeTelescope(folder.path(), telescope);
        for (const std::string& argument :
             {std::string("numphoton=3000"), std::string("energy=1 2 4"), std::string("seed=5"),
              std::string("misalign=-1 -1 -1 -1 -1 -1"), std::string("externobjects=none"),
              std::string("scattermode=none"), "offaxis=" + listOf(angles),
              "roll=" + listOf(azimuths), std::string("phisttype=brief"),
              std::string("resplaneonly=yes"), std::string("outphistfile=photons.fits"),
              std::string("outeafile=area.fits")})
            arguments.push_back(argument);
        const ProgramResult result = runProgram("vmqraytrace", folder.path(), arguments);
        // ASSERT_EQ returns from the function around it, which must therefore be void. areas
        // returns values and has to use EXPECT_EQ.
        ASSERT_EQ(result.status, 0) << result.err;
    }
    /// The exposure map of 100 s with the given annuli (arcmin).
    void observe(const std::vector<TestAttitude>& attitudes, const std::string& delta) {
        writeFits(folder / "gti.fits", {goodTimes({{100, 200}})});
        writeFits(folder / "ehk.fits", {housekeeping(attitudes)});
        const ProgramResult result =
            runProgram("qorexpmap", folder.path(),
                       {"ehkfile=ehk.fits", "gtifile=gti.fits", "instrume=ZRP",
                        "instmap=instmap.fits", "badimgfile=none", "pixgtifile=none",
                        "outfile=map.fits", "delta=" + delta, "stopsys=DET"});
        ASSERT_EQ(result.status, 0) << result.err;
        // The directions to trace are read back from the map just written, so that photons exist
        // for the very directions that the map holds.
        trace(readColumn(folder / "map.fits", "OFFAXISHIST", "OFFAXISVAL"),
              readColumn(folder / "map.fits", "OFFAXISHIST", "AZIMUTH"));
    }
    /// The effective areas at 1, 2 and 4 keV.
    Values areas(const std::string& region = "NONE") {
        // The bounds put the centres of the three bins at (0.5 + 1.5) / 2 = 1, (1.5 + 2.5) / 2 = 2
        // and (2.5 + 5.5) / 2 = 4 keV, the energies that trace asks for. Change both together.
        writeFits(folder / "file.rmf", responseMatrix({0.5, 1.5, 2.5, 5.5}));
        // clobber=yes lets a test call this repeatedly; each call replaces out.arf.
        const ProgramResult result =
            runProgram("qorvkqarfgen", folder.path(),
                       {"instrume=ZRP", "emapfile=map.fits", "qefile=NONE", "contamifile=NONE",
                        "rmffile=file.rmf", "onaxisffile=area.fits", "onaxiscfile=area.fits",
                        "outfile=out.arf", "regionfile=" + region, "vmqevtfile=photons.fits",
                        "minphoton=1", "clobber=yes"});
        EXPECT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(result.err, testing::Not(testing::HasSubstr("come from other directions")));
        return readColumn(folder / "out.arf", "SPECRESP", "SPECRESP");
    }
    // The directions count from 1, in the order in which trace got them, and each has an extension
    // named after its number.
    Values telescopeAreas(int direction) {
        return readColumn(folder / "area.fits", std::to_string(direction), "EFFAREA");
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(RayTracedArea, IsTheTelescopesForASourceOnTheAxis) {
    trace({0}, {0});
    writeFits(folder / "map.fits", exposureMap({.xsize = 101, .ysize = 101}));
    const Values telescope = telescopeAreas(1), found = areas();
    // Stops the test before the loop could read past the end of a shorter result.
    ASSERT_EQ(found.size(), 3);
    for (int energy = 0; energy < 3; ++energy)
        EXPECT_NEAR(found[energy] / telescope[energy], 1, 1e-6) << energy;
}

TEST_F(RayTracedArea, IsTheMeanOfAnObservation) {
    writeFits(folder / "instmap.fits", {instrumentMap("ZRP", pixelsInUse(400))});
    // The pointings are 0.5 and 1.5 arcmin from declination 20, in the middle of the first and
    // second annulus of 1 arcmin. Of the good time from 100 to 200 s, the first has the 60 s up to
    // 160 and the second the remaining 40 s, hence the weights 0.6 and 0.4. The third begins after
    // the good time's end and adds nothing.
    observe({{100, 80, 20 - 0.5 / 60, 30}, {160, 80, 20 - 1.5 / 60, 30}, {210, 80, 20, 30}}, "1");
    const Values first = telescopeAreas(1), second = telescopeAreas(2), found = areas();
    ASSERT_EQ(found.size(), 3);
    for (int energy = 0; energy < 3; ++energy)
        EXPECT_NEAR(found[energy] / (0.6 * first[energy] + 0.4 * second[energy]), 1, 1e-6);
}

// The way of photons through the telescope and that of coordinates from the sky lead to one pixel.
TEST_F(RayTracedArea, ComesFromWhereTheSkyPutsTheSource) {
    const int size = 400;
    const double focalLength = 5600, detScale = 0.05, focScale = detScale / 2, focRotation = 35;
    // Seen from the sky, the telescope's x and y axes run like DET's x axis and against its y axis.
    writeFits(folder / "instmap.fits", {instrumentMap("ZRP", pixelsInUse(size))
                                            .key("FOC_ROTD", focRotation)
                                            .key("OPT_ROTD", -focRotation)
                                            .key("OPTYFLIP", -1)});
    // The offsets are 0.03 * cos(20) = 0.028 degrees in right ascension and 0.02 in declination,
    // together 0.0346 degrees or 2.07 arcmin. At the focal length of 5600 that is 3.38, or 67.6
    // pixels of 0.05.
    const TestAttitude pointing{100, 80 - 0.03, 20 - 0.02, 110};
    // The same attitude at both ends of the good time keeps the source in one place, and at 2
    // arcmin it lies within the first annulus of 10.
    observe({pointing, {200, pointing.ra, pointing.dec, pointing.roll}}, "10");

    // The centres are 200.5 in DET and 800.5 in FOC. A DET pixel is 0.05 / 0.025 = 2 FOC pixels
    // wide.
    const DETINFOC detector{(size + 1) / 2.,     0,           0,
                            detScale / focScale, focRotation, (4 * size + 1) / 2.};
    const double skyCentre = detector.foc_center;
    // The nominal pointing is the target itself, so the source lies at the centre of the sky
    // image. Taking that centre back through the inverted transform gives its DET position.
    const SKYVIEW aroundTarget{
        -1, 80, 20, pointing.ra, pointing.dec, pointing.roll, skyCentre, focalLength / focScale};
    DETTOSKY steps;
    findDetToSky(&steps, &detector, &aroundTarget);
    XFORM2D toDet;
    invertXform2d(&toDet, &steps.det_to_sky);
    double x, y;
    applyXform2dToContinuousCoords(&toDet, &x, &y, skyCentre, skyCentre);
    // The image of a source 2 arcmin off the axis is a few pixels wide, and 68 from the axis.
    writeText(folder / "source.reg",
              "image;circle(" + std::to_string(x) + "," + std::to_string(y) + ",8)\n");

    // Both runs use the same photons, so the areas agree only if the circle holds the whole image.
    // An axis flipped or turned the wrong way on either path would put the image outside it.
    const Values all = areas(), inRegion = areas("source.reg");
    ASSERT_EQ(inRegion.size(), 3);
    for (int energy = 0; energy < 3; ++energy) {
        EXPECT_GT(inRegion[energy], 0);
        EXPECT_NEAR(inRegion[energy] / all[energy], 1, 1e-6) << energy;
    }
}
