/*
 * Tests the library through its public functions, mostly on small FITS files written into a
 * scratch folder. The detector tests share a fixture that writes a standard set of calibration
 * files and a query for them; a test changes the query or replaces a file before it asks for the
 * efficiencies. The expected numbers follow from the tables in testdata, by linear interpolation
 * between rows and constant values beyond them. Failures are recognised by a part of their
 * message.
 */
#include "merzoq.h"

#include <gmock/gmock.h>

#include <cmath>

#include "testdata/areacalibration.h"
#include "testdata/responsematrix.h"
#include "testing/scratchfolder.h"

using merzoq::Efficiencies, merzoq::EfficiencyQuery;
using testing::DoubleNear, testing::ElementsAre, testing::HasSubstr, testing::Pointwise;
using testing::ThrowsMessage;

// The codes are read in fours. 4062 is no reflection, so 4062 2072 2062 still has one of each,
// while 2061 is a primary reflection off another face and doesn't count. The last code has the
// wanted digits, but shifted by one against the groups.
TEST(PathCode, TakesOnePrimaryAndOneSecondaryReflection) {
    const struct {
        const char* path;
        bool accepted;
    } cases[] = {{"206220721011", true}, {"40913062307240811011", true}, {"", false},
                 {"20621011", false},    {"206220622072", false},        {"206120721011", false},
                 {"406220722062", true}, {"12062207210", false}};
    for (const auto& [path, accepted] : cases)
        EXPECT_EQ(merzoq::ChkDblRefl(path), accepted) << path;
}

namespace {

/// A detector of 4 x 3 pixels, whose groups are described with the calibration files.
struct DetectorEfficiency : testing::Test {
    // The files are written when the body runs, after the members below are initialised, so folder
    // exists by then. GoogleTest makes a new fixture for each test, and a file that one test
    // overwrites is whole again in the next.
    DetectorEfficiency() { writeAreaCalibration(folder.path(), 4, 3); }

    // Must stay before query, whose initialisers take paths from it.
    const ScratchFolder folder;
    // Time 500 lies halfway between the two rows of the density table. Of the energies, 5 keV lies
    // between the rows of the quantum efficiency and 20 keV beyond the last.
    EfficiencyQuery query{.time = 500,
                          .qefile = folder / "qe.fits",
                          .contamifile = folder / "contami.fits",
                          .numdetx = 4,
                          .numdety = 3,
                          .energies = {5, 20}};
};

double absorbed(double depth, double covered = 1) {
    return 1 - covered + covered * std::exp(-depth);
}

}  // namespace

TEST_F(DetectorEfficiency, ComesByGroupAndEnergy) {
    const Efficiencies result = merzoq::zrpefficiencies(query);
    EXPECT_EQ(result.qe.count, 2);
    // The outer lists are columns of constant x, so the pixel without a group, x = 0 and y = 0,
    // comes first.
    EXPECT_THAT(result.qe.group, ElementsAre(ElementsAre(-1, 0, 0), ElementsAre(0, 0, 0),
                                             ElementsAre(1, 1, 1), ElementsAre(1, 1, 1)));
    // Pixels that aren't contaminated get a group of their own after the file's two, with
    // transmission 1; that is why three values are expected below.
    EXPECT_EQ(result.contamination.group[0][0], 2);  // a clean pixel
    EXPECT_EQ(result.contamination.group[0][1], 0);
    EXPECT_EQ(result.contamination.group[3][0], 1);
    // At 5 keV, halfway from the row at 0 to that at 10, the groups have half of 1 and half of
    // 0.5. At 20 keV the last row holds.
    EXPECT_THAT(result.qe.transmission, ElementsAre(ElementsAre(0.5, 0.25), ElementsAre(1, 0.5)));
    // Halfway in time the densities are 0.5 and 1. Each constituent counts once, so SIGMA sums to
    // 0.1 + 0.2 = 0.3 and the depths are 0.15 and 0.3.
    EXPECT_THAT(result.contamination.transmission[0],
                Pointwise(DoubleNear(1e-12), {absorbed(0.15), absorbed(0.3), 1.0}));
}

