// Runs what the pages in docs/ show, as far as small files allow.

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <sstream>

#include "testdata/areacalibration.h"
#include "testdata/attitudetable.h"
#include "testdata/definition.h"
#include "testdata/earthcalibration.h"
#include "testdata/instrumentmap.h"
#include "testdata/lineprofiles.h"
#include "testdata/metrologydata.h"
#include "testdata/observation.h"
#include "testdata/orbittable.h"
#include "testdata/testtelescope.h"
#include "testing/calibrationdatabase.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::Each, testing::Gt;
namespace fs = std::filesystem;

namespace {

using Environment = std::map<std::string, std::string>;

// Event times, good times, attitude and orbit are counted from this moment. Shifting one of them
// alone could leave events without a pointing or outside the good times.
constexpr double start = 67132803;  ///< of the observation

/// The commands of a page, which stand in blocks for the shell, or of the sections that are named.
std::string commandsOf(const std::string& page, const std::vector<std::string>& sections = {}) {
    std::istringstream lines(readText(DOCUMENTATION "/" + page));
    std::string commands;
    // Without named sections, the page counts from its first line; with them, nothing counts
    // before a heading that matches.
    bool isWanted = sections.empty(), isCommand = false;
    for (std::string line; std::getline(lines, line);) {
        // A heading of a deeper level doesn't match here, so subsections stay with their section.
        // Commands come out in the page's order, whatever the order of the names.
        if (line.starts_with("## ") && !sections.empty())
            isWanted = std::ranges::find(sections, line.substr(3)) != sections.end();
        // A closing fence, or the opening one of another language, differs from that of a shell
        // block and so turns the collecting off.
        if (line.starts_with("```"))
            isCommand = line == "```sh";
        else if (isWanted && isCommand)
            commands += line + "\n";
    }
    // If the named sections are gone from the page, an empty script would succeed without testing
    // anything.
    EXPECT_NE(commands, "") << page;
    return commands;
}

/// The lines of a page's commands with one of the texts.
std::string linesWith(const std::vector<std::string>& texts, const std::string& page) {
    std::istringstream commands(commandsOf(page));
    std::string lines;
    // A line with several of the texts is taken once, and the lines keep the page's order.
    for (std::string line; std::getline(commands, line);)
        if (std::ranges::any_of(texts, [&](auto& text) { return line.find(text) != line.npos; }))
            lines += line + "\n";
    return lines;
}

/// As the shell divides a command, but with its quotes.
std::vector<std::string> wordsOf(const std::string& command) {
    // The first, empty word gives back() something to append to. While quote holds an open mark,
    // blanks and the other kind of mark are plain text, so that a 'b c' divides into a and 'b c'.
    std::vector<std::string> words(1);
    char quote = 0;
    for (const char each : command) {
        if (each == quote)
            quote = 0;
        else if (!quote && (each == '"' || each == '\''))
            quote = each;
        if (each == ' ' && !quote)
            words.emplace_back();
        else
            words.back() += each;
    }
    std::erase(words, "");  // such as those of an indented line
    return words;
}

/// The text with other numbers and names, each of which must stand there.
std::string adapted(std::string text, const std::map<std::string, std::string>& changes) {
    for (const auto& [old, now] : changes) {
        // A page whose wording has changed fails here by name, rather than later through a command
        // that was never adapted.
        EXPECT_NE(text.find(old), text.npos) << old;
        // The search goes on behind the new text, or a replacement that contains the old text
        // would be replaced without end. Changes apply in the map's order, each to the result of
        // those before.
        for (std::size_t at = 0; (at = text.find(old, at)) != text.npos; at += now.size())
            text.replace(at, old.size(), now);
    }
    return text;
}

/// As a reader's shell does it, up to the first failure.
void runCommands(const std::string& commands, const std::string& folder, Environment environment) {
    // With the sanitizers, the fits' module needs a program that has them, too.
    fs::create_directory(folder + "/programs");
    // This script hides the fit.py of the build, as its folder comes first in PATH. It hands on
    // its arguments undivided, even those with blanks.
    writeText(folder + "/programs/fit.py",
              "#!/bin/sh\nexec '" BUILD "/test/pythonhost' '" BUILD "/bin/fit.py' \"$@\"\n");
    fs::permissions(folder + "/programs/fit.py", fs::perms::owner_all);
    environment["PATH"] = folder + "/programs:" BUILD "/bin:/usr/bin:/bin";
    environment["ZOVTAQ"] = BUILD;
    environment["ZEMP_DATA"] = BUILD "/refdata";
    environment["PYTHONDONTWRITEBYTECODE"] = "1";
    // CFITSIO's calculator of columns loses some memory.
    environment["ASAN_OPTIONS"] = "detect_leaks=0";
    // With -e the shell stops at the first command that fails, and with -x it writes each command
    // to its error output before running it, so the message shows how far it came. The assertion
    // leaves just this function: a test that calls it goes on with its own checks.
    const ProgramResult result = runProgram("/bin/sh", folder, {"-exc", commands}, environment);
    ASSERT_EQ(result.status, 0) << result.out << result.err;
}

}  // namespace

