/*
 * Runs the vmqreftable program on small input files in a scratch folder and examines its exit
 * status, its messages and the FITS file it writes. The fixture holds a full set of parameters,
 * and a test passes run only those it changes. Some tests check numbers and headers, others what
 * becomes of a file that already exists, and the rest the refusal of bad input. One test feeds the
 * result to vmqraytrace to see that the two programs agree.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <future>

#include <gmock/gmock.h>

#include "mirrorinputs.h"
#include "testdata/testtelescope.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::AllOf;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Optional;
using testing::Pointwise;

namespace {

// The first is the value that the fixture gives outext, so tests that change outext must look for
// another name. The second stays the same whatever outext says.
const std::string reflectivity = "REFLECT", absorption = "MASS_ABSORPTION";

struct Vmqreftable : ToolTest {
    Vmqreftable()
        : ToolTest("vmqreftable",
                   {"telescop=QORVAN", "instrume=JVD1", "atomicfile=atomic.fits",
                    "atmscafile=scattering.fits", "atmsctng=SFTEST", "energyfile=energies.fits",
                    "anglefile=angles.fits", "mirrorfile=surface.fits", "outfile=out.fits",
                    "outext=" + reflectivity, "roughmodel=NONE", "roughkey=ROUGHMOD",
                    "validdate=2016-01-01", "validtime=00:00:00", "desc=For tests"}) {
        // GoogleTest builds a new fixture for each test, so the inputs are written anew and a test
        // may replace one of them.
        writeMirrorInputs(folder.path());
    }

    std::vector<double> column(const std::string& table, const std::string& name) const {
        return readColumn(out, table, name);
    }

    // Can be made from folder because the base class is constructed before this member. It is the
    // file that the relative name in outfile stands for.
    const std::string out = folder / "out.fits";
};

TEST_F(Vmqreftable, WritesProbabilitiesAndMassAbsorption) {
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, AllOf(HasSubstr("Number of energies to loop over: 4\n"),
                                  HasSubstr("Group 2 has 6 layers\n"),
                                  HasSubstr("thin films: 2\nvmqreftable:      Au\n")));

    // Extensions can be named by number, where 1 is the first after the primary array. Each of the
    // three groups has a pair of columns, and each of the five materials has one coefficient.
    EXPECT_THAT(columnNames(out, "1"),
                ElementsAre("Energy", "Angle", "RefProb01", "TranProb01", "RefProb02", "TranProb02",
                            "RefProb03", "TranProb03"));
    EXPECT_THAT(columnNames(out, "2"), ElementsAre("Energy", "mabscoef01", "mabscoef02",
                                                   "mabscoef03", "mabscoef04", "mabscoef05"));
    for (const std::string& table : {reflectivity, absorption})
        EXPECT_THAT(column(table, "Energy"),
                    Pointwise(testing::DoubleEq(), {1., 5., 8.04879, 10.}));
    // A row holds one energy and a vector of three angles, and the rows are read one after
    // another: 4 energies × 3 angles = 12 values. Index 7 = 2 × 3 + 1 is therefore the third
    // energy, 8.04879, at the second angle, 0.005.
    const std::vector<double> angles{0, 0.005, 0.01, 0, 0.005, 0.01,
                                     0, 0.005, 0.01, 0, 0.005, 0.01};
    EXPECT_EQ(column(reflectivity, "Angle"), angles);
    // Below the critical angle gold is as good as infinitely thick.
    EXPECT_THAT(column(reflectivity, "RefProb01")[7], DoubleNear(0.884521, 1e-6));
    // This table has a single value per row, so index 2 is the energy 8.04879 itself.
    EXPECT_THAT(column(absorption, "mabscoef01")[2], DoubleNear(204.834, 1e-3));
    for (const char* group : {"01", "02", "03"}) {
        const std::vector<double> reflected = column(reflectivity, std::string("RefProb") + group),
                                  passed = column(reflectivity, std::string("TranProb") + group);
        for (size_t i = 0; i < angles.size(); ++i) {
            // Comparing the two truth values checks both directions: nothing passes at angle 0,
            // and something must pass at each other angle.
            EXPECT_EQ(angles[i] == 0, passed[i] == 0) << group;
            // What is neither reflected nor passed is absorbed, so the sum may be below 1. The
            // small allowance is for rounding.
            EXPECT_LE(reflected[i] + passed[i], 1 + 1e-12) << group;
        }
    }
}

TEST_F(Vmqreftable, DescribesItsTablesInTheirHeaders) {
    // CFITSIO takes brackets in a file name for the choice of an extension, so this name shows
    // whether the tool treats it literally. DETNAM must be carried over to the output.
    writeFits(folder / "mirror [2].fits", {surfaceLayers(sampleLayers()).key("DETNAM", "MIRROR1")});
    ASSERT_EQ(
        run({"mirrorfile=mirror [2].fits", "outext=SURFACE", "roughmodel=dw", "roughkey=MODEL"})
            .status,
        0);
    // Values are compared as text, so their format counts too. The energies of 1 to 10 keV appear
    // as 1000-10000 eV, TTYPE8 is the last column because 2 + 3 groups × 2 = 8, and its form 3D
    // stands for three angles. MODEL exists because roughkey names it.
    const struct {
        const char *table, *key, *value;
    } cases[] = {
        {"SURFACE", "CDES0001", "For tests"},
        {"SURFACE", "CCNM0001", "REFLECT-TRANS"},
        {"SURFACE", "CVSD0001", "2016-01-01"},
        {"SURFACE", "CBD10001", "ENERG(1000-10000)eV"},
        {"SURFACE", "DETNAM", "MIRROR1"},
        {"SURFACE", "MULTLAYR", "T"},
        {"SURFACE", "FILENAME", "out.fits"},
        {"SURFACE", "MIRRFILE", "mirror [2].fits[SURFACE]"},
        {"SURFACE", "ATMSCTNG", "SFTEST"},
        {"SURFACE", "NGROUPS", "3"},
        {"SURFACE", "MODEL", "dw"},
        {"SURFACE", "NMATERIA", "5"},
        {"SURFACE", "PCOLMTRL", "3"},
        {"SURFACE", "NSUBSTRA", "3"},
        {"SURFACE", "SUBSTR1", "3"},
        {"SURFACE", "SUBTHK1", "1.520E-01"},
        {"SURFACE", "SUBSTR2", "5"},
        {"SURFACE", "SUBTHK2", "2.000E-01"},
        {"SURFACE", "TTYPE8", "TranProb03"},
        {"SURFACE", "TFORM8", "3D"},
        {"MASS_ABSORPTION", "CCNM0001", "MASS_ABSORPTION"},
        {"MASS_ABSORPTION", "NMATERIA", "5"},
        {"MASS_ABSORPTION", "MATERI04", "SiO2"},
        {"MASS_ABSORPTION", "DENSIT04", "2.65"},
        {"MASS_ABSORPTION", "TUNIT2", "cm**2 / g"},
    };
    for (const auto& [table, key, value] : cases)
        EXPECT_THAT(readKey(out, table, key), Optional(std::string(value))) << table << " " << key;
}

TEST_F(Vmqreftable, TakesAListOfEnergies) {
    // The parameter takes numbers instead of a file name, parted by commas here and by blanks
    // below.
    ASSERT_EQ(run({"energyfile=0.7, 2"}).status, 0);
    EXPECT_THAT(column(reflectivity, "Energy"), Pointwise(testing::DoubleEq(), {0.7, 2.}));
    // Makes a value of 1600 characters. Equal energies aren't merged, so 400 rows are due.
    std::string manyEnergies = "energyfile=";
    for (int i = 0; i < 400; ++i) manyEnergies += "1.5 ";
    // The file exists from the first run, and the leading exclamation mark asks for its
    // replacement. The mark must not get into the FILENAME keyword.
    ASSERT_EQ(run({manyEnergies, "outfile=!out.fits"}).status, 0);
    EXPECT_EQ(countRows(out, absorption), 400);
    EXPECT_THAT(readKey(out, absorption, "FILENAME"), Optional(std::string("out.fits")));
}

TEST_F(Vmqreftable, AddsItsTablesToAnOldFile) {
    const FitsTable other = FitsTable("OTHER", {{"A", "1J"}}).row({7});
    writeFits(out, {other});
    // An existing file is no obstacle as long as it has no extension with the names of the new
    // ones.
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(readColumn(out, "1", "A"), ElementsAre(7));
    EXPECT_EQ(readKey(out, "2", "EXTNAME"), reflectivity);
    EXPECT_EQ(readKey(out, "3", "EXTNAME"), absorption);

    // The next three runs must fail and leave every byte as it is now.
    const std::string old = readText(out);
    EXPECT_THAT(run().err, HasSubstr("desired HDU already exists in file\n"));
    // The name NEW is free, but the other table's name is still taken, and that alone must stop
    // the run.
    EXPECT_THAT(run({"outext=NEW"}).err, HasSubstr("mass absorption HDU already exists in file\n"));
    // The energy is outside the scattering table, which shows only after the tables were made.
    EXPECT_THAT(run({"clobber=yes", "energyfile=40"}).err,
                HasSubstr("Photon energy (40000) is above maximum"));
    EXPECT_EQ(readText(out), old) << "after a failure";

    // Only the tool's own two tables are replaced: each has one row for the one energy, the
    // foreign table stays first, and no fourth extension is left over.
    ASSERT_EQ(run({"clobber=yes", "energyfile=2"}).status, 0);
    EXPECT_THAT(readColumn(out, "1", "A"), ElementsAre(7));
    EXPECT_EQ(countRows(out, "2"), 1);
    EXPECT_EQ(countRows(out, "3"), 1);
    EXPECT_ANY_THROW(countRows(out, "4"));
}

TEST_F(Vmqreftable, RefusesAnOldFileWhoseDataCannotBeCopied) {
    // The variable-length column keeps its data in a heap behind the table. SPARE is a header card
    // that only reserves room for the keyword put in below.
    writeFits(
        out,
        {FitsTable("OTHER", {{"LIST", "1PJ"}}).row({std::vector<double>{1, 2}}).key("SPARE", 0)});
    const std::string heap = "THEAP   =  1152921504606846977", whole = readText(out);
    // Replaces as many characters as it inserts, so the header's cards and the file's size stay in
    // step. The new THEAP puts the heap far beyond the end of the file.
    const std::string broken = std::string(whole).replace(whole.find("SPARE "), heap.size(), heap);
    writeText(out, broken);
    // This message counts the primary array as HDU 1, so its HDU 2 is the table that the tests
    // call extension 1.
    EXPECT_THAT(run().err, HasSubstr("out.fits is broken: the data of its HDU 2"));
    EXPECT_EQ(readText(out), broken);
}

TEST_F(Vmqreftable, LosesNoTableOfRunsAtTheSameTime) {
    std::string energies = "energyfile=";  // so many that the runs overlap
    for (int i = 0; i < 400; ++i) energies += "1.5 ";
    const std::vector<std::string> tables{"ONE", "TWO", "THREE", "FOUR"};
    // Starts all runs before it waits for the first, which lets them overlap. A future's get may
    // be called only once, and count_if asks each future just once.
    const auto successes = [&](const std::string& clobber) {
        std::vector<std::future<int>> runs;
        for (const std::string& table : tables)
            runs.push_back(std::async(std::launch::async, [&, table] {
                return run({energies, "outext=" + table, clobber}).status;
            }));
        return std::ranges::count_if(runs, [](std::future<int>& each) { return each.get() == 0; });
    };
    // All four runs want to create the same file. One wins, and the others must fail rather than
    // overwrite its work.
    EXPECT_EQ(successes("clobber=no"), 1) << "of those that make a new file";
    // Now the file exists and each run may change it. A run that worked from an outdated copy
    // would drop another's table, which the row counts below would reveal.
    EXPECT_EQ(successes("clobber=yes"), 4);
    for (const std::string& table : tables) EXPECT_EQ(countRows(out, table), 400) << table;
}

TEST_F(Vmqreftable, FillsItsOwnTablesAmongOthersOfTheirNames) {
    const FitsTable twin = FitsTable(reflectivity, {{"A", "1J"}}).row({7});
    // Asking for the table by name could lead to a twin, so the results are looked up by number.
    // One twin must survive as extension 1, and the new table must be filled in as extension 2.
    writeFits(out, {twin, twin});
    ASSERT_EQ(run({"clobber=yes"}).status, 0);
    EXPECT_THAT(readColumn(out, "1", "A"), ElementsAre(7));
    EXPECT_THAT(readColumn(out, "2", "RefProb03"), testing::Contains(1));
}

TEST_F(Vmqreftable, MakesTheTablesThatPhotonsAreTracedWith) {
    const TestTelescope telescope({60});
    const ScratchFolder telescopeFolder;
    const std::string description = telescopeFolder / "telescope.fits";
    std::vector<std::string> trace = writeTelescope(telescopeFolder.path(), telescope);
    std::vector<FitsTable> tables = descriptionTables(telescope);
    // Replaces the telescope's mirror surface by one group, a gold film on aluminium, so that
    // RefProb01 is the only reflectivity. This must precede writeFits, since the tool and the ray
    // tracing both use the description.
    tables[1] = surfaceLayers({{1, 1, "Au", 19.3, 400}, {1, -2, "Al", 2.7, 1.52e6}});
    writeFits(description, tables);
    ASSERT_EQ(run({"mirrorfile=" + description, "instrume=XRT1", "energyfile=1 2"}).status, 0);

    // The aperture shows nothing but the shell, whose two mirrors reflect at the same angle.
    for (const std::string argument :
         {"numphoton=2000", "energy=1", "seed=5", "misalign=-1 -1 -1 -1 -1 -1", "transmode=all",
          "scattermode=none", "externobjects=none", "annulus=60.01 60.26 0 360",
          "outeafile=area.fits", "outphistfile=NONE", "logfile=NONE"})
        trace.push_back(argument);
    const ProgramResult result =
        runProgram("vmqraytrace", folder.path(), withChanges(trace, {"frontreffile=" + out}));
    ASSERT_EQ(result.status, 0) << result.err;
    // The ring between the two radii of the annulus parameter: π × (3631.2676 - 3601.2001) / 100
    // is about 0.945.
    const double aperture = M_PI * (60.26 * 60.26 - 60.01 * 60.01) / 100;
    // Two reflections at equal grazing angles turn a ray by four times that angle, and the whole
    // turn towards the focus is atan(radius / focal length).
    const double angle = std::atan(60 / TestTelescope::focalLength) / 4;
    // Interpolates linearly between a reflectivity of 1 at angle 0 and the table's value at 0.005
    // for the first energy, 1 keV. With 0.9 in the table, half that angle would give 0.95.
    const double reflection = 1 - (1 - column(reflectivity, "RefProb01").at(1)) * angle / 0.005;
    const double share = reflection * reflection;
    // Allows four standard deviations of a binomial share among 2000 photons. For a share of 0.8
    // that is 4 × 0.0089, or about 3.6 % of the aperture. A change of numphoton must be made here
    // too.
    EXPECT_NEAR(readColumn(folder / "area.fits", "EFFAREA1", "EFFAREA").at(0), aperture * share,
                4 * aperture * std::sqrt(share * (1 - share) / 2000));
}

TEST_F(Vmqreftable, FindsItsFilesInTheCalibrationDatabase) {
    // The scattering file is entered for the instrument GEN rather than JVD1, and its boundary
    // ties it to the value of atmsctng.
    const auto database =
        writeCalibrationDatabase(folder.path(), {{"atomic.fits", "GEN", "INS", "ATOMDATA"},
                                                 {.file = "scattering.fits",
                                                  .telescope = "QORVAN",
                                                  .instrument = "GEN",
                                                  .codeName = "SFATOM",
                                                  .boundary = "ATMSCTNG(SFTEST)"},
                                                 {"surface.fits", "QORVAN", "JVD1", "SURFACE"}});
    const std::vector<std::string> lookUp{"atomicfile=QUIRN", "atmscafile=QUIRN",
                                          "mirrorfile=QUIRN"};
    const ProgramResult result = run(lookUp, database);
    ASSERT_EQ(result.status, 0) << result.err;
    // The header records the file that was found, with its extension number, and not the word
    // QUIRN.
    EXPECT_THAT(readKey(out, reflectivity, "SCATFILE"),
                Optional(std::string("scattering.fits[1]")));
    std::vector<std::string> otherTable = lookUp;
    // Matches no boundary in the database, so the search itself must fail.
    otherTable.push_back("atmsctng=OTHER");
    EXPECT_THAT(run(otherTable, database).err,
                HasSubstr("No atomic scattering file found in QUIRN"));
}

TEST_F(Vmqreftable, MentionsAnUnknownRoughnessModelOnce) {
    const ProgramResult result = run({"roughmodel=NX"});
    EXPECT_EQ(result.status, 0);
    const std::string message = "Requested roughness model is not supported – assuming NONE\n";
    EXPECT_THAT(result.err, HasSubstr("WARNING: roughmodel: 'NX' is none of NC, DW, NONE"));
    // The header names the model that was really used, not the one asked for.
    EXPECT_THAT(readKey(out, reflectivity, "ROUGHMOD"), Optional(std::string("NONE")));
    const size_t first = result.out.find(message);
    // Must stop the test here: npos + 1 wraps around to 0, and the search below would then start
    // at the beginning and prove nothing.
    ASSERT_NE(first, std::string::npos);
    EXPECT_EQ(result.out.find(message, first + 1), std::string::npos);
}

TEST_F(Vmqreftable, OnlyMentionsAnotherInstrumentOrNumberOfGroups) {
    // One group with a single layer, while the keyword claims four groups. The output must carry
    // the counted number, 1, and say that there is no multilayer.
    writeFits(folder / "surface.fits",
              {surfaceLayers({{1, -1, "Al", 2.7, 1e6}}).key("NGROUPS", 4)});
    const ProgramResult result = run({"instrume=JVD2", "chatter=3"});
    EXPECT_EQ(result.status, 0);
    EXPECT_THAT(result.out, HasSubstr("input parameter 'instrume' (JVD2) do not match\n"));
    EXPECT_THAT(result.out + result.err, HasSubstr("NGROUPS keyword in surface file is 4, which"));
    EXPECT_THAT(readKey(out, reflectivity, "NGROUPS"), Optional(std::string("1")));
    EXPECT_THAT(readKey(out, reflectivity, "MULTLAYR"), Optional(std::string("F")));
}

TEST_F(Vmqreftable, ProtectsItsInputs) {
    // The prefix ./ makes the output's name differ in spelling from the input's, so comparing the
    // texts wouldn't be enough. With clobber=yes and outext=SURFACE, the table in surface.fits
    // could otherwise be replaced.
    for (const char* input :
         {"atomic.fits", "scattering.fits", "surface.fits", "energies.fits", "angles.fits"}) {
        const std::string old = readText(folder / input);
        const ProgramResult result =
            run({std::string("outfile=./") + input, "clobber=yes", "outext=SURFACE"});
        EXPECT_EQ(result.status, 1);
        EXPECT_THAT(result.err, HasSubstr("is named by the parameters")) << input;
        EXPECT_EQ(readText(folder / input), old) << input;
    }
}

TEST_F(Vmqreftable, RefusesWrongInput) {
    // The additional first column makes the wanted one number 2, which is why a message below
    // speaks of TUNIT2. The table has no rows unless the caller adds them.
    const auto grid = [](const char* name, const char* column, const char* unit) {
        return FitsTable(name, {{"OTHER", "1J"}, {column, "1D", unit}});
    };
    const std::vector<SurfaceLayer> layers = sampleLayers();
    writeFits(folder / "noenergies.fits", {grid("ENERGYGRID", "ENERGY", "eV")});
    writeFits(folder / "hertz.fits", {grid("ENERGYGRID", "ENERGY", "Hz")});
    writeFits(folder / "noangles.fits", {grid("ANGLEGRID", "ANGLE", "RAD")});
    writeFits(folder / "gap.fits", {grid("ANGLEGRID", "ANGLE", "rad").row({1, NAN})});
    writeFits(folder / "negative.fits", {grid("ANGLEGRID", "ANGLE", "rad").row({1, -0.01})});
    writeFits(folder / "degrees.fits", {grid("ANGLEGRID", "ANGLE", "deg")});
    // The first layer comes again after the second, which breaks the order of the layers.
    writeFits(folder / "unsorted.fits", {surfaceLayers({layers[0], layers[1], layers[0]})});
    std::vector<SurfaceLayer> manyGroups, manyMaterials;
    // One more than the 99 that two-digit column numbers such as RefProb01 can count. The first
    // list has 100 groups of one layer, the second has one group of 100 layers, each of a
    // different material.
    for (int i = 1; i <= 100; ++i) {
        manyGroups.push_back({i, -1, "Al", 2.7, 1e6});
        manyMaterials.push_back({1, -i, "AlO" + std::to_string(i), 2.7, 1e6});
    }
    writeFits(folder / "groups.fits", {surfaceLayers(manyGroups)});
    writeFits(folder / "materials.fits", {surfaceLayers(manyMaterials)});
    // A blank outext counts as missing, and the reserved extension name is refused in any mixture
    // of upper and lower case. The tables in hertz.fits and degrees.fits are empty as well, but
    // their units are what must be reported.
    const struct {
        const char *change, *problem;
    } cases[] = {
        {"outext= ", "The outext parameter must name the reflectivity extension"},
        {"outext=Mass_Absorption", "The outext parameter can't be Mass_Absorption"},
        {"outfile=ftp://there/out.fits", "input file name is not a disk file"},
        {"outfile=!-", "input file name is not a disk file"},
        {"atomicfile=angles.fits",
         "vmqreftable error: FITSIO error while opening to specified extension in file "
         "angles.fits[ATOMDATA]"},
        {"atomicfile=angles.fits[1]", "getting column numbers in file angles.fits[1]"},
        {"atmsctng=OTHER", "opening to the specified extension in file scattering.fits[OTHER]"},
        {"energyfile=missing.fits",
         "There was an error converting input parameter 'missing.fits' to a list"},
        {"energyfile= ", "There are no energies in the energyfile parameter"},
        {"energyfile=noenergies.fits", "There are no energies in the energyfile parameter"},
        {"energyfile=hertz.fits", "Energy column must have TUNIT of eV or keV, in file hertz.fits"},
        {"energyfile=angles.fits", "opening ENERGYGRID extension in file angles.fits"},
        {"anglefile=missing.fits", "opening file missing.fits"},
        {"anglefile=energies.fits", "opening ANGLEGRID extension in file energies.fits"},
        {"anglefile=noangles.fits", "There are no angles in noangles.fits"},
        {"anglefile=gap.fits", "An angle is missing or negative in gap.fits"},
        {"anglefile=negative.fits", "An angle is missing or negative in negative.fits"},
        {"anglefile=degrees.fits",
         "Angles need to be in radians, and TUNIT2 needs to be 'rad' in degrees.fits"},
        {"telescop=OTHER",
         "TELESCOP keyword in mirror file (QORVAN, in file surface.fits[SURFACE]) and input "
         "parameter 'telescop' (OTHER) must match"},
        {"mirrorfile=unsorted.fits", "must be sorted by Group then Layer."},
        {"mirrorfile=groups.fits", "Cannot have more than 99 groups for reflectivity."},
        {"mirrorfile=materials.fits",
         "Cannot have more than 99 materials for mass absorption coefficients."},
    };
    for (const auto& [change, problem] : cases) {
        const ProgramResult result = run({change});
        EXPECT_EQ(result.status, 1) << change;
        EXPECT_THAT(result.err, AllOf(HasSubstr("During main: "), HasSubstr(problem))) << change;
        // A refused run must leave no output behind, which also gives the next case a clean start.
        EXPECT_FALSE(std::filesystem::exists(out)) << change;
    }
}

}  // namespace