TEST_F(DetectorEfficiency, TakesTheUsersContamination) {
    // The weights make SIGMA 2 * 0.1 + 0 * 0.2 = 0.2. The densities 3 and 4 replace the file's,
    // for depths of 0.6 and 0.8, the latter over a quarter of the group.
    query.abund = {2, 0};
    query.cols = {3, 4};
    query.covfac = {1, 0.25};
    const Efficiencies result = merzoq::zrpefficiencies(query);
    EXPECT_THAT(result.contamination.transmission[0],
                Pointwise(DoubleNear(1e-12), {absorbed(0.6), absorbed(0.8, 0.25), 1.0}));
    // One density for two groups is refused, not repeated for the second.
    query.cols = {3};
    EXPECT_THAT([&] { merzoq::zrpefficiencies(query); },
                ThrowsMessage<std::runtime_error>(HasSubstr("cols has 1 values")));
    // The list has to be valid again, or the next failure would be about cols instead of covfac.
    query.cols = {3, 4};
    query.covfac = {1, 25};  // in percent
    EXPECT_THAT([&] { merzoq::zrpefficiencies(query); },
                ThrowsMessage<std::runtime_error>(HasSubstr("covfac can't have the value 25")));
}

// Only the product of density and SIGMA must be free of units. Grams over milligrams leave 1000,
// so 3 * 1e-4 becomes a depth of 0.3. Units that don't cancel are no failure: the numbers are used
// as they stand, with a message on stderr.
TEST_F(DetectorEfficiency, TakesContaminationInAnyUnitsThatCancel) {
    const struct {
        const char *density, *sigma;
        double factor;
    } cases[] = {{"10**3 cm**-2", "cm**2", 1000},
                 {"", "cm**2", 1},
                 {"g/cm2", "cm2/mg", 1000},
                 {"cm**-2", "keV", 1},
                 {"furlongs", "cm**2", 1}};
    for (const auto& [density, sigma, factor] : cases) {
        // The last table of the set is the GROUP image, which the rewritten file still needs.
        const auto group = contamination(4, 3).back();
        writeFits(query.contamifile,
                  {FitsTable("SIGMA", {{"ENERGY", "1D"}, {"SIGMA", "1D", sigma}}).row({1, 1e-4}),
                   FitsTable("COLUMN", {{"TIME", "1D"}, {"DENSITY", "2D", density}})
                       .row({0, std::vector<double>{3, 5}}),
                   group});
        // The capture has to begin before the efficiencies are computed and end within the same
        // turn, since GoogleTest allows one capture of stderr at a time.
        testing::internal::CaptureStderr();
        EXPECT_THAT(
            merzoq::zrpefficiencies(query).contamination.transmission[0],
            Pointwise(DoubleNear(1e-12), {absorbed(3e-4 * factor), absorbed(5e-4 * factor), 1.0}))
            << density;
        // A factor of 1 with a density unit marks the cases that don't cancel. A density without a
        // unit also has the factor 1 but is accepted in silence.
        const bool isOdd = factor == 1 && *density != '\0';
        EXPECT_EQ(testing::internal::GetCapturedStderr().empty(), !isOdd) << density;
    }
}

TEST_F(DetectorEfficiency, LetsEverythingThroughWithoutFiles) {
    // Lower case shows that the name NONE doesn't depend on case.
    query.qefile = query.contamifile = "none";
    const Efficiencies result = merzoq::zrpefficiencies(query);
    for (const merzoq::PixelGroups& groups : {result.qe, result.contamination}) {
        EXPECT_EQ(groups.count, 1);
        // Without a file, all pixels fall into group 0, and none is left out as undetecting.
        EXPECT_EQ(groups.group, merzoq::Image<int>(4, {0, 0, 0}));
        EXPECT_THAT(groups.transmission, ElementsAre(ElementsAre(1), ElementsAre(1)));
    }
}

// The factors are 0.9 for the blocking filter, 0.8 for the wheel's filter and 0.5 for the gate
// valve. With all three in the beam, 0.5 * 0.9 * 0.8 * 0.5 = 0.18 is left of the first group's
// efficiency at 5 keV. The file name QUIRN does no harm beside an open filter.
TEST_F(DetectorEfficiency, HasOnlyTheFiltersInTheBeam) {
    const struct {
        const char *filter, *fwfile;
        bool closed;
        double transmission, radius;
    } cases[] = {{"OPEN1", "QUIRN", false, 0.9, 0},
                 {"BE", "filter.fits", false, 0.9 * 0.8, 5},
                 {"BE", "filter.fits", true, 0.9 * 0.8 * 0.5, 5},
                 {"UNDEF", "NONE", true, 0.9 * 0.5, 0}};
    for (const auto& [filter, fwfile, closed, transmission, radius] : cases) {
        // Only a real file gets the folder's path; NONE and QUIRN must arrive as plain words.
        const bool isFile = std::string(fwfile) == "filter.fits";
        const Efficiencies result =
            merzoq::qmvefficiencies(query, {.obffile = folder / "obf.fits",
                                            .filter = filter,
                                            .fwfile = isFile ? folder / fwfile : fwfile,
                                            .gatevalveclosed = closed,
                                            .gatevalvefile = folder / "gatevalve.fits"});
        EXPECT_DOUBLE_EQ(result.qe.transmission[0][0], 0.5 * transmission) << filter << closed;
        // All the filter files carry HEIGHT 50 and RADIUS 5, so a radius of 0 shows that the size
        // is taken from the wheel's filter alone.
        EXPECT_EQ(result.filterradius, radius);
        EXPECT_EQ(result.filterheight, radius * 10);
        // filter.fits has no image OPEN, which counts as wholly free pixels.
        EXPECT_EQ(result.filterpixeltrans, merzoq::Image<double>(4, {1, 1, 1}));
    }
}

