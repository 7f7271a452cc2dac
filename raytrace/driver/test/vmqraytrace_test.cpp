/*
 * Runs the ray tracing program from end to end on small made-up telescopes and checks the files,
 * messages and exit status it leaves. The fixture writes the telescope's files into a scratch
 * folder, adds a quick default set of parameters, applies the changes of the test and starts the
 * program. Tests then read the photon history, the effective area and the image back and compare
 * them with geometry, with statistics or with another run. Each run replaces the outputs of the
 * one before, so results have to be read before the next run.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <numbers>
#include <set>

#include "testdata/testtelescope.h"
#include "testing/calibrationdatabase.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Arguments = std::vector<std::string>;

// Each test gets its own object and so its own scratch folder, which keeps the files of one test
// out of the others.
class RayTrace : public testing::Test {
protected:
    /// Runs the tool with few photons, without misalignments, scattering and transmission.
    ProgramResult trace(const TestTelescope& telescope, const Arguments& changes = {}) {
        // The telescope is written anew for each run, so a test may alter it between two runs. The
        // returned arguments name its files.
        Arguments arguments = writeTelescope(folder.path(), telescope);
        // The fixed seed makes results repeatable, and clobber=yes lets a test trace several times
        // into the same files.
        for (const char* argument :
             {"numphoton=1000", "energy=1", "seed=5", "misalign=-1 -1 -1 -1 -1 -1",
              "transmode=none", "scattermode=none", "externobjects=none", "source=point",
              "psrcfile=NONE", "offaxis=0", "roll=0", "annulus=-1 -1 0 360", "rectangle=0 0 0 0",
              "psfpars=1 20 10", "phisttype=full", "fastmode=no", "logfile=NONE", "clobber=yes"})
            arguments.push_back(argument);
        for (const std::string name : {"ea", "psf", "phist"})
            arguments.push_back("out" + name + "file=" + folder / name + ".fits");
        // The changes come last, so they win over the defaults above.
        return runProgram("vmqraytrace", folder.path(), withChanges(arguments, changes));
    }
    // Reads from the history of the latest run. A missing keyword throws and so fails the test
    // instead of passing as 0.
    double keyword(const std::string& name) const {
        return std::stod(readKey(history, "PHOTONHISTORY", name).value());
    }

    // Declared before the paths, which are built from it: members are initialised in the order of
    // their declaration.
    const ScratchFolder folder;
    const std::string history = folder / "phist.fits", area = folder / "ea.fits",
                      image = folder / "psf.fits";
};

/// Photons of these energies, in keV, from 1 mrad off the axis.
FitsTable photonList(const std::vector<double>& energies) {
    FitsTable table("PHOTONS", {{"ENERGY", "1D", "keV"}, {"THETA", "1D"}, {"PHI", "1D"}});
    // With UNQELIST false the program takes the energy of each photon from its row. The limits in
    // the header are fixed, so a test can go beyond them.
    table.key("UNQELIST", false).key("MINENERG", 0.5).key("MAXENERG", 8.0);
    for (const double energy : energies) table.row({energy, 0.001, 0});
    return table;
}

/// Photons straight down from the given places, in mm.
FitsTable groundPhotons(const std::vector<std::array<double, 2>>& places) {
    FitsTable table("PHOTONS", {{"ENERGY", "1D"},
                                {"X", "1D"},
                                {"Y", "1D"},
                                {"Z", "1D"},
                                {"UNITX", "1D"},
                                {"UNITY", "1D"},
                                {"UNITZ", "1D"}});
    // These photons share one energy, and the header says so with UNQELIST true.
    table.key("UNQELIST", true).key("MINENERG", 1.0).key("MAXENERG", 1.0);
    for (const auto& [x, y] : places) table.row({1, x, y, 6000, 0, 0, -1});
    return table;
}

/// A file without what may differ between two runs: dates, checksums and the parameters' history.
std::string comparable(const std::string& path) {
    std::string bytes = readText(path);
    // A FITS header consists of cards of 80 bytes and fills blocks of 2880 bytes, which is 36
    // cards. Steps of 80 from the start of the file therefore meet each card at its beginning.
    // Blanks of the same length keep the later cards in step.
    for (size_t card = 0; card + 80 <= bytes.size(); card += 80)
        for (const char* keyword : {"DATE ", "CHECKSUM", "DATASUM", "HISTORY"})
            if (bytes.compare(card, std::strlen(keyword), keyword) == 0)
                bytes.replace(card, 80, 80, ' ');
    return bytes;
}

}  // namespace

TEST_F(RayTrace, ShellHasTheAreaThatItShows) {
    TestTelescope telescope({60});
    telescope.frontReflectivity = 0.8;
    // The narrow ring holds the shell's opening and little else, so a good part of the photons
    // reflects and the statistical error stays small.
    const ProgramResult result = trace(telescope, {"annulus=59.9 60.4 0 360", "numphoton=20000"});
    ASSERT_EQ(result.status, 0) << result.err << result.out;
    const TestFoil& foil = telescope.mirrors[0];
    // The shell shows the ring between its radii at the top and the bottom. The division by 100
    // turns mm^2 into cm^2.
    const double open =
        std::numbers::pi * (foil.topInR * foil.topInR - foil.botInR * foil.botInR) / 100;
    const double aperture = std::numbers::pi * (60.4 * 60.4 - 59.9 * 59.9) / 100;
    // Both reflections have to succeed, with a chance of 0.8 * 0.8 = 0.64.
    const double share = 0.64 * open / aperture;
    // This is the standard deviation of a binomial share, scaled to the aperture. With an aperture
    // of 1.89 cm^2 it is at most 1.89 * 0.5 / sqrt(20000), about 0.007 cm^2, and the checks below
    // allow four times the actual value.
    const double error = aperture * std::sqrt(share * (1 - share) / 20000);
    EXPECT_NEAR(readColumn(area, "EFFAREA1", "EFFAREA").at(0), 0.64 * open, 4 * error);
    EXPECT_NEAR(keyword("MNEFAREA"), 0.64 * open, 4 * error);
    EXPECT_EQ(keyword("TOTNPHOT"), 20000);
}

TEST_F(RayTrace, WarnsOfAnglesWithoutReflectivities) {
    TestTelescope telescope({60});  // whose foils photons meet at 0.0027 rad
    // The default angles cover the one the photons meet, so a normal run must print nothing to the
    // error output.
    EXPECT_EQ(trace(telescope).err, "");
    // The table now ends at 0.002 rad, below the 0.0027 rad at which the photons arrive.
    telescope.angles = {0, 0.002};
    // Both ways of tracing have to notice the loss. The ring of 0.1 mm aims the photons at the
    // foil, which brings the share to 100 %.
    for (const char* mode : {"fastmode=no", "fastmode=super"})
        EXPECT_THAT(
            trace(telescope, {"annulus=60 60.1 0 360", mode, "chatter=1"}).err,
            HasSubstr("100 % of the photons are lost, as they met foils at angles for which"))
            << mode;
}

TEST_F(RayTrace, WarnsOfARectangleThatItReplaces) {
    const TestTelescope telescope({60});
    // The rectangles differ only in their third number. With 200 the program falls back to the
    // whole annulus, which is a warning and no failure, so the status stays 0.
    for (const auto& [rectangle, isReplaced] :
         {std::pair{"rectangle=60 0 0.2 5", false}, {"rectangle=60 0 200 5", true}}) {
        const ProgramResult result = trace(telescope, {rectangle, "numphoton=10"});
        ASSERT_EQ(result.status, 0) << result.err;
        const bool isTold = result.err.find("photons enter the whole annulus") != std::string::npos;
        EXPECT_EQ(isTold, isReplaced) << rectangle;
    }
}

TEST_F(RayTrace, TracesEverySourceModel) {
    TestTelescope telescope({60, 62});
    telescope.addBlades();
    writeFits(folder / "list.fits", {photonList(std::vector<double>(300, 1.7))});
    std::vector<std::array<double, 2>> places;
    // The photons start along a line from x = 55 to 69.95 mm, which crosses both shells, at 60 and
    // 62 mm.
    for (int i = 0; i < 300; ++i) places.push_back({55 + i / 20., 0});
    writeFits(folder / "ground.fits", {groundPhotons(places)});
    const struct {
        Arguments changes;
        long photons;
    } cases[] = {
        {{"source=point"}, 1000},
        {{"source=flatcircle", "flatradius=3"}, 1000},
        {{"source=betamodel", "betapars=1 0.5 3"}, 1000},
        {{"source=diagnosticmode", "diagpars=2 1 2 0.9 0.5"}, 1000},
        {{"source=photonlist", "psrcfile=" + folder / "list.fits"}, 300},
        {{"source=groundmodel", "psrcfile=" + folder / "ground.fits"}, 300},
    };
    // A source read from a file brings its own number of photons, 300 here, whatever numphoton
    // says.
    for (const auto& [changes, photons] : cases)
        for (const std::string fastmode : {"yes", "no", "super"}) {
            Arguments all = changes;
            all.push_back("fastmode=" + fastmode);
            const ProgramResult result = trace(telescope, all);
            ASSERT_EQ(result.status, 0) << changes[0] << result.err;
            EXPECT_EQ(countRows(history, "PHOTONHISTORY"), photons) << changes[0];
            // For the super mode only the exit status and the number of rows are checked.
            if (fastmode != "super") {
                EXPECT_GT(keyword("NDBLREFL"), 0) << changes[0];
            }
        }
}

// A photon outside the telescope's housing is given up; the run goes on.
TEST_F(RayTrace, GroundPhotonsMayMissTheTelescope) {
    writeFits(folder / "ground.fits", {groundPhotons({{500, 0}, {0, 10}})});
    const ProgramResult result =
        trace(TestTelescope({60}), {"source=groundmodel", "psrcfile=" + folder / "ground.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    // The rows keep the order of the input: the photon at 500 mm is given up with code 9989, and
    // the one near the axis goes straight to the focal plane, 1011.
    EXPECT_THAT(readTextColumn(history, "PHOTONHISTORY", "pathcode"), ElementsAre("9989", "1011"));
    EXPECT_THAT(result.err, HasSubstr(area + " isn't written"));
}

// Photons from the sky travel down: the image is on the other side of the axis.
TEST_F(RayTrace, ImagesLieWhereTheirSourceIs) {
    // At an angle of 1 mrad the image is 0.001 focal lengths away from the axis.
    const double distance = TestTelescope::focalLength * 0.001;
    writeFits(folder / "list.fits", {photonList(std::vector<double>(1000, 1))});
    // 3.43775 arcmin is the same 1 mrad that photonList uses, so the three models describe one
    // source. A flat circle with radius 0 is a point.
    const Arguments models[] = {
        {"source=point", "offaxis=3.43775"},
        {"source=flatcircle", "flatradius=0", "offaxis=3.43775"},
        {"source=photonlist", "psrcfile=" + folder / "list.fits"},
    };
    for (const Arguments& changes : models) {
        const ProgramResult result = trace(TestTelescope({60}), changes);
        ASSERT_EQ(result.status, 0) << changes[0] << result.err;
        const auto paths = readTextColumn(history, "PHOTONHISTORY", "pathcode");
        const auto x = readColumn(history, "PHOTONHISTORY", "finalxpos");
        int focused = 0;
        // The code reads 2062, 2072, 1011: front of the primary, front of the secondary, focal
        // plane. Other photons don't form the image and would spoil the comparison.
        for (size_t i = 0; i < x.size(); ++i)
            if (paths[i] == "206220721011") {
                EXPECT_NEAR(x[i], -distance, 0.3) << changes[0];
                ++focused;
            }
        // Without this check the test would pass if no photon had been focused at all.
        EXPECT_GT(focused, 0) << changes[0];
    }
}

TEST_F(RayTrace, TurningTheWholeTelescopeLeavesTheImageInPlace) {
    TestTelescope telescope({60});
    // Gives the mean y of the photons reflected by both mirrors. It sees later changes of the
    // telescope, which it captures by reference. The checks inside are of the EXPECT kind because
    // ASSERT returns without a value, which a lambda that returns a number can't do.
    const auto meanPlace = [&] {
        const ProgramResult result = trace(telescope, {"annulus=59.9 60.4 0 360"});
        EXPECT_EQ(result.status, 0) << result.err;
        const auto paths = readTextColumn(history, "PHOTONHISTORY", "pathcode");
        const auto y = readColumn(history, "PHOTONHISTORY", "finalypos");
        double sum = 0, count = 0;
        for (size_t i = 0; i < y.size(); ++i)
            if (paths[i] == "206220721011") {
                sum += y[i];
                ++count;
            }
        // Enough photons are needed for a steady mean; with none, 0 / 0 gives NaN and the
        // comparison below fails too.
        EXPECT_GT(count, 100);
        return sum / count;
    };
    const double straight = meanPlace();
    // Turned together, the two mirrors deflect a photon by the same angle as before: what the
    // first reflection adds, the second takes back. A turn of one mirror alone would move the
    // image.
    telescope.displacement = {0, 0, 0, 3, 0, 0};
    EXPECT_NEAR(meanPlace(), straight, 0.05);
}

TEST_F(RayTrace, SameSeedGivesTheSameFiles) {
    const std::string names[] = {history, area, image};
    std::vector<std::string> first;
    ASSERT_EQ(trace(TestTelescope({60})).status, 0);
    // The contents are kept in memory, as the next run overwrites the files.
    for (const std::string& name : names) first.push_back(comparable(name));
    ASSERT_EQ(trace(TestTelescope({60})).status, 0);
    // A plain comparison within EXPECT_TRUE keeps whole binary files out of the failure message.
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(comparable(names[i]) == first[i]) << names[i];
    // Another seed has to change the history, which also proves that comparable leaves enough of a
    // file to tell runs apart.
    ASSERT_EQ(trace(TestTelescope({60}), {"seed=6"}).status, 0);
    EXPECT_FALSE(comparable(history) == first[0]);
}

TEST_F(RayTrace, WithoutASeedAllCoresTraceOneHistory) {
    const ProgramResult result =
        trace(TestTelescope({60}), {"seed=0", "energy=1 2", "numphoton=5000"});
    ASSERT_EQ(result.status, 0) << result.err;
    const auto energies = readColumn(history, "PHOTONHISTORY", "energy");
    ASSERT_EQ(energies.size(), 10000);
    // Whatever the order in which threads finish, the history is sorted by energy: rows 0 to 4999
    // have 1 keV and the rest 2 keV.
    EXPECT_TRUE(std::is_sorted(energies.begin(), energies.end()));
    EXPECT_EQ(energies[4999], 1);
    EXPECT_EQ(energies[5000], 2);
    const auto places = readColumn(history, "PHOTONHISTORY", "initialx");
    // Two threads with the same random numbers would start photons at the same place, and the set
    // would be smaller than the list.
    EXPECT_EQ(std::set(places.begin(), places.end()).size(), places.size());
}

TEST_F(RayTrace, ResultsHaveAnExtensionForEachPosition) {
    const TestTelescope telescope({60});
    // Two energies at 2 * 2 positions give four tables of effective area with two rows each, but
    // eight images, one for each energy and position.
    ASSERT_EQ(trace(telescope, {"energy=1 2", "offaxis=0 1", "roll=0 90", "numphoton=100"}).status,
              0);
    EXPECT_EQ(countRows(area, "EFFAREA4"), 2);
    const auto paths = readTextColumn(history, "PHOTONHISTORY", "pathcode");
    // Without scattering and blades this is the one code of a photon reflected by both mirrors, so
    // the rows have to add up to the counter in the header.
    EXPECT_EQ(std::count(paths.begin(), paths.end(), "206220721011"), keyword("NDBLREFL"));
    // An image with 20 pixels on each side of the centre is 41 wide. FITS counts from 1, so the
    // centre is pixel 21.
    EXPECT_EQ(readKey(image, "1", "CRPIX1"), "21");
    EXPECT_EQ(readKey(image, "8", "ENERGY"), "2");
    EXPECT_FALSE(std::filesystem::exists(image + "9"));
    // Tracing goes through the off-axis angles of one azimuth, then of the next.
    EXPECT_THAT(readColumn(history, "INPUTPHOTONS", "INITIALAZIMDIR"),
                ElementsAre(0, 0, 0, 0, 90, 90, 90, 90));
    // Each pair of angles appears twice in a row, once for each energy.
    EXPECT_THAT(readColumn(history, "INPUTPHOTONS", "INITIALTHETA"),
                ElementsAre(0, 0, 1, 1, 0, 0, 1, 1));

    const std::string many = "energy=1 1.1 1.2 1.3 1.4 1.5 1.6 1.7 1.8 1.9 2";
    // Eleven energies are given in the header as their range instead of a list. A first number of
    // 2 in psfpars asks for the encircled energy, here at 30 radii.
    ASSERT_EQ(trace(telescope, {many, "psfpars=2 30 60", "numphoton=200"}).status, 0);
    EXPECT_EQ(readKey(image, "EEF", "ENERGY"), "1 to 2");
    // The shares are cumulative, so they can't fall from one radius to the next.
    const std::vector<double> shares = readColumn(image, "EEF", "EEF");
    EXPECT_EQ(shares.size(), 30);
    EXPECT_TRUE(std::is_sorted(shares.begin(), shares.end()));
    EXPECT_GT(shares[1], 0);
    EXPECT_LT(shares[29], 1);  // photons through the centre fall far outside
}

TEST_F(RayTrace, HistoryHasTheColumnsOfItsType) {
    const TestTelescope telescope({60});
    // The type is recognised in capitals as well. With resplaneonly=yes the history leaves out
    // photons that don't reach the focal plane.
    ASSERT_EQ(trace(telescope, {"phisttype=BRIEF", "resplaneonly=yes"}).status, 0);
    EXPECT_THAT(
        columnNames(history, "PHOTONHISTORY"),
        ElementsAre("energy", "initialx", "initialy", "initialtheta", "initialazimdir", "finalxpos",
                    "finalypos", "pathcode", "finalxdir", "finalydir", "finalzdir", "rowindex"));
    const std::vector<double> rows = readColumn(history, "PHOTONHISTORY", "rowindex");
    EXPECT_EQ(rows.size(), keyword("NRESPLN"));
    EXPECT_LT(rows.size(), 1000);
    // The index counts all traced photons, not just the rows written, so the last one is larger
    // than the number of rows.
    EXPECT_GT(rows.back(), rows.size());
    ASSERT_EQ(trace(telescope, {"phisttype=basic"}).status, 0);
    EXPECT_EQ(columnNames(history, "PHOTONHISTORY").size(), 20);
    ASSERT_EQ(trace(telescope).status, 0);
    EXPECT_EQ(columnNames(history, "PHOTONHISTORY").size(), 45);
}

TEST_F(RayTrace, EnergiesMayBeThoseOfTheReflectivityFile) {
    // With -1 the energies are those of the reflectivity file between the two limits. The upper
    // limit belongs to the range, as 4 is among the results.
    ASSERT_EQ(trace(TestTelescope({60}), {"energy=-1 0.9 4"}).status, 0);
    EXPECT_THAT(readColumn(area, "EFFAREA1", "Energy"), ElementsAre(1, 2, 4));
    // No energy of the file is between these limits, and a run without energies has to fail.
    const ProgramResult result = trace(TestTelescope({60}), {"energy=-1 1.1 1.9"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("no energies from 1.1 to 1.9 keV"));
}

// Each reflection turns the photon by up to 0.4 mrad more, the two in opposite directions, before
// its way of 5.6 m to the focal plane.
TEST_F(RayTrace, ScatteringSpreadsTheImage) {
    const ProgramResult result = trace(TestTelescope({60}), {"scattermode=mirror"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_GT(keyword("NSCATTER"), 20);
    // Scattering happens only at the reflecting fronts here, so both counters agree.
    EXPECT_EQ(keyword("NSCATTER"), keyword("NFRNTSCT"));
    const auto paths = readTextColumn(history, "PHOTONHISTORY", "pathcode");
    const auto x = readColumn(history, "PHOTONHISTORY", "finalxpos");
    const auto y = readColumn(history, "PHOTONHISTORY", "finalypos");
    double widest = 0;
    // A leading 3 marks a reflection with scattering. Only photons scattered by both mirrors are
    // measured.
    for (size_t i = 0; i < x.size(); ++i)
        if (paths[i] == "306230721011") widest = std::max(widest, std::hypot(x[i], y[i]));
    EXPECT_GT(widest, 1);
    // The opposite turns leave at most 0.4 mrad, and 0.0004 * 5600 mm is 2.24 mm.
    EXPECT_LT(widest, 2.3);
}

// 10 mm of 0.02 g/cm^3 with 50 cm^2/g at 1 keV let exp(-1) pass; from 60 degrees the way is twice
// as long.
TEST_F(RayTrace, StructuresAboveTheTelescopeAbsorb) {
    TestTelescope telescope({60});
    // The layer reaches from 5750 to 5760 mm in height, hence the 10 mm, and out to 100 mm from
    // the axis, so that photons on their way to the shell have to cross it.
    telescope.structures = {{0, 100, 5750, 5760, 0.02}};
    ASSERT_EQ(trace(telescope, {"externobjects=top", "numphoton=10000"}).status, 0);
    // One photon in exp(1) passes, about 0.368. For 10000 photons the statistical error is about
    // 0.005, a quarter of the tolerance.
    EXPECT_NEAR(keyword("NGE1TRAN") / 10000, std::exp(-1), 0.02);
    // 3600 arcmin are 60 degrees, where the way is 1 / cos(60) = 2 times as long, which gives
    // exp(-2), about 0.135.
    ASSERT_EQ(trace(telescope, {"externobjects=top", "numphoton=10000", "offaxis=3600"}).status, 0);
    EXPECT_NEAR(keyword("NGE1TRAN") / 10000, std::exp(-2), 0.02);
    // Photons have to start at the top of the structure, or they would miss part of it.
    EXPECT_EQ(keyword("ZAPRTURE"), 5760);
    telescope.structures.front().mabsIndex = 0;  // undefined
    // Without a defined absorption no photon counts as transmitted, yet the run still succeeds.
    ASSERT_EQ(trace(telescope, {"externobjects=top", "numphoton=100"}).status, 0);
    EXPECT_EQ(keyword("NGE1TRAN"), 0);
}

TEST_F(RayTrace, FindsItsFilesInTheCalibrationDatabase) {
    TestTelescope telescope({60});
    // Blades and an obstruction are added so that their files have to be looked up as well.
    telescope.addBlades();
    telescope.obstructions = {{5800, {{{0, 0}}, {{1, 0}}, {{0, 1}}}}};
    Arguments arguments = writeTelescope(folder.path(), telescope);
    // This replaces the file names and has to come before the output is added below, whose name
    // ends in .fits too.
    for (std::string& argument : arguments)
        if (argument.ends_with(".fits"))
            argument.replace(argument.find('='), argument.npos, "=QUIRN");
    arguments.insert(arguments.end(),
                     {"numphoton=10", "energy=1", "source=point", "offaxis=0", "roll=0",
                      "scattermode=none", "externobjects=none", "outeafile=NONE", "outpsffile=NONE",
                      "logfile=NONE", "outphistfile=" + history});
    const auto environment = writeCalibrationDatabase(
        folder.path(), {{"telescope.fits", "QORVAN", "XRT1", "MIRROR"},
                        {"obstructions.fits", "QORVAN", "XRT1", "OBSTRUCT"},
                        {"front.fits", "QORVAN", "XRT1", "REFLECT-TRANS"},
                        {"back.fits", "QORVAN", "XRT1", "BACKSIDE-REFLECT"},
                        {"blades.fits", "QORVAN", "XRT1", "COLLIMATOR-REFLECT"}});
    // The program finds the database through the environment passed here, so this test can't use
    // trace.
    const ProgramResult result = runProgram("vmqraytrace", folder.path(), arguments, environment);
    ASSERT_EQ(result.status, 0) << result.err;
    // The header records the file that was found and the number of its extension.
    EXPECT_EQ(readKey(history, "PHOTONHISTORY", "RTFN"), "front.fits[1]");
}

TEST_F(RayTrace, WrongInputEndsTheRunClearly) {
    // The file claims a single energy, but its third row has another one than the first two.
    writeFits(folder / "list.fits", {photonList({1, 1, 1.5}).key("UNQELIST", true)});
    const std::string list = "psrcfile=" + folder / "list.fits";
    writeFits(folder / "pixels.fits",
              {FitsTable("PHOTONS", {{"ENERGY", "1D"}, {"THETA", "1D", "pixel"}, {"PHI", "1D"}})
                   .key("UNQELIST", true)
                   .key("MINENERG", 1.0)
                   .key("MAXENERG", 1.0)
                   .row({1, 0.05, 0})});
    // In the files from here on the first row is valid, so the program has to look at the later
    // ones to find the error.
    writeFits(folder / "gap.fits", {groundPhotons({{60, 0}, {NAN, 0}})});
    writeFits(folder / "hard.fits", {photonList({1, 20})});
    FitsTable upwards = groundPhotons({{60, 0}});
    writeFits(folder / "upwards.fits", {upwards.row({1, 60, 0, 5000, 0, 0, 1})});
    writeFits(folder / "energies.fits",
              {FitsTable("ENERGIES", {{"ENERGY", "1D", "keV"}}).row({1}).row({NAN})});
    // Each case changes the valid defaults in one respect and names a part of the message that is
    // expected for it.
    const struct {
        Arguments changes;
        const char* message;
    } cases[] = {
        {{"outeafile=NONE", "outpsffile=none", "outphistfile="},
         "You must specify at least one output file"},
        {{"source=star"}, "'star' is no source model"},
        {{"source=photonlist"}, "A photon source file must be provided"},
        {{"source=photonlist", list, "outphistfile=NONE"},
         "no other output than the photon history"},
        {{"source=photonlist", list, "energy=1"}, "The energy in row 3 of"},
        {{"source=photonlist", "psrcfile=" + folder / "pixels.fits", "energy=1"},
         "must be in rad, not pixel"},
        {{"source=groundmodel", "psrcfile=" + folder / "gap.fits", "energy=1"},
         "has no position or direction"},
        {{"source=groundmodel", "psrcfile=" + folder / "upwards.fits", "energy=1"},
         "doesn't travel down to the telescope"},
        {{"source=photonlist", "psrcfile=" + folder / "hard.fits"}, "The energy in row 2 of"},
        {{"energy=" + folder / "energies.fits"}, "Column ENERGY lacks a number in"},
        {{"phisttype=ful"}, "'ful' is none of full|basic|brief"},
        {{"transmode=mirrors"}, "'mirrors' is none of"},
        {{"scattermode=mirrors"}, "'mirrors' is none of"},
        {{"externobjects=both"}, "'both' is none of"},
        {{"fastmode=maybe"}, "A value of 'yes' or 'no' must be entered for the param fastmode"},
        {{"offaxis=5400"}, "Offaxis angles must be less than 90 degrees (5400 arcmin)."},
        {{"misalign=0 0 0 0 0"}, "A flag is needed for each of the misalignments"},
        {{"numphoton=0"}, "'numphoton' is 0"},
        {{"numphoton=-2147483648"}, "numphoton"},
        {{"psfpars=1 20 0"}, "a positive step"},
        {{"psfpars=1 -20 1"}, "a number of radii that isn't negative"},
        {{"psfpars=3 20 1"}, "Only values of 1 (for PSf image file) and 2"},
        {{"energy=9"}, "is above the valid energy range"},
        {{"telescop=OTHER"}, "must match"},
        {{"source=diagnosticmode", "diagpars=1 1 1 0.5 0.5"}, "Diagnostic mode cannot inject"},
        {{"source=diagnosticmode", "diagpars=9 1 2 0.5 0.5"}, "no segment 9"},
        {{"source=betamodel", "betapars=0 0.6 5"}, "The core radius in the 'betapars' parameter"},
        {{"outeafile=" + folder / "telescope.fits"}, "telescope.fits"},
        {{"outeafile=" + folder / "psf.fits"}, "psf.fits"},
        {{"mirrorfile=" + folder / "back.fits"}, "opening"},
    };
    const TestTelescope telescope({60, 62});
    // An earlier history lies in the place of the output. As clobber is yes, a successful run
    // would replace it.
    writeText(history, "old");
    for (const auto& [changes, message] : cases) {
        const ProgramResult result = trace(telescope, changes);
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
        // A failed run must leave older results alone, even if it finds the error only after it
        // has begun to read its input.
        EXPECT_EQ(readText(history), "old") << message;
        EXPECT_FALSE(std::filesystem::exists(area)) << message;
        // One case names the telescope's own file as an output, and the input has to survive that
        // despite clobber=yes.
        EXPECT_GT(countRows(folder / "telescope.fits", "MIRROR"), 0) << message;
    }
    // The parameters are valid now and the old history is still there, so clobber=no is the only
    // reason to stop.
    const ProgramResult result = trace(telescope, {"clobber=no"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("File already exists, but clobber was set to no."));
}
