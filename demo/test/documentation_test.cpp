// Runs the commands of docs/observation.md, and all that docs/selections.md shows.

#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <fstream>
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
#include "testdata/responsematrix.h"
#include "testdata/testtelescope.h"
#include "testing/calibrationdatabase.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::Each, testing::Gt, testing::HasSubstr;

namespace {

using Words = std::vector<std::string>;

/// A command line without its quotes.
Words wordsOf(const std::string& line) {
    Words words;
    bool isQuoted = false, isInWord = false;
    for (const char letter : line) {
        if (letter == '"') {
            isQuoted = !isQuoted;
            continue;
        }
        const bool isInside = letter != ' ' || isQuoted;
        if (isInside && !isInWord) words.emplace_back();
        if (isInside) words.back() += letter;
        isInWord = isInside;
    }
    return words;
}

/// The indented lines below a heading.
std::vector<Words> commandsOf(const std::string& heading) {
    std::vector<Words> commands;
    std::ifstream page(DOCUMENTATION "/observation.md");
    bool isInside = false;
    for (std::string line; std::getline(page, line);) {
        if (line.starts_with("## ")) isInside = line == "## " + heading;
        if (isInside && line.starts_with("    ")) commands.push_back(wordsOf(line));
    }
    return commands;
}

using Environment = std::map<std::string, std::string>;

/// Photons of 1 to 8 keV, and a calibration database with all that is known of their way.
Environment writeCalibration(const std::string& folder) {
    TestTelescope telescope({60, 62});
    telescope.addBlades();
    telescope.structures = {{.rmin = 0, .rmax = 100, .zmin = 5950, .zmax = 5960, .density = 1e-6}};
    telescope.obstructions = {{5800, {{{0, 0}}, {{1, 0}}, {{0, 1}}}}};  // where there are no foils
    writeTelescope(folder, telescope);
    writeEarthCalibration(folder);
    writeDefinitions(folder);
    writeFits(folder + "/instmap.fits", {instrumentMap("ZRP", pixelsInUse(400))});
    writeAreaCalibration(folder, 400, 400);
    writeFits(folder + "/matrix.rmf", responseMatrix({0.5, 1.5, 2.5, 5.5, 10}));
    std::filesystem::copy_file(leapSecondFile(), folder + "/leapsec.fits");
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
                                     {"matrix.rmf", "QORVAN", "ZRP", "MATRIX"}});
}

/// The target is 0.3 arcmin off the axis for three quarters of the time, and 0.6 arcmin later.
void writeObservation(const std::string& folder) {
    constexpr double start = 67132803, arcmin = 1. / 60;
    const Direction first{80, 20 - 0.3 * arcmin}, second{80, 20 - 0.6 * arcmin};
    writeFits(
        folder + "/attitude.fits",
        {attitudeTable(
             {{start, first}, {start + 870, first}, {start + 880, second}, {start + 1200, second}})
             .key("RA_OBJ", 80.0)
             .key("DEC_OBJ", 20.0)});
    writeFits(folder + "/orbit.fits", {orbitTable({}, start - 90000, start + 90000, 600)});
    writeFits(folder + "/events.fits", {goodTimes({{start, start + 1200}})});
}

/// Runs the commands below a heading. The last ones' words are returned, for more runs.
Words runCommands(const std::string& heading, const std::string& folder,
                  const Environment& environment) {
    Words last;
    for (const Words& command : commandsOf(heading)) {
        last = command;
        const ProgramResult result =
            runProgram(command[0], folder, {command.begin() + 1, command.end()}, environment);
        EXPECT_EQ(result.status, 0) << command[0] << ": " << result.err;
        if (result.status != 0) break;
    }
    return last;
}

}  // namespace

TEST(Documentation, LeadsToAnEffectiveArea) {
    const ScratchFolder folder;
    const Environment database = writeCalibration(folder.path());
    writeObservation(folder.path());
    const Words last = runCommands("Effective areas", folder.path(), database);
    ASSERT_EQ(last.at(0), "qorvkqarfgen");
    EXPECT_THAT(readColumn(folder / "source.arf", "SPECRESP", "SPECRESP"), Each(Gt(0)));

    const ProgramResult onAxis = runProgram(
        last[0], folder.path(),
        withChanges({last.begin() + 1, last.end()}, {"vmqevtfile=axis.fits", "outfile=no.arf"}),
        database);
    EXPECT_THAT(onAxis.err, HasSubstr("offaxis=\"0.3 0.3 0.6\" roll=\"-90 90 90\""));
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
    // CFITSIO's calculator of columns loses some memory.
    environment["ASAN_OPTIONS"] = "detect_leaks=0";
    const ProgramResult simulation =
        runProgram("vonksim", folder.path(),
                   {"infile1=events.fits", "infile2=NONE", "outrootjvd=moved", "outrootvonk=vonk",
                    "typemotion=3", "freq1=0.1", "xamp1=0.5", "seed=1"},
                   environment);
    ASSERT_EQ(simulation.status, 0) << simulation.err;
    runCommands("The moving imager", folder.path(), environment);
    // RAW's middle is where ACT's lies, but for the motion. Some times have none.
    const auto axis = readColumn(folder / "axis.fits", "VONK_OFFSETS", "RAWX_FLOAT");
    const auto offsets = readColumn(folder / "offsets.fits", "VONK_OFFSETS", "DELTARAWX");
    ASSERT_EQ(axis.size(), offsets.size());
    int count = 0;
    for (std::size_t i = 0; i < axis.size(); ++i) {
        if (std::isnan(offsets[i])) continue;
        EXPECT_NEAR(axis[i], 64.5 - offsets[i], 1e-6) << i;
        ++count;
    }
    EXPECT_GT(count, 20);
}