// The image is written line by line, y first, but read back as [x][y]: the 0.25 at the end of the
// first line belongs to [3][0], and the 0.5 that starts the third to [0][2].
TEST_F(DetectorEfficiency, KnowsPartlyCoveredPixels) {
    writeFits(folder / "mesh.fits",
              {filterTransmission(1), FitsTable::image("OPEN", {{1, 1, 1, 0.25},  //
                                                                {1, 1, 1, 1},
                                                                {0.5, 1, 1, 1}})});
    const Efficiencies result =
        merzoq::qmvefficiencies(query, {.obffile = "NONE",
                                        .filter = "ND",
                                        .fwfile = folder / "filter.fits",
                                        .gatevalveclosed = true,
                                        .gatevalvefile = folder / "mesh.fits"});
    EXPECT_EQ(result.gatevalvepixeltrans[3][0], 0.25);
    EXPECT_EQ(result.gatevalvepixeltrans[0][2], 0.5);
    EXPECT_EQ(result.filterpixeltrans[3][0], 1);
}

// A group of -1 and a missing value mean the same. The two such pixels, [2][1] and [3][2], are
// also those without a value in the OPEN image written later.
TEST_F(DetectorEfficiency, IsNoneWhereThereIsNoGroup) {
    writeFits(query.qefile, {FitsTable("QE", {{"ENERGY", "1D"}, {"QE", "1D"}}).row({2, 1}),
                             FitsTable::image("GROUP", {{0, 0, 0, 0},  //
                                                        {0, 0, -1, 0},
                                                        {0, 0, 0, NAN}})});
    EXPECT_THAT(merzoq::zrpefficiencies(query).qe.group,
                ElementsAre(ElementsAre(0, 0, 0), ElementsAre(0, 0, 0), ElementsAre(0, -1, 0),
                            ElementsAre(0, 0, -1)));
    // Nor need it be known there how much of the pixel is covered.
    writeFits(folder / "mesh.fits",
              {filterTransmission(1),
               FitsTable::image("OPEN", {{1, 1, 1, 1}, {1, 1, NAN, 1}, {1, 1, 1, NAN}})});
    const merzoq::CalorimeterFilters mesh{.obffile = "NONE",
                                          .filter = "OPEN",
                                          .fwfile = "",
                                          .gatevalveclosed = true,
                                          .gatevalvefile = folder / "mesh.fits"};
    EXPECT_NO_THROW(merzoq::qmvefficiencies(query, mesh));
    // Now the same two pixels belong to group 0, so their missing free share does matter and the
    // same mesh fails.
    query.qefile = "NONE";  // all pixels detect photons
    EXPECT_THAT([&] { merzoq::qmvefficiencies(query, mesh); },
                ThrowsMessage<std::runtime_error>(HasSubstr("OPEN: a pixel has no value")));
}

TEST_F(DetectorEfficiency, FailsForAnotherDetector) {
    // The files still describe 4 x 3 pixels.
    query.numdety = 4;
    EXPECT_THAT([&] { merzoq::zrpefficiencies(query); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("an image of 4 x 3 pixels for a detector of 4 x 4")));
}