/// Also those that need more than small files.
TEST(Documentation, NamesParametersThatItsProgramsHave) {
    int count = 0;
    for (const char* page : {"ccd.md", "calorimeter.md", "stripimager.md", "comptoncamera.md"}) {
        std::istringstream commands(commandsOf(page));
        for (std::string line; std::getline(commands, line);) {
            const std::vector<std::string> words = wordsOf(line);
            // A line whose first word has no parameter file, or which is empty, isn't checked.
            const fs::path file = BUILD "/pfiles/" + (words.empty() ? "" : words[0]) + ".par";
            if (!fs::exists(file)) continue;
            // The line break in front lets the first parameter be found like the others. Searching
            // for a break, the name and a comma matches whole names at the start of a line, so
            // that infile isn't taken for infile1.
            const std::string parameters = "\n" + readText(file);
            for (std::size_t i = 1; i < words.size(); ++i, ++count) {
                // wordsOf keeps quotes, so a word may begin with one before the parameter's name.
                // Without an equals sign, the length is too large and substr takes the rest of the
                // word.
                const std::size_t start = words[i].find_first_not_of("\"'");
                const std::string name = words[i].substr(start, words[i].find('=') - start);
                EXPECT_NE(parameters.find("\n" + name + ","), parameters.npos)
                    << page << ": " << name << " in " << line;
            }
        }
    }
    // Without this, the test would also pass if it found no parameter files and compared nothing.
    EXPECT_GT(count, 100);
}

