/*
 * Runs the tool as a program in a scratch folder and checks its exit status, what it prints and
 * the FITS files it leaves. The fixture holds a basic set of parameters and a list with one
 * source, and a test replaces either before a run. Files stay in the folder between the runs of
 * one test, among them the parameter file with the last answers, so the order of runs matters.
 * Only the naming of the event file is tested by a direct call.
 */
#include <filesystem>
#include <fstream>

#include "tarnelc/eventfile.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;

// A ".fits" within the file's name moves to its end, while one in a folder's name stays where it
// is. A name that is empty or begins with a blank gives an empty result.
TEST(EventFileName, EndsInFits) {
    const struct {
        const char *outfile, *name;
    } cases[] = {{"sim", "sim.fits"},
                 {"sim.fits", "sim.fits"},
                 {"run.fits.gz", "run.gz.fits"},
                 {"my.fitsfiles/sim.fits", "my.fitsfiles/sim.fits"},
                 {"   sim", ""},
                 {"", ""}};
    for (const auto& [outfile, name] : cases)
        EXPECT_EQ(tarnelc::eventFileName(outfile), name) << outfile;
}

namespace {

// The source lies exactly where the telescope points, 10 and 20 degrees, so a plain run has
// events. The fixed seed makes runs comparable.
struct Tarnelc : ToolTest {
    Tarnelc()
        : ToolTest("tarnelc", {"insrcdeffile=sources.txt", "outfile=sim", "exposure=500", "seed=3",
                               "rapoint=10", "decpoint=20"}) {
        list("10, 20, 0, pl, 2, 1e-11, 0.5-2, none, 1, 1");
    }

    // Replaces the whole list, so the constructor's source is gone unless a test writes it again.
    void list(const std::string& sources) const {
        std::ofstream(folder / "sources.txt") << sources << '\n';
    }
    // Reads sim.fits only; a run whose events went to another name would show the old columns
    // here.
    std::vector<double> column(const std::string& name) const {
        return readColumn(folder / "sim.fits", "EVENTS", name);
    }
    // The status 255 is -1 in the eight bits of an exit status. As sim.fits must not exist
    // afterwards, this can't follow a successful run in the same test.
    void expectStop(const std::vector<std::string>& changes, const std::string& message) const {
        // Otherwise a bad value from one case would still be the answer in the next, which doesn't
        // name that parameter.
        std::filesystem::remove(folder / "tarnelc.par");  // with the answers of the last run
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 255) << message;
        EXPECT_THAT(result.out, HasSubstr(message));
        EXPECT_FALSE(std::filesystem::exists(folder / "sim.fits")) << message;
    }
};

}  // namespace