TEST_F(DetectorEfficiency, FailsForBrokenFiles) {
    // Stays without rows, as each case adds its rows to a copy. All files but the last lack a
    // GROUP image, so their faults have to be found before it is looked for. In the last, QE has
    // one value a row, but the image also names group 1.
    FitsTable table("QE", {{"ENERGY", "1D"}, {"QE", "1D"}});
    const struct {
        const char* fault;
        FitsTables file;
        const char* message;
    } cases[] = {
        {"no rows", {table}, "is empty"},
        {"another unit",
         {FitsTable("QE", {{"ENERGY", "1D", "nm"}, {"QE", "1D"}}).row({2, 1})},
         "must be in keV, not nm"},
        {"falling energies", {FitsTable(table).row({2, 1}).row({1, 1})}, "ascend in row 2"},
        {"percents", {FitsTable(table).row({2, 77.55})}, "QE goes from 0 to 1 and can't be 77.55"},
        {"a null", {FitsTable(table).row({2, null})}, "no valid QE in row 1"},
        {"an unknown group",
         {FitsTable(table).row({2, 1}), quantumEfficiency(4, 3)[1]},
         "group is none of the 1"},
    };
    query.qefile = folder / "broken.fits";
    for (const auto& [fault, file, message] : cases) {
        // Each case overwrites the same file, and each message must name it besides the fault.
        writeFits(query.qefile, file);
        EXPECT_THAT([&] { merzoq::zrpefficiencies(query); },
                    ThrowsMessage<std::runtime_error>(
                        testing::AllOf(HasSubstr(message), HasSubstr("broken.fits"))))
            << fault;
    }
}

// The detector isn't square, and only layers 0 and 3 hold the ramp, so mixed-up axes or layers
// would give other numbers.
TEST(LayerEfficiency, KeepsPixelsAndLayersApart) {
    const ScratchFolder folder;
    FitsTable table("QE", {{"INSTRUME", "4A"},
                           {"ENERGY", "1D"},
                           {"QE0", "6D"},
                           {"QE1", "6D"},
                           {"QE2", "6D"},
                           {"QE3", "6D"},
                           {"QE4", "6D"}});
    const std::vector<double> dark(6), ramp{0, 0.125, 0.25, 0.375, 0.5, 0.625};
    table.row({"JVD1", 10, dark, dark, dark, dark, dark});
    table.row({"JVD1", 20, ramp, dark, dark, ramp, dark});
    writeFits(folder / "qe.fits", {table});
    const auto qe = merzoq::readjvdqedata(folder / "qe.fits", 3, 2, {15, 30});
    // Pixel x = 2, y = 0 is element 2 of the ramp, 0.25, and 15 keV is halfway up from the dark
    // row: 0.125.
    EXPECT_THAT(qe[0][2][0], ElementsAre(0.125, 0, 0, 0.125, 0));
    // Pixel x = 1, y = 1 is element 1 * 3 + 1 = 4, and 30 keV keeps the last row's 0.5.
    EXPECT_THAT(qe[1][1][1], ElementsAre(0.5, 0, 0, 0.5, 0));
}