/// Else the old file would serve where a program fails, and the old fit would look like a new one.
TEST(Documentation, RemovesOldFilesBeforeItMakesThemAgain) {
    // In place of each program: makes its outputs, and tells of those that are there already.
    const char* program = R"sh(#!/bin/sh
case ${0##*/} in
goodtimes.py) set -- "!$2" ;;
spectrum.py) set -- "!$1.pha" ;;
jvdrspeffimg) set -- '!source/source.rsp' ;;
wkzarfgen) set -- '!source/source_wkz1_qk1.rsp' ;;
zdqtime) set -- "$2" "!$(echo "${3#*!}" | sed s/#/fn/)" ;;
esac
for word; do
    case $word in
    *'['*) ;; # an input
    *!* | outfile=* | *.png)
        file=${word##*[=!]}
        [ -e "$file" ] && echo "$file exists" >&2
        echo >"$file" ;;
    esac
done
)sh";
    // The script takes words with an exclamation mark, outfile= or .png as outputs, unless they
    // hold a bracket. It cuts the name behind the last = or !, reports a file that is there, and
    // writes it. For five programs, whose arguments don't mark their outputs so, the case at its
    // top first puts marked names in place of the arguments.
    for (const char* page : {"ccd.md", "calorimeter.md", "stripimager.md", "comptoncamera.md"}) {
        // The shell gets the page's commands twice, so that the second round meets the files of
        // the first. A new folder for each page keeps pages from seeing each other's files.
        const ScratchFolder folder;
        fs::create_directory(folder / "programs");
        std::istringstream lines(commandsOf(page));
        std::string commands;
        for (std::string line; std::getline(lines, line);) {
            if (line.find("python3 ") != std::string::npos) continue;  // sets a variable
            // Lines are added before the checks below, so that assignments, rm and mkdir run too,
            // though no script is made for them.
            commands += line + "\n";
            const std::vector<std::string> words = wordsOf(line);
            if (words.empty() || words[0].find('=') != std::string::npos) continue;
            // These two must do their real work: the test is about whether the old files are
            // removed.
            if (words[0] == "rm" || words[0] == "mkdir") continue;
            writeText(folder / ("programs/" + words[0]), program);
            fs::permissions(folder / ("programs/" + words[0]), fs::perms::owner_all);
        }
        for (const char* file : {"JVD.live", "WKZ.live"}) writeText(folder / file, "");
        // -C lets the shell itself replace no files, as some users want it.
        const ProgramResult result =
            runProgram("/bin/sh", folder.path(), {"-Cc", commands + commands},
                       {{"PATH", folder / "programs:/usr/bin:/bin"}, {"ZOVTAQ", BUILD}});
        // Shows that the commands came as far as the fit. Otherwise a script that did nothing
        // would pass, as it has nothing to report either.
        EXPECT_TRUE(fs::exists(folder / "source/fit.png")) << page;
        EXPECT_THAT(result.err, testing::Not(testing::HasSubstr(" exists"))) << page;
    }
}