TEST_F(Tarnelc, SimulatesItsSample) {
    // With the debug flag also the listings, for which there is no folder, are asked for.
    const ProgramResult result =
        run({"insrcdeffile=$ZOVTAQ/refdata/tarnel_source_sample.txt", "rapoint=150", "decpoint=2.2",
             "instrume=camera", "dtpileup=3", "debug=yes"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(result.out, HasSubstr("finished with no errors, output file: sim.fits\n"));
    const std::string out = folder / "sim.fits";
    EXPECT_THAT(columnNames(out, "EVENTS"), ElementsAre("TIME", "X", "Y", "PI", "PILEUP"));
    EXPECT_GT(column("TIME").size(), 1000);
    for (const char* extension : {"", "EVENTS", "GTI"})
        EXPECT_TRUE(readKey(out, extension, "DATASUM")) << extension;
    // The number at a key's end is that of the column: 2 is X, 3 is Y and 4 is PI. X counts from
    // the pointing's 150 degrees in steps of 5.555556E-04 degrees, 2 arcseconds, and falls as the
    // right ascension grows. TSTOP is the fixture's exposure.
    const struct {
        const char *key, *value;
    } keys[] = {{"INSTRUME", "CAMERA"},      {"TCRVL2", "150.000000"}, {"TCTYP3", "DEC--TAN"},
                {"TCDLT2", "-5.555556E-04"}, {"TLMAX4", "1249"},       {"TSTOP", "500.000000"}};
    for (const auto& [key, value] : keys) EXPECT_EQ(readKey(out, "EVENTS", key), value) << key;
}

// The flux is 19 powers of ten below the usual one, and without the internal background nothing
// else can make an event. The interval from 0 to 500 s must still be written, as a single row.
TEST_F(Tarnelc, GoodTimesAreTheExposureWithoutAnEventToo) {
    list("10, 20, 0, pl, 2, 1e-30, 0.5-2, none, 1, 1");
    ASSERT_EQ(run({"intbackfile=none"}).status, 0);
    EXPECT_EQ(column("TIME").size(), 0);
    EXPECT_THAT(readColumn(folder / "sim.fits", "GTI", "START"), ElementsAre(0));
    EXPECT_THAT(readColumn(folder / "sim.fits", "GTI", "STOP"), ElementsAre(500));
}

// Source 3 shares the place of source 2 but is a thousand times fainter, and must not be named.
// The expected text runs to the line's end, so a further number would fail the test, as would one
// for the source of the background file.
TEST_F(Tarnelc, TellsOfSourcesWithoutEvents) {
    list(
        "10, 20, 0, pl, 2, 1e-11, 0.5-2, none, 1, 1\n"
        "12, 20, 0, pl, 2, 1e-11, 0.5-2, none, 1, 1\n"     // beside the detector
        "12, 20, 0, pl, 2, 1e-14, 0.5-2, none, 1, 1\n"     // some photons, which may be lost
        "10, 20, 0, mono, 80, 1e-11, 60-90, none, 1, 1");  // beside the response
    std::ofstream(folder / "background.txt") << "12, 20, 0, pl, 2, 1e-11, 0.5-2, none, 1, 1\n";
    EXPECT_THAT(run({"psbackfile=background.txt"}).out,
                HasSubstr("WARNING: these sources of the list have no events: number 2, 4\n"));
}

// The second run doesn't name the roll; its 30 degrees can only come from the parameter file that
// the first one left.
TEST_F(Tarnelc, KeepsItsAnswers) {
    ASSERT_EQ(run({"roll=30"}).status, 0);
    EXPECT_THAT(run({"outfile=other"}).out, HasSubstr("ROLL): 10.000000, 20.000000, 30.000000\n"));
}

// The "~" is part of a folder's name and must not turn into a home folder. The list says
// away/s.txt, but the spectrum lies beside the list, so it is found by its bare file name there.
// Flux and band are 0 because a user's spectrum brings its own: 0.01 photons/cm2/s from 1 to 3
// keV, which is 5 photons/cm2 in 500 s.
TEST_F(Tarnelc, FindsSpectraBesideTheirList) {
    std::filesystem::create_directory(folder / "~t");
    std::ofstream(folder / "~t/list") << "10, 20, 0, user, 0, 0, 0-0, away/s.txt, 2, 1\n";
    std::ofstream(folder / "~t/s.txt") << "2 1 0.01\n";
    ASSERT_EQ(run({"insrcdeffile=~t/list", "intbackfile=none"}).status, 0);
    EXPECT_GT(column("TIME").size(), 100);
}

TEST_F(Tarnelc, RepeatsItselfWithASeed) {
    ASSERT_EQ(run().status, 0);
    const std::vector<double> times = column("TIME"), places = column("X");
    // Both the "!" and clobber below are needed to replace sim.fits. Without them the events would
    // go to another file, and the old columns would be compared with themselves.
    ASSERT_EQ(run({"outfile=!sim.fits"}).status, 0);
    EXPECT_EQ(column("TIME"), times);
    EXPECT_EQ(column("X"), places);
    ASSERT_EQ(run({"clobber=yes", "seed=4"}).status, 0);
    EXPECT_NE(column("TIME"), times);
}

TEST_F(Tarnelc, LeavesOldFilesAlone) {
    // With sim.fits and the first substitute name both taken, the next choice is numbered. A
    // folder that doesn't exist also leads to a substitute name instead of a stop.
    std::ofstream(folder / "sim.fits") << "old";
    std::ofstream(folder / "sim_output.fits") << "old";
    EXPECT_THAT(run().out, AllOf(HasSubstr("WARNING: sim.fits isn't replaced: the events go to "
                                           "sim_output01.fits\n"),
                                 HasSubstr("output file: sim_output01.fits")));
    EXPECT_EQ(readText(folder / "sim.fits"), "old");
    EXPECT_THAT(run({"outfile=missing/sim.fits"}).out,
                HasSubstr("WARNING: missing/sim.fits can't be created: the events go to "));
    // Not even clobber replaces what the run has read.
    const std::string image = folder / "image.fits";
    // The first pixel lies at the pointing, so the image is a usable source and the last run of
    // this test can succeed.
    writeFits(image, {FitsTable::image("", {{1, 2}})
                          .key("CRVAL1", 10.0)
                          .key("CRVAL2", 20.0)
                          .key("CRPIX1", 1.0)
                          .key("CRPIX2", 1.0)
                          .key("CDELT1", -0.01)
                          .key("CDELT2", 0.01)});
    list("10, 20, 0, pl, 2, 1e-11, 0.5-2, none, 1, 1, image(image.fits)");
    const std::string before = readText(image);
    const ProgramResult result = run({"outfile=image.fits", "clobber=yes"});
    EXPECT_EQ(result.status, 255);
    EXPECT_THAT(result.out, HasSubstr("could not setup/save output file."));
    EXPECT_EQ(readText(image), before);
    // Shows that the list and its image are in order, so the stop before came from the output's
    // name alone.
    EXPECT_EQ(run({"outfile=other.fits"}).status, 0);
}

// The outfile psf becomes psf.fits, which is the PSF file that the run reads as $HERE/psf.fits.
// The two names only match once the variable is replaced, and clobber would otherwise allow the
// file to be overwritten.
TEST_F(Tarnelc, KnowsItsInputsBehindVariables) {
    std::ofstream(folder / "psf.fits") << "EXTNAME = EEF\nNAXIS1 = 2\nNAXIS2 = 1\nEND\n0 1\n";
    const std::vector<std::string> changes{"psffile=$HERE/psf.fits", "outfile=psf", "clobber=yes"};
    EXPECT_EQ(run(changes, {{"HERE", folder.path()}}).status, 255);
    EXPECT_THAT(readText(folder / "psf.fits"), HasSubstr("EXTNAME"));
}

// The usual list names an image that doesn't exist, so no case can end with an event file. A
// calibration file that can't be used must be reported before that image is missed. The last case
// changes nothing that is wrong, and so gets as far as the image.
TEST_F(Tarnelc, SaysWhyItStops) {
    writeFits(folder / "bad.fits", {FitsTable("MATRIX", {{"A", "1J"}})});
    writeFits(folder / "bare.fits", {FitsTable::image("", {{1}})});
    // The null in the second row must be reported by its row, counted from 1.
    writeFits(folder / "area.fits",
              {FitsTable("SPECRESP", {{"ENERG_LO", "1E"}, {"ENERG_HI", "1E"}, {"SPECRESP", "1E"}})
                   .row({1, 2, 9})
                   .row({2, 3, null})
                   .row({3, 4, 9})});
    // Neither text has a NAXIS2. The one named gauss.txt must fail as the other does, while a
    // gauss.fits that doesn't exist has a message of its own.
    std::ofstream(folder / "text") << "NAXIS1 = 2\nEND\n";
    std::ofstream(folder / "gauss.txt") << "NAXIS1 = 2\nEND\n";
    // The line has no newline at its end and must still count as source 1.
    std::ofstream(folder / "user.txt") << "10, 20, 0, user, 0, 0, 0-0, missing.txt, 1, 1";
    const std::string source = "10, 20, 0, pl, 2, 1e-11, 0.5-2, none, 1, 1, ";
    std::ofstream(folder / "bare.txt") << source + "image(bare.fits)";
    list(source + "image(none.fits)");
    const struct {
        const char *change, *message;
    } cases[] = {
        {"decpoint=120", "problem with entry number 5: decpoint!"},
        {"exposure=long", "problem with entry number 7: exposure!\nerrstatus -1, getPars failed."},
        {"mdbfile=none.txt", "errstatus 1, problem reading MDB file!"},
        {"arffile=none.fits", "errstatus -1, could not find one or more calibration files."},
        {"rmffile=bad.fits", "errstatus -1, ARF/RMF failed compatibility check."},
        {"arffile=area.fits", "ERROR: row 2 of area.fits has no effective area"},
        {"intbackfile=bad.fits", "could not read internal background."},
        {"psffile=text", "errstatus -1, could not read PSF file text"},
        {"psffile=gauss.txt", "errstatus -1, could not read PSF file gauss.txt"},
        {"psffile=gauss.fits", "tarnel: problem accessing PSF file gauss.fits"},
        {"vigfile=text", "errstatus -1, could not read vignetting file text"},
        {"insrcdeffile=user.txt", "source 1 has no spectrum that can be used: missing.txt"},
        {"insrcdeffile=missing.txt", "errstatus -1, problem reading source data."},
        {"insrcdeffile=bare.txt", "Failed to read CRVAL1.\n"},
        {"pszbackfile=missing.txt", "ERROR: problem reading redshift file missing.txt, exiting."},
        {"roll=0", "errstatus 104, could not read image file.\nerrstatus -1, problem in doWork."},
    };
    for (const auto& [change, message] : cases) expectStop({change}, message);
}

// The sample brings its own pointing, which replaces the fixture's 10 and 20 degrees, and its
// events go to the output folder under a fixed name in spite of outfile=sim.
TEST_F(Tarnelc, InstallsItsSample) {
    std::filesystem::create_directory(folder / "output");
    const std::string refdata = std::filesystem::path(leapSecondFile()).parent_path();
    const ProgramResult result = run({"getinfile=yes"}, {{"ZEMP_DATA", refdata}});
    EXPECT_THAT(result.out, HasSubstr("Overwriting pointing RA and Dec to [150.000000,2.200000]."));
    EXPECT_TRUE(std::filesystem::exists(folder / "tarnel_source_sample.txt"));
    EXPECT_GT(countRows(folder / "output/EXAMPLE_CAMERA_source_sample.fits", "EVENTS"), 100);
    // Users change the copy and run again, with the same parameters in every command.
    std::ofstream(folder / "tarnel_source_sample.txt", std::ios::app) << "# mine\n";
    // Here clobber may replace the events of the first run, but not the user's changed copy of the
    // list.
    EXPECT_THAT(run({"getinfile=yes", "clobber=yes"}, {{"ZEMP_DATA", refdata}}).out,
                HasSubstr("Taking the tarnel_source_sample.txt that is here.\n"));
    EXPECT_THAT(readText(folder / "tarnel_source_sample.txt"), testing::EndsWith("# mine\n"));
}
