/*
 * Runs the whole tool on small files and compares the areas it writes with products worked out by
 * hand. The fixture writes one consistent set of input files, for which the telescope's part comes
 * out as 1, so what remains is what the detector does. Each test then replaces a file or a
 * parameter, and transmissions runs the tool and divides the areas by those on the axis. Later
 * tests cover the search in the calibration database, too few photons and wrong input, where the
 * tool must leave no new output behind.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "testdata/areacalibration.h"
#include "testdata/exposuremaps.h"
#include "testdata/instrumentmap.h"
#include "testdata/responsematrix.h"
#include "testdata/tracedphotons.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::DoubleNear, testing::ElementsAre, testing::HasSubstr, testing::Not;
using testing::Pointwise;

namespace {

// With 100 photons in each block, the number that arrives is also the area in cm^2: 50 photons
// stand for 50 cm^2.
constexpr int photonsEach = 100;

/// Of the photons of each block, as many arrive as is given for its energy, at that place.
std::vector<TestPhoton> arriving(const TestTrace& trace, const std::vector<int>& perEnergy,
                                 double x = -0.5, double y = 0) {
    std::vector<TestPhoton> photons;
    // Photons are numbered from 1 through all blocks, with the energies of one direction next to
    // each other. For two directions and {50, 20}, those that arrive are 1 to 50, 101 to 120, 201
    // to 250 and 301 to 320.
    int first = 1;
    for (std::size_t direction = 0; direction < trace.directions.size(); ++direction)
        for (const int count : perEnergy) {
            for (int i = 0; i < count; ++i) photons.push_back({first + i, x, y});
            // Moves on by the photons traced, not by those that arrived, or the next ones would
            // fall into the wrong block.
            first += trace.photonsEach;
        }
    return photons;
}

/// The telescope's area is 50 cm^2 at 2 keV and 20 at 4 keV, and just that share of the photons
/// arrives.
struct Qorvkqarfgen : ToolTest {
    Qorvkqarfgen()
        : ToolTest("qorvkqarfgen",
                   {"instrume=ZRP", "emapfile=map.fits", "qefile=qe.fits", "obffile=obf.fits",
                    "fwfile=filter.fits", "contamifile=contami.fits",
                    "gatevalvefile=gatevalve.fits", "rmffile=file.rmf", "onaxisffile=fine.fits",
                    "onaxiscfile=coarse.fits", "outfile=out.arf", "regionfile=NONE",
                    "vmqevtfile=photons.fits", "minphoton=20", "clobber=yes"}) {
        writeAreaCalibration(folder.path(), 4, 3);
        // Has the area at the traced energies, 2 and 4 keV. The fine grid below adds 3 keV, where
        // the result needs a value between them.
        writeFits(folder / "coarse.fits", {onAxisArea({{1, 60}, {2, 50}, {4, 20}, {5, 10}})});
        writeFits(folder / "fine.fits",
                  {onAxisArea({{1, 60}, {2, 50}, {3, 30}, {4, 20}, {5, 10}})});
        // Five bins with their centres at 1, 2, 3, 4 and 5 keV.
        writeFits(folder / "file.rmf", responseMatrix({0.5, 1.5, 2.5, 3.5, 4.5, 5.5}));
        writeFits(folder / "map.fits", exposureMap({}));
        // trace is ready here although it is declared further down: members are initialized before
        // the constructor's body runs. The 20 photons of the second energy just meet minphoton.
        writeFits(folder / "photons.fits", photonHistory(trace, arriving(trace, {50, 20})));
    }

    /// Runs, and returns the effective areas as multiples of those on the axis.
    std::vector<double> transmissions(const std::vector<std::string>& changes = {}) {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(result.out, HasSubstr("photons cover 2 to 4 keV"));
        const std::vector<double> areas = readColumn(folder / "out.arf", "SPECRESP", "SPECRESP");
        // The bins at 2, 3 and 4 keV, over the areas of fine.fits. The first and last bins lie
        // outside the traced energies and are left out.
        return {areas.at(1) / 50, areas.at(2) / 30, areas.at(3) / 20};
    }

    // Tests change this and write photons.fits anew; changing it alone has no effect on the file.
    TestTrace trace{.photonsEach = photonsEach};
};

}  // namespace

TEST_F(Qorvkqarfgen, MultipliesTheAreaByWhatTheCameraDetects) {
    const double clean = std::exp(-0.15);  // at TSTART
    // The quantum efficiency is 0.2, 0.3 and 0.4 at the three energies, while the contamination
    // takes the same share from each.
    EXPECT_THAT(transmissions(),
                Pointwise(DoubleNear(1e-6), {0.2 * clean, 0.3 * clean, 0.4 * clean}));
    const std::vector<double> areas = readColumn(folder / "out.arf", "SPECRESP", "SPECRESP");
    // No photons were traced at 1 and 5 keV, so these bins stay in the file with an area of 0.
    EXPECT_EQ(areas[0], 0);
    EXPECT_EQ(areas[4], 0);
    EXPECT_THAT(readColumn(folder / "out.arf", "SPECRESP", "ENERG_LO"),
                ElementsAre(0.5, 1.5, 2.5, 3.5, 4.5));
    EXPECT_EQ(readKey(folder / "out.arf", "SPECRESP", "INSTRUME"), "ZRP");
    EXPECT_EQ(readKey(folder / "out.arf", "SPECRESP", "MJDREFI"), "56658");
}

TEST_F(Qorvkqarfgen, TakesEnergiesInEV) {
    // The same bins as the fixture's, but a thousand times the numbers.
    writeFits(folder / "file.rmf", responseMatrix({500, 1500, 2500, 3500, 4500, 5500}, "eV"));
    // Without quantum efficiency and contamination nothing is lost, so a wrong unit would show as
    // an area other than the one on the axis.
    EXPECT_THAT(transmissions({"qefile=none", "contamifile=none"}),
                Pointwise(DoubleNear(1e-6), {1, 1, 1}));
    // The output is in keV, whatever the unit of the response matrix.
    EXPECT_THAT(readColumn(folder / "out.arf", "SPECRESP", "ENERG_LO"),
                ElementsAre(0.5, 1.5, 2.5, 3.5, 4.5));
}

TEST_F(Qorvkqarfgen, KnowsWhatStandsBeforeTheCalorimeter) {
    const double share = 0.81 * 0.9;  // without gaps, and with the blocking filter
    // A filter takes a factor of 0.8 and a closed gate valve one of 0.5. With both, 0.729 * 0.8 *
    // 0.5 = 0.2916 is left. OPEN2 and UNDEF take nothing, and neither does the unknown Beryl,
    // which brings a warning instead. CLOSE means the same as CLOSED.
    const struct {
        std::string filter, gateValve;
        double transmission;
    } cases[] = {{"OPEN2", "OPEN", share},
                 {"BE", "OPEN", share * 0.8},
                 {"POLYIMIDE", "CLOSED", share * 0.8 * 0.5},
                 {"ND25", "OPEN", share * 0.8},
                 {"Fe55", "OPEN", share * 0.8},
                 {"nd", "OPEN", share * 0.8},
                 {"UNDEF", "OPEN", share},
                 {"Beryl", "CLOSE", share * 0.5}};
    for (const auto& [filter, gateValve, transmission] : cases) {
        writeFits(folder / "map.fits",
                  exposureMap({.instrument = "QMV", .filter = filter, .gateValve = gateValve}));
        EXPECT_THAT(transmissions({"instrume=QMV", "qefile=none", "contamifile=none"}),
                    Pointwise(DoubleNear(1e-6), {transmission, transmission, transmission}))
            << filter;
        const bool isWarned = run({"instrume=QMV"}).err.find("isn't known") != std::string::npos;
        EXPECT_EQ(isWarned, filter == "Beryl") << filter;
    }
}

TEST_F(Qorvkqarfgen, WarnsOfAFilterFileThatIsNotUsed) {
    const char* const warning = "fwfile isn't used, as FILTER of map.fits is ";
    for (const std::string filter : {"OPEN2", "UNDEF", "BE"}) {
        writeFits(folder / "map.fits", exposureMap({.instrument = "QMV", .filter = filter}));
        const ProgramResult result = run({"instrume=QMV", "chatter=1"});
        // The inner parentheses are needed: warning is a plain pointer, and C++ can't add a string
        // literal to it. The warning must come even with chatter=1.
        EXPECT_EQ(result.err.find(warning + ("'" + filter)) != std::string::npos, filter != "BE");
        EXPECT_THAT(run({"instrume=QMV", "fwfile=none"}).err, Not(HasSubstr(warning)));
    }
}

TEST_F(Qorvkqarfgen, WarnsOfMapsThatDoNotTellWhenPixelsWereOff) {
    const char* const warning = "map.fits doesn't tell when pixels were off";
    EXPECT_THAT(run().err, Not(HasSubstr(warning)));
    // Keeps the first table and drops the others, among them those that list pixels which were off
    // for part of the time.
    writeFits(folder / "map.fits", {exposureMap({}).front()});
    EXPECT_THAT(run({"chatter=1"}).err, HasSubstr(warning));
}

TEST_F(Qorvkqarfgen, AddsTheOffAxisBinsByTheirTime) {
    // The first bin is seen twice as long, and so traced twice; half the time its pixel was off.
    writeFits(folder / "map.fits", exposureMap({.fractions = {0.75, 0.25},
                                                .partialPixels = {{{2, 2, 0.5}, {1, 1, 0}}}}));
    // Two directions are the same and belong to the first bin. The third is 600 arcmin, or 10
    // degrees, off the axis.
    trace.directions = {{0, 0}, {0, 0}, {600, 90}};
    writeFits(folder / "photons.fits", photonHistory(trace, arriving(trace, {50, 20})));
    EXPECT_THAT(run().err, HasSubstr("photons.fits come from other directions than map.fits has"));
    // The pixel hit was on for half of the first bin, which gives 0.75 * 0.5 = 0.375. The second
    // adds 0.25 * 0.9848 = 0.2462, so about 0.6212 in all.
    const double expected = 0.75 * 0.5 + 0.25 * std::cos(10 * 3.14159265358979324 / 180);
    // The warning about the directions doesn't stop the tool: the area must still be written.
    EXPECT_THAT(transmissions({"qefile=none", "contamifile=none"}),
                Pointwise(DoubleNear(1e-6), {expected, expected, expected}));
}

TEST_F(Qorvkqarfgen, CountsWhatLiesInTheRegions) {
    writeFits(folder / "map.fits", exposureMap({.fractions = {0.5, 0.5}}));
    trace.directions = {{0, 0}, {0, 90}};
    writeFits(folder / "photons.fits", photonHistory(trace, arriving(trace, {50, 20})));
    // All photons arrive on pixel (2, 2), which this circle holds and the next one misses.
    writeText(folder / "hit.reg", "image;circle(2,2,0.4)\n");
    writeText(folder / "miss.reg", "image;circle(3,2,0.4)\n");
    writeText(folder / "list.txt", "hit.reg\nmiss.reg\n");
    const std::vector<std::string> common{"qefile=none", "contamifile=none", "minphoton=0"};
    EXPECT_THAT(transmissions(withChanges(common, {"regionfile=hit.reg,hit.reg"})),
                Pointwise(DoubleNear(1e-6), {1, 1, 1}));
    // The list gives the first bin the region that is hit and the second the one that is missed,
    // so half of the area is left.
    EXPECT_THAT(transmissions(withChanges(common, {"regionfile=@list.txt"})),
                Pointwise(DoubleNear(1e-6), {0.5, 0.5, 0.5}));

    auto map = exposureMap({.fractions = {0.5, 0.5}});
    // Makes the pixels twice as high, so that photons 2 mm further up are one row higher, on pixel
    // (2, 3), and not two.
    map[0].key("DET_YSCL", 2.0);
    writeFits(folder / "map.fits", map);
    writeFits(folder / "photons.fits", photonHistory(trace, arriving(trace, {50, 20}, -0.5, 2)));
    writeText(folder / "above.reg", "image;circle(2,3,0.4)\n");
    EXPECT_THAT(transmissions(withChanges(common, {"regionfile=above.reg,above.reg"})),
                Pointwise(DoubleNear(1e-6), {1, 1, 1}));
}

TEST_F(Qorvkqarfgen, FindsCalibrationFilesInTheDatabase) {
    // Each entry is a file with the telescope, instrument and code under which the tool has to
    // find it.
    const auto environment = writeCalibrationDatabase(
        folder.path(), {{"qe.fits", "QORVAN", "QMV", "QE"},
                        {"contami.fits", "QORVAN", "QMV", "COLUMN_DENSITY"},
                        {"obf.fits", "QORVAN", "QMV", "TRANSBLOCKING"},
                        {"gatevalve.fits", "QORVAN", "QMV", "GATEVALVTRANS"},
                        {"filter.fits", "QORVAN", "QMV", "ND25TRANS"},
                        {"file.rmf", "QORVAN", "QMV", "MATRIX"},
                        {"fine.fits", "QORVAN", "QMV", "EFFAREAFNE"},
                        {"coarse.fits", "QORVAN", "QMV", "EFFAREACRS"}});
    writeFits(folder / "map.fits", exposureMap({.instrument = "QMV", .filter = "ND"}));
    // QUIRN in place of a name asks for the database. Here that includes fwfile, whose code
    // depends on the filter in the map: ND leads to ND25TRANS.
    const ProgramResult result = run({"instrume=QMV", "qefile=QUIRN", "contamifile=QUIRN",
                                      "obffile=QUIRN", "gatevalvefile=QUIRN", "fwfile=QUIRN",
                                      "rmffile=QUIRN", "onaxisffile=QUIRN", "onaxiscfile=QUIRN"},
                                     environment);
    // Stops here on failure, as there would be no output to read below.
    ASSERT_EQ(result.status, 0) << result.err;
    // One factor for each file: the area, quantum efficiency, contamination, gaps, blocking filter
    // and neutral filter, about 5.02 cm^2 in all. A file that was left out would change the
    // product.
    EXPECT_NEAR(readColumn(folder / "out.arf", "SPECRESP", "SPECRESP")[1],
                50 * 0.2 * std::exp(-0.15) * 0.81 * 0.9 * 0.8, 1e-4);
}

TEST_F(Qorvkqarfgen, WritesNoAreaFromTooFewPhotons) {
    // Stands for an earlier result, which must survive the failed run although clobber is on.
    writeText(folder / "out.arf", "old");
    // No photon of the second energy arrives.
    writeFits(folder / "photons.fits", photonHistory(trace, arriving(trace, {50, 0})));
    // The first energy has 50 photons, far above the minimum, so the one without photons must be
    // enough to stop the tool.
    const ProgramResult result = run({"minphoton=1"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.out, HasSubstr("Number of raytrace photons too low"));
    EXPECT_THAT(result.err, HasSubstr("out.arf was not written: there are too few photons"));
    EXPECT_EQ(readText(folder / "out.arf"), "old");
}

TEST_F(Qorvkqarfgen, RefusesWrongInput) {
    auto image = exposureMap({});
    // Goes in front of the tables to become the primary HDU, where checkSkyRegion looks. It has no
    // CTYPE1 and so counts as an image of the sky.
    image.insert(image.begin(), FitsTable::image("", {{1, 1}, {1, 1}})
                                    .key("CRVAL1", 83.6)
                                    .key("CRVAL2", 22.0)
                                    .key("CRPIX1", 1.5)
                                    .key("CRPIX2", 1.5)
                                    .key("CDELT1", -0.001)
                                    .key("CDELT2", 0.001));
    writeFits(folder / "image.fits", image);
    auto wide = exposureMap({});
    // This is 2^32, which would become 0 if it were cut to 32 bits.
    wide[0].key("DET_YSIZ", 4294967296);
    writeFits(folder / "wide.fits", wide);
    writeFits(folder / "two.fits", exposureMap({.fractions = {0.5, 0.5}}));
    writeFits(folder / "soft.rmf", responseMatrix({0.1, 0.2}));
    // The share of time for pixel (2, 2) isn't a number.
    writeFits(folder / "null.fits", exposureMap({.partialPixels = {{{2, 2, NAN}}}}));
    writeFits(folder / "imager.fits", exposureMap({.instrument = "JVD1"}));
    writeFits(folder / "dark.fits", {onAxisArea({{2, 50}, {4, 0}})});
    // Starts at 2.5 keV, above the lowest traced energy of 2 keV.
    writeFits(folder / "narrow.fits", {onAxisArea({{2.5, 50}, {4, 20}})});
    writeFits(folder / "instmap.fits", {instrumentMap("ZRP", pixelsInUse(4))});
    // A circle of 10 arcseconds more than 6 degrees of right ascension away from the image, which
    // is 0.002 degrees wide.
    writeText(folder / "away.reg", "fk5;circle(90,22,10\")\n");
    // Holds a comment but no region.
    writeText(folder / "comment.reg", "# nothing\n");
    trace.energies = {2};
    writeFits(folder / "one.fits", photonHistory(trace, arriving(trace, {50})));
    // The coarse area file has 2 and 4 keV, but not 3.
    trace.energies = {2, 3};
    writeFits(folder / "other.fits", photonHistory(trace, arriving(trace, {50, 20})));
    // The instrument zrp is refused as it must match the map's spelling, although the search for
    // calibration files takes small letters. a.reg and b.reg don't exist: their number is what
    // must be complained of. The last case would write over the tool's own input.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"instrume=QMV"}, "Mismatch between exposure map file and .par file INSTRUME"},
        {{"instrume=zrp"}, "Mismatch between exposure map file and .par file INSTRUME"},
        {{"emapfile=instmap.fits"},
         "does not match the number of off-axis angles in the exposure map"},
        {{"instrume=JVD1", "emapfile=imager.fits"}, "for the instruments ZRP and QMV"},
        {{"emapfile=two.fits"}, "does not match the number of off-axis angles in the exposure map"},
        {{"emapfile=wide.fits"}, "wide.fits: DET_YSIZ is 4294967296"},
        {{"emapfile=null.fits"}, "PARTIALEXP001 has no valid FRACTION for pixel (2, 2)"},
        {{"emapfile=image.fits", "skyregfile=comment.reg"}, "Failed reading region file"},
        {{"emapfile=image.fits", "skyregfile=away.reg"}, "Aborting..."},
        {{"regionfile=a.reg,b.reg"}, "The number of detector regions does not match"},
        {{"regionfile=comment.reg"}, "comment.reg"},
        {{"vmqevtfile=other.fits"}, "traced at other energies"},
        {{"vmqevtfile=one.fits"}, "A wider energy range must be selected"},
        {{"onaxiscfile=dark.fits"}, "no on-axis effective area at 4 keV"},
        {{"onaxisffile=narrow.fits"}, "doesn't cover the energies"},
        {{"rmffile=missing.rmf"}, "missing.rmf"},
        {{"rmffile=soft.rmf"}, "photons cover 2 to 4 keV, where soft.rmf has no energies"},
        {{"outfile=map.fits"}, "map.fits"},
    };
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        // The tool must not leave a file behind, however far it got before it failed.
        EXPECT_FALSE(std::filesystem::exists(folder / "out.arf")) << message;
    }
    // The same image passes without a region, so the failures above came from the region and not
    // from the image.
    EXPECT_EQ(run({"emapfile=image.fits", "skyregfile=none"}).status, 0);
    // Now the image shows detector coordinates, and the region that lies far away can't be held
    // against it.
    image[0].key("CTYPE1", "DETX");
    writeFits(folder / "image.fits", image);
    EXPECT_EQ(run({"emapfile=image.fits", "skyregfile=away.reg"}).status, 0);
}