namespace {

/// A calibration database with all that is known of the way of photons into the CCD camera.
Environment writeCalibration(const std::string& folder) {
    TestTelescope telescope({60, 62});
    telescope.energies = {0.3, 1, 2, 4, 8, 12};
    telescope.addBlades();
    telescope.structures = {{.rmin = 0, .rmax = 100, .zmin = 5950, .zmax = 5960, .density = 1e-6}};
    telescope.obstructions = {{5800, {{{0, 0}}, {{1, 0}}, {{0, 1}}}}};  // where there are no foils
    writeTelescope(folder, telescope);
    writeEarthCalibration(folder);
    writeDefinitions(folder);
    writeFits(folder + "/instmap.fits", {instrumentMap("ZRP", pixelsInUse(400))});
    writeAreaCalibration(folder, 400, 400);
    writeFits(folder + "/profiles.fits", {profiles({{0, 1, 0.1}, {0, 301, 0.2}})});
    // The database names its files without a path, so this one is copied to where the others are.
    fs::copy_file(leapSecondFile(), folder + "/leapsec.fits");
    // The two RIGIDITY files have the same keys and differ in their dates.
    return writeCalibrationDatabase(folder,
                                    {{"leapsec.fits", "GEN", "INS", "LEAPSECS"},
                                     {"cor2.fits", "GEN", "INS", "RIGIDITY", 0, "2004-01-01"},
                                     {"cor3.fits", "GEN", "INS", "RIGIDITY", 0, "2016-01-01"},
                                     {"saa.fits", "QORVAN", "GEN", "SAA"},
                                     {"zrp.teldef", "QORVAN", "ZRP", "TELDEF", 0},
                                     {"instmap.fits", "QORVAN", "ZRP", "INSTMAP_DET"},
                                     {"telescope.fits", "QORVAN", "XRT1", "MIRROR"},
                                     {"obstructions.fits", "QORVAN", "XRT1", "OBSTRUCT"},
                                     {"front.fits", "QORVAN", "XRT1", "REFLECT-TRANS"},
                                     {"back.fits", "QORVAN", "XRT1", "BACKSIDE-REFLECT"},
                                     {"blades.fits", "QORVAN", "XRT1", "COLLIMATOR-REFLECT"},
                                     {"scattering.fits", "QORVAN", "XRT1", "SEGMENT1-SCATTERING"},
                                     {"qe.fits", "QORVAN", "ZRP", "QE_OBL"},
                                     {"contami.fits", "QORVAN", "ZRP", "COLUMN_DENSITY"},
                                     {"profiles.fits", "QORVAN", "ZRP", "RMF_PARAMETERS"}});
}

/// 2000 counts of a source at the place that the page names, and as many around it.
FitsTable events() {
    FitsTable table("EVENTS", {{"TIME", "1D", "s"},
                               {"X", "1J"},
                               {"Y", "1J"},
                               {"PI", "1J"},
                               {"DETX", "1J"},
                               {"DETY", "1J"},
                               {"GRADE", "1I"},
                               {"STATUS", "48X"}});
    // The first number is the column's place in the table above, counted from 1, which becomes
    // part of the key names. Moving X or Y there means changing it here, and likewise the numbers
    // for TLMIN and TLMAX.
    const std::vector<std::tuple<int, const char*, double, double>> axes{
        {2, "RA---TAN", 150.08, -5.5e-4}, {3, "DEC--TAN", 2.21, 5.5e-4}};
    for (const auto& [column, type, center, step] : axes) {
        const std::string number = std::to_string(column);
        table.key("TCTYP" + number, std::string(type)).key("TCUNI" + number, std::string("deg"));
        table.key("TCRPX" + number, 600.5).key("TCRVL" + number, center);
        table.key("TCDLT" + number, step);
    }
    for (const auto& [column, last] :
         {std::pair(2, 1200), {3, 1200}, {4, 4095}, {5, 640}, {6, 640}})
        table.key("TLMIN" + std::to_string(column), column == 4 ? 0 : 1)
            .key("TLMAX" + std::to_string(column), last);
    table.key("TELESCOP", std::string("QORVAN")).key("INSTRUME", std::string("ZRP"));
    table.key("DATAMODE", std::string("WINDOW1")).key("CISTATUS", 0);
    table.key("TIMEDEL", 3.0).key("EXPDEADB", 0.75).key("EXPDEADA", 0.25);
    for (const char* name : {"TIMTRANB", "FLUSHIMB", "TIMTRANA"}) table.key(name, 0.0);
    table.key("DATE-OBS", std::string("2016-03-01T12:34:56"));
    table.key("MJDREFI", 56658)
        .key("MJDREFF", 7.775925925925926e-04)
        .key("TSTART", start)
        .key("TSTOP", start + 1200);
    table.key("ONTIME", 1200.0).key("LIVETIME", 960.0);
    // A good event has none of its 48 flags set, a bad one just the first.
    std::vector<double> good(48), bad(48);
    bad[0] = 1;
    // Every fourth event is bad, and these have grades 0 and 4. The good ones are 250 each of
    // grades 1, 2, 3, 5, 6 and 7. Leaving out grade 7 makes 5 * 250 = 1250, the number that the
    // test expects in channel 1000.
    for (int i = 0; i < 2000; ++i) {
        const double time = start + i / 2.;
        table.row({time, 600 + i % 10, 600 - i % 7, 1000, 100, 150, i % 8, i % 4 ? good : bad});
        // These are good events of grade 0, so that nothing but their place can keep them out of
        // the spectrum. They lie about 100 pixels from the source, which is 0.055 degrees, and
        // have a channel of their own to show up in.
        table.row({time, 700, 500 + i % 200, 2000, 400, 500, 0, good});
    }
    return table;
}

/// The target is 0.3 arcmin off the axis for three quarters of the time, and 0.6 arcmin later.
void writeObservation(const std::string& folder) {
    constexpr double arcmin = 1. / 60;
    // Both directions have the target's right ascension and differ in declination. The two
    // pointings are what makes the test expect a second region file.
    const Direction first{150.08, 2.21 - 0.3 * arcmin}, second{150.08, 2.21 - 0.6 * arcmin};
    writeFits(
        folder + "/attitude.att",
        {attitudeTable(
             {{start, first}, {start + 870, first}, {start + 880, second}, {start + 1200, second}})
             .key("RA_OBJ", 150.08)
             .key("DEC_OBJ", 2.21)});
    // 90000 s are a little more than a day, so the orbit reaches far beyond the observation on
    // both sides.
    writeFits(folder + "/orbit.fits", {orbitTable({}, start - 90000, start + 90000, 600)});
    writeFits(folder + "/graded.evt", {events(), goodTimes({{start, start + 1200}})});
}

}  // namespace