namespace {

/// What a page shows: "" stands for commands, which are indented, "python" and the like for what is
/// fenced.
struct Example {
    std::string language, text;
};

std::vector<Example> examplesOf(const std::string& name) {
    const std::string fence = "```", indent = "    ";
    std::vector<Example> examples;
    std::ifstream page(DOCUMENTATION "/" + name);
    bool isFenced = false;
    for (std::string line; std::getline(page, line);) {
        if (line.starts_with(fence)) {
            isFenced = !isFenced;
            if (isFenced) examples.push_back({line.substr(fence.size()), ""});
        } else if (isFenced) {
            examples.back().text += line + "\n";
        } else if (line.starts_with(indent)) {
            examples.push_back({"", line.substr(indent.size()) + "\n"});
        }
    }
    return examples;
}

/// A source of 100 counts in the middle of the page's region, and as many around it.
FitsTable eventsOnTheSky() {
    FitsTable table("EVENTS", {{"TIME", "1D", "s"},
                               {"X", "1J"},
                               {"Y", "1J"},
                               {"PI", "1J"},
                               {"DETX", "1J"},
                               {"DETY", "1J"}});
    const std::vector<std::tuple<int, const char*, double, double>> axes{
        {2, "RA---TAN", 150, -5.5e-4}, {3, "DEC--TAN", 2.2, 5.5e-4}};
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
    table.key("DATE-OBS", std::string("2016-03-01T12:34:56"));
    table.key("MJDREFI", 56658).key("TSTART", 0.0).key("TSTOP", 1000.0);
    table.key("TIMEUNIT", std::string("s")).key("TIMESYS", std::string("TT"));
    for (int i = 0; i < 100; ++i) {
        table.row({10. * i, 600 + i % 10, 600 - i % 7, 1000, 100, 150});
        table.row({10. * i + 5, 100 + 10 * i, 100, 2000, 400, 500});
    }
    return table;
}

}  // namespace

TEST(Documentation, LeadsFromEventsToASpectrum) {
    const ScratchFolder folder;
    const auto times = [](double start, double stop) {
        return FitsTable("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}})
            .key("MJDREFI", 56658)
            .row({start, stop});
    };
    writeFits(folder / "events.fits", {eventsOnTheSky(), times(0, 1000)});
    writeFits(folder / "good.gti", {times(0, 495)});
    writeFits(folder / "profiles.fits", {profiles({{0, 1, 0.1}, {0, 301, 0.2}})});
    Environment environment = writeCalibrationDatabase(
        folder.path(), {{"profiles.fits", "QORVAN", "ZRP", "RMF_PARAMETERS"}});
    environment["ASAN_OPTIONS"] = "detect_leaks=0";
    environment["PATH"] = BUILD "/bin:/usr/bin:/bin";

    std::vector<std::string> namesOfTexts{"select.xco", "source.reg"};
    std::string script;
    for (const auto& [language, text] : examplesOf("selections.md")) {
        if (language == "text") {
            writeText(folder / namesOfTexts.back(), text);
            namesOfTexts.pop_back();
            continue;
        }
        if (language == "python") writeText(folder / "script.py", script += text);
        const ProgramResult result =
            runProgram("/bin/sh", folder.path(),
                       {"-c", language == "python" ? "python3 script.py" : text}, environment);
        ASSERT_EQ(result.status, 0) << text << result.out << result.err;
    }
    const std::vector<double> counts = readColumn(folder / "source.pha", "SPECTRUM", "COUNTS");
    ASSERT_EQ(counts.size(), 4096);
    EXPECT_EQ(counts[1000], 50) << "those of the good times";
    EXPECT_EQ(counts[2000], 0) << "those outside the region";
    EXPECT_EQ(std::stod(readKey(folder / "source.pha", "SPECTRUM", "EXPOSURE").value()), 495);
    EXPECT_EQ(countRows(folder / "source.rmf", "EBOUNDS"), 4096);
}
