/*
 * Runs the whole program in a folder of its own and checks its exit status, what it prints and the
 * files it leaves. Each test changes a few parameters of the fixture's. Runs within a test share
 * the folder, and thereby the parameter file with earlier answers and the outputs of earlier runs;
 * some tests are about just that. One test hands the lists on to the simulator.
 */
#include <filesystem>
#include <sstream>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// These settings hold for each run unless a test gives the same name again, as with outfileroot=a.
class Mirvask : public ToolTest {
protected:
    Mirvask() : ToolTest("mirvask", {"outfileroot=sky", "seed=4", "de=0.05", "radius=10"}) {}

    // Expects the exit status 255 and the message on standard output. Removing the parameter file
    // is no error when there is none yet.
    void expectRefusal(const std::vector<std::string>& changes, const std::string& message) const {
        std::filesystem::remove(folder / "mirvask.par");  // with the answers of the last run
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 255) << message;
        EXPECT_THAT(result.out, HasSubstr(message));
    }

    // A line break at the end of the file adds no empty line: "a\nb\n" gives two lines.
    std::vector<std::string> lines(const std::string& name) const {
        std::vector<std::string> lines;
        std::istringstream text(readText(folder / name));
        for (std::string line; std::getline(text, line);) lines.push_back(line);
        return lines;
    }
};

}  // namespace

TEST_F(Mirvask, WritesWhatTheSimulatorReads) {
    // The field reaches 10 arcmin, about 0.17 degrees, to each side of right ascension 0.05 and so
    // across 0. Sources on the far side must be listed just below 360, which is why no line may
    // start with a minus.
    const ProgramResult result =
        run({"spectype1=0", "specmod1=raymond", "specpar1=2", "nhmod1=1e20", "norm2=0", "ra=0.05"});
    ASSERT_EQ(result.status, 0) << result.out;
    const auto sources = lines("pscat_sky.txt");
    // An assertion, for the checks below mean nothing without sources. The redshift list has to
    // have a line for each of them.
    ASSERT_GT(sources.size(), 5u);
    EXPECT_EQ(lines("pszcat_sky.txt").size(), sources.size());
    EXPECT_EQ(lines("pszcat_sky.txt")[0], "0.000000, 0.000000e+00 ");
    // nhmod1 is 100 in the units of 1e18, and the Galaxy adds about 243: together 3.43e20.
    for (const std::string& source : sources) {
        // With the Galaxy's column there: 384 / sin(57.77 degrees) - 211, in 1e18.
        EXPECT_THAT(source, HasSubstr(", 3.429367e+20, raymond, 2.000000, "));
        EXPECT_THAT(source, HasSubstr(", 2.000000-10.000000, none, 1, 1"));
        EXPECT_THAT(source, Not(testing::StartsWith("-")));
    }
    EXPECT_THAT(
        lines("difcat_sky.txt"),
        ElementsAre("0.050000, 2.200000, 0.000000, user, 0, 0, 0.0-0.0, difspec_sky.dat, 1, "
                    "1, extmod(flat,0,10.000000)"));
    // The first energy, 0.125, is half a bin of 0.05 above 0.1.
    const auto spectrum = lines("difspec_sky.dat");
    EXPECT_EQ(spectrum.size(), 239u);
    EXPECT_THAT(spectrum[0], testing::StartsWith("1.250000000000e-01 "));
}

TEST_F(Mirvask, SimulatorTakesItsLists) {
    // The first run must name each list together with the parameter that takes it; the second run
    // passes the lists under these names.
    const ProgramResult background = run({"spectype1=2"});
    ASSERT_EQ(background.status, 0);
    for (const char* list : {"pscat_sky.txt (ASCII tarnel point source input: psbackfile)",
                             "pszcat_sky.txt (ASCII tarnel redshifts and own columns of gas of "
                             "these: pszbackfile)",
                             "difcat_sky.txt (ASCII tarnel diffuse source input: difbackfile)"})
        EXPECT_THAT(background.out, HasSubstr(list));
    const ProgramResult simulation =
        runProgram("tarnelc", folder.path(),
                   {"insrcdeffile=difcat_sky.txt", "psbackfile=pscat_sky.txt",
                    "pszbackfile=pszcat_sky.txt", "intbackfile=none", "outfile=events.fits"});
    EXPECT_EQ(simulation.status, 0);
    EXPECT_THAT(simulation.out, HasSubstr("Tarnel finished with no errors"));
    // This warning would mean that the lists of sources and redshifts don't match line by line.
    EXPECT_THAT(simulation.out, Not(HasSubstr("WARNING: incorrect number of lines")));
    EXPECT_GT(countRows(folder / "events.fits", "EVENTS"), 1000);
}

TEST_F(Mirvask, TableModelHoldsTheSpectrum) {
    // With a root that ends in .fits, the table model is difspec_a.fits and the text gets .dat
    // after that name.
    ASSERT_EQ(run({"flaglogns=no", "outfileroot=a.fits"}).status, 0);
    const std::string model = folder / "difspec_a.fits";
    EXPECT_EQ(readKey(model, "", "MODLUNIT"), "photons/cm^2/s");
    EXPECT_THAT(readTextColumn(model, "PARAMETERS", "NAME"), ElementsAre("scale"));
    // The column is in single precision, where 1e20 isn't the same number as in double.
    EXPECT_THAT(readColumn(model, "PARAMETERS", "TOP"), ElementsAre(1e20f));
    const auto spectrum = readColumn(model, "SPECTRA", "INTPSPEC");
    ASSERT_EQ(spectrum.size(), 239u);
    EXPECT_EQ(countRows(model, "ENERGIES"), 239);
    // The energy takes 18 characters and the blank one more, so the photons start at 19.
    const double first = std::stod(lines("difspec_a.fits.dat")[0].substr(19));
    // Single precision keeps about seven digits, so the two can't agree exactly.
    EXPECT_NEAR(spectrum[0] / first, 1, 1e-6);
}