TEST(Documentation, LeadsFromEventsOfTheCameraToTheirResponse) {
    const ScratchFolder folder;
    const Environment database = writeCalibration(folder.path());
    // The commands that follow are put together from two calls of commandsOf, with the
    // goodtimes.py lines between them, because a single call would return the sections in the
    // page's order without these lines.
    writeObservation(folder.path());
    // All times are good. The small detector has no bad pixels, and its map doesn't reach the
    // region. Fewer photons will do.
    const std::string commands =
        adapted(commandsOf("ccd.md", {"Your source", "Good times"}) +
                    linesWith({"goodtimes.py "}, "ccd.md") +
                    commandsOf("ccd.md", {"Source and background", "The response"}),
                {{"ELV>5&&SAA==0", "SAA>=0"},
                 {"badimgfile=bad.img", "badimgfile=NONE"},
                 {"regionfile=$regions", "regionfile=NONE"},
                 {"numphoton=50000", "numphoton=5000"},
                 {"numphoton=100000", "numphoton=5000"},
                 {"numphoton=$photons", "numphoton=5000"}});
    runCommands(commands, folder.path(), database);
    EXPECT_THAT(readColumn(folder / "source/source.arf", "SPECRESP", "SPECRESP"),
                testing::Contains(Gt(0)));
    // One row for each channel of PI, whose limits in the event table are 0 and 4095.
    EXPECT_EQ(countRows(folder / "source/source.rmf", "EBOUNDS"), 4096);
    // Channels begin with 0, so a channel's number is also its place in this list.
    const std::vector<double> counts =
        readColumn(folder / "source/source.pha", "SPECTRUM", "COUNTS");
    EXPECT_EQ(counts.at(1000), 1250) << "the good ones of grades below 7";
    EXPECT_EQ(counts.at(2000), 0) << "those outside the region";
    // 900 s are three quarters of the 1200 s in ONTIME, and differ from the 960 s in LIVETIME, so
    // a plain copy of either key would fail.
    EXPECT_EQ(readKey(folder / "source/source.pha", "SPECTRUM", "EXPOSURE"), "900.0")
        << "the light's share of each frame, which the live time knows, too";
    // Makes the spectrum again from the events alone. BACKSCAL is then the rate, 1250 counts in
    // 900 s or about 1.389.
    runCommands("spectrum.py source/source source/source.evt", folder.path(), {});
    EXPECT_NEAR(std::stod(readKey(folder / "source/source.pha", "SPECTRUM", "BACKSCAL").value()),
                1250 / 900., 1e-9)
        << "events that tell the area by their rate";
    EXPECT_TRUE(fs::exists(folder / "source/source.reg.2")) << "a region for each direction";

    // A terminal goes on after a failure, here that of a mistyped condition.
    runCommands("set +e\n" + adapted(commands, {{"SAA>=0", "SAB>=0"}}) + "true", folder.path(),
                database);
    // The script undid -e and ended with true, so that runCommands saw success in spite of the
    // failure. What counts is that the page removes these files before making them: the ones from
    // the first run would otherwise still be here and look new.
    for (const char* name : {"events.evt", "source/source.pha", "source/source.arf"})
        EXPECT_FALSE(fs::exists(folder / name)) << name << " is of the old times";
}