TEST(Vignetting, DependsOnInstrumentEnergyAndAngle) {
    const ScratchFolder folder;
    writeFits(folder / "vignet.fits", {vignetting()});
    // Lower case finds the rows of QMV.
    const auto calorimeter = merzoq::readqorvignetfile(folder / "vignet.fits", "qmv");
    EXPECT_DOUBLE_EQ(merzoq::qorvignetfactor(calorimeter, 5, 0), 1);
    // At 10 arcmin the rows at 1 and 9 keV give 1 - 0.1 = 0.9 and 1 - 0.2 = 0.8; 5 keV lies
    // halfway between them. Beyond 9 keV it stays 0.8.
    EXPECT_DOUBLE_EQ(merzoq::qorvignetfactor(calorimeter, 5, 10), 0.85);
    EXPECT_DOUBLE_EQ(merzoq::qorvignetfactor(calorimeter, 20, 10), 0.8);
    const auto camera = merzoq::readqorvignetfile(folder / "vignet.fits", "ZRP");
    EXPECT_DOUBLE_EQ(merzoq::qorvignetfactor(camera, 5, 10), 1);
    EXPECT_THAT([&] { merzoq::readqorvignetfile(folder / "vignet.fits", "WKZ"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("no vignetting for WKZ")));
}

TEST(AreaFile, ComesBackAsWritten) {
    const ScratchFolder folder;
    merzoq::writearffile(folder / "out.arf",
                         {.instrume = "ZRP", .geomarea = 12.5, .emapfile = "map.fits"}, {0.5, 1},
                         {1, 2}, {100, 200});
    merzoq::s_rmfegrid grid;
    std::vector<double> areas;
    merzoq::getarfdata(folder / "out.arf", grid, areas);
    EXPECT_THAT(grid.low, ElementsAre(0.5, 1));
    EXPECT_THAT(grid.high, ElementsAre(1, 2));
    EXPECT_THAT(areas, ElementsAre(100, 200));
    EXPECT_THAT(columnNames(folder / "out.arf", "SPECRESP"),
                ElementsAre("ENERG_LO", "ENERG_HI", "SPECRESP"));
    // The telescope was left empty and is written as the mission's own, whereas an empty detector
    // name leaves its keyword out.
    EXPECT_EQ(readKey(folder / "out.arf", "SPECRESP", "TELESCOP"), "QORVAN");
    EXPECT_EQ(readKey(folder / "out.arf", "SPECRESP", "DETNAM"), std::nullopt);
}

TEST(OnAxisArea, ComesFromTheFirstTableOrTheOneNamed) {
    const ScratchFolder folder;
    const std::string path = folder / "area.fits";
    writeFits(path, {onAxisArea({{1, 100}, {2, 50}}), onAxisArea({{3, 7}})});
    std::vector<double> energies, areas;
    merzoq::geteadata(path, energies, areas);
    EXPECT_THAT(energies, ElementsAre(1, 2));
    EXPECT_THAT(areas, ElementsAre(100, 50));
    // The number in brackets selects the second table. The vectors still hold the first result,
    // which is replaced and not added to.
    merzoq::geteadata(path + "[2]", energies, areas);
    EXPECT_THAT(areas, ElementsAre(7));
    // A column of format 0D exists but has no elements, which readCurves refuses before it reads a
    // row.
    writeFits(path, {FitsTable("EFFAREA", {{"ENERGY", "1D"}, {"EFFAREA", "0D"}})});
    EXPECT_THAT([&] { merzoq::geteadata(path, energies, areas); },
                ThrowsMessage<std::runtime_error>(HasSubstr("the column EFFAREA has no values")));
}

TEST(ResponseGrid, HasTheMatrixsBins) {
    const ScratchFolder folder;
    // Three edges make two bins, 1 to 2 and 2 to 3, with the centres in the middle.
    writeFits(folder / "file.rmf", responseMatrix({1, 2, 3}));
    merzoq::s_rmfegrid grid;
    merzoq::rmfproc(folder / "file.rmf", grid);
    EXPECT_THAT(grid.low, ElementsAre(1, 2));
    EXPECT_THAT(grid.high, ElementsAre(2, 3));
    EXPECT_THAT(grid.centre, ElementsAre(1.5, 2.5));
    // The usual keywords of a response don't matter here, nor which of its two names the table has.
    const FitsTable matrix =
        FitsTable("SPECRESP MATRIX", {{"ENERG_LO", "1E"}, {"ENERG_HI", "1E"}, {"N_GRP", "1I"}})
            .row({3, 5, 0});
    writeFits(folder / "file.rmf", {matrix, matrix});
    // Two matrices in one file are no failure, whether or not one is selected; both hold the bin
    // from 3 to 5.
    for (const char* selection : {"", "[2]"}) {
        merzoq::rmfproc(folder / "file.rmf" + selection, grid);
        EXPECT_THAT(grid.centre, ElementsAre(4));
    }
}

TEST(RegionFiles, AreReadInOrder) {
    const ScratchFolder folder;
    writeText(folder / "a.reg", "image;circle(10,10,2)\n");
    writeText(folder / "b.reg", "physical\nbox(20,20,8,8,0)\n-box(20,20,4,4,0)\n");
    const auto regions = merzoq::setupregionstruct({folder / "a.reg", folder / "b.reg"});
    // The point lies 1 from the centre of a circle of radius 2. In the second file the outer box
    // spans 16 to 24 and the one cut out 18 to 22, so 20 is outside and 23 inside.
    EXPECT_EQ(fits_in_region(11, 10, regions.at(0).get()), 1);
    EXPECT_EQ(fits_in_region(20, 20, regions.at(1).get()), 0);
    EXPECT_EQ(fits_in_region(23, 20, regions.at(1).get()), 1);
}

TEST(RegionFiles, MustHoldShapesInPixels) {
    const ScratchFolder folder;
    // A file without shapes, one on the sky, for which setupregionstruct has no image coordinates,
    // and one with an unknown shape.
    for (const char* text :
         {"# nothing but a comment\n", "fk5;circle(10,10,2\")\n", "oval(1,2)\n"}) {
        writeText(folder / "file.reg", text);
        EXPECT_THAT([&] { merzoq::setupregionstruct({folder / "file.reg"}); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("file.reg")))
            << text;
    }
    for (const std::string& missing : {folder / "missing.reg", std::string("~nosuch/file.reg")})
        EXPECT_ANY_THROW(merzoq::setupregionstruct({missing})) << missing;
}