TEST_F(Mirvask, SeedRepeatsARun) {
    // Two runs differ in nothing but their names; the third has another seed, to show that the
    // lists depend on it at all.
    for (const char* name : {"a", "b"})
        ASSERT_EQ(run({std::string("outfileroot=") + name, "spectype1=1"}).status, 0);
    ASSERT_EQ(run({"outfileroot=c", "spectype1=1", "seed=5"}).status, 0);
    EXPECT_EQ(lines("pscat_a.txt"), lines("pscat_b.txt"));
    EXPECT_EQ(lines("pszcat_a.txt"), lines("pszcat_b.txt"));
    EXPECT_NE(lines("pscat_a.txt"), lines("pscat_c.txt"));
}

TEST_F(Mirvask, OldOutputsStayWithoutClobber) {
    std::filesystem::create_directory(folder / "out");
    ASSERT_EQ(run({"outfileroot=out/a"}).status, 0);
    const auto old = lines("out/pscat_a.txt");
    // The other seed would draw other sources, so an overwritten list would show in the next
    // comparison.
    expectRefusal({"outfileroot=out/a", "seed=9"}, "out/difspec_a.fits");
    EXPECT_EQ(lines("out/pscat_a.txt"), old);
    // Without sources, there is no list.
    ASSERT_EQ(run({"outfileroot=out/a", "clobber=yes", "fluxsens=1"}).status, 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "out/pscat_a.txt"));
    EXPECT_TRUE(std::filesystem::exists(folder / "out/difcat_a.txt"));
}

TEST_F(Mirvask, EmptySkyIsWritten) {
    // With every component off, the run warns but succeeds, and the energies are still listed with
    // zeros.
    const ProgramResult result = run({"flaglogns=no", "flaggal=no", "flagswcx=no"});
    EXPECT_EQ(result.status, 0);
    EXPECT_THAT(result.out, HasSubstr("WARNING: All flags set to 0"));
    EXPECT_EQ(lines("difspec_sky.dat")[0], "1.250000000000e-01 0.000000000000e+00");
}

TEST_F(Mirvask, FractionsMayHaveNoExactSum) {
    // Added in this order as doubles, 0.7, 0.2 and 0.1 give 0.9999999999999999, so a comparison
    // with exactly 1 would refuse them.
    EXPECT_EQ(run({"fabs0=0.7", "fabs1=0.2", "fabs2=0.1", "fabs3=0", "fabs4=0", "fabs5=0"}).status,
              0);
}

TEST_F(Mirvask, KeepsItsAnswers) {
    // Only this run is given ra; the next one has to find 20 in the parameter file.
    ASSERT_EQ(run({"ra=20"}).status, 0);
    EXPECT_THAT(run({"outfileroot=b", "debug=yes"}).out,
                HasSubstr("  s_obs->ra:                   2.000000e+01\n"));
}

TEST_F(Mirvask, TellsOnlyWhichAnswersAreMissing) {
    // An answer that can't be read must end the run before the ranges are checked, or it would be
    // told as a value out of range too.
    const ProgramResult result = run({"exposure=long"});
    EXPECT_EQ(result.status, 255);
    EXPECT_THAT(result.err, HasSubstr("problem with entry number 1: exposure\n"));
    EXPECT_THAT(result.out, Not(HasSubstr("exposure must be > 0")));
}

TEST_F(Mirvask, FaultsEndTheRun) {
    // Each call spoils one setting, and as expectRefusal() drops the old answers, no fault carries
    // over into the next.
    expectRefusal({"emin=12"}, "Error: emin=1.200000e+01 must be less than emax");
    expectRefusal({"de=0"}, "de > 0");
    expectRefusal({"de=1e-13"}, "more than 1e+06 energy bins");
    expectRefusal({"ra=-1"}, "Error: ra out of bounds (0 <= ra <= 360): -1.000000e+00");
    expectRefusal({"fluxmin=1e-14"}, "Error: need (fluxmin <= fluxbreak <= fluxmax)");
    expectRefusal({"spectype1=-1"}, "Error: need (0 <= spectype1 <= 2): -1");
    // The other shares have defaults that add up to 0.95.
    expectRefusal({"fpar0=0.5"}, "  TOTAL  = 1.450000e+00");
    expectRefusal({"specmod2=quark"}, "unrecognized spec_model string: quark");
    expectRefusal({"outfileroot=a,b"}, "without blanks and commas");
    expectRefusal({"outfileroot=none/such"}, "can't be written");
    // Here the reference data can't be found, as ZOVTAQ points to the test's own folder. Only the
    // status is checked.
    EXPECT_EQ(run({}, {{"ZOVTAQ", folder.path()}}).status, 255);
    // None of the refused runs may have left a spectrum.
    EXPECT_FALSE(std::filesystem::exists(folder / "difspec_sky.fits"));
}