TEST(Documentation, FollowsTheImagersOpticalAxis) {
    const ScratchFolder folder;
    writeMetrologyDefinitions(folder.path());
    writeFits(folder / "events.fits", {imagerEvents(1, {{}})});
    Environment environment =
        writeCalibrationDatabase(folder.path(), {{"jvd1.teldef", "QORVAN", "JVD1", "TELDEF", 0},
                                                 {"jvd2.teldef", "QORVAN", "JVD2", "TELDEF", 0},
                                                 {"vonk1.teldef", "QORVAN", "VONK1", "TELDEF", 0},
                                                 {"vonk2.teldef", "QORVAN", "VONK2", "TELDEF", 0}});
    // The page starts from existing data, so the simulation makes them first. The seed keeps the
    // result the same from run to run.
    const ProgramResult simulation =
        runProgram("vonksim", folder.path(),
                   {"infile1=events.fits", "infile2=NONE", "outrootjvd=moved", "outrootvonk=spots",
                    "typemotion=3", "freq1=0.1", "xamp1=0.5", "seed=1"},
                   environment);
    ASSERT_EQ(simulation.status, 0) << simulation.err;
    runCommands(commandsOf("stripimager.md", {"Your source"}) +
                    linesWith({"vonk2det ", "skelvon ", "outfile='!'$unit.axis"}, "stripimager.md"),
                folder.path(), environment);
    // RAW's middle is where ACT's lies, but for the motion. Some times have none.
    const auto axis = readColumn(folder / "JVD1.axis", "VONK_OFFSETS", "RAWX_FLOAT");
    const auto offsets = readColumn(folder / "JVD1.offsets", "VONK_OFFSETS", "DELTARAWX");
    // The loop reads both lists with one index, so different lengths must end the test here.
    ASSERT_EQ(axis.size(), offsets.size());
    int count = 0;
    for (std::size_t i = 0; i < axis.size(); ++i) {
        // A comparison with NaN would fail, so times without an offset are left out.
        if (std::isnan(offsets[i])) continue;
        // The axis moves against the offset: with an offset of 0.5 it has to be at 64.
        EXPECT_NEAR(axis[i], 64.5 - offsets[i], 1e-6) << i;
        ++count;
    }
    // Makes sure that the loop didn't skip nearly everything as NaN.
    EXPECT_GT(count, 20);
}

TEST(Documentation, LeadsFromSimulatedEventsToAFit) {
    const ScratchFolder folder;
    runCommands(commandsOf("firstspectrum.md"), folder.path(), {});
    EXPECT_GT(countRows(folder / "source.evt", "EVENTS"), 1000);
    EXPECT_GT(countRows(folder / "source.evt", "GTI"), 1);
    EXPECT_TRUE(fs::exists(folder / "source.png"));
    EXPECT_FALSE(fs::exists(folder / "plov_timefile.asc")) << "what only plovark needs";
    // This page goes on with the files that the first one left in the folder, so the order of the
    // two matters.
    runCommands(commandsOf("spectra.md"), folder.path(), {});
    // In GROUPING, 1 begins a group and -1 continues it. Both must occur, or no channels were
    // joined.
    EXPECT_THAT(readColumn(folder / "grouped.pha", "SPECTRUM", "GROUPING"),
                testing::IsSupersetOf({1, -1}));
    // The fit has to fail here. As the condition of an if, its failure doesn't end the shell
    // despite -e, and the script succeeds; a fit that works reaches exit 1 and fails the test.
    runCommands("rm source.arf; if fit.py source.pha 0.5-8 2-10 other.png; then exit 1; fi",
                folder.path(), {});
    EXPECT_FALSE(fs::exists(folder / "other.png")) << "a fit without the area that it should have";
}
