/*
 * Runs sortevents.py on an unsorted event file and checks that it sorts by time in place, keeps
 * the order of simultaneous events and leaves another table alone. A second test checks that the
 * program starts whatever Python settings the environment holds.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <numeric>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;

TEST(SortEvents, EventsOfOneTimeKeepTheirOrder) {
    const ScratchFolder folder;
    FitsTable events("EVENTS", {{"TIME", "1D", "s"}, {"PIXEL", "1I"}});
    // Up to 16 events keep their order however they are sorted.
    for (int i = 0; i < 20; ++i) events.row({5, 20 + i}).row({3, i});
    std::vector<double> times(20, 3), pixels(40);
    times.resize(40, 5);
    std::iota(pixels.begin(), pixels.end(), 0);
    writeFits(folder / "events.fits", {FitsTable("GTILOST", {{"START", "1D"}}).row({9}), events});
    for (int run = 0; run < 2; ++run) {
        const ProgramResult result = runProgram("sortevents.py", folder.path(), {"events.fits"});
        EXPECT_EQ(result.status, 0) << result.err;
        EXPECT_EQ(readColumn(folder / "events.fits", "EVENTS", "TIME"), times);
        EXPECT_EQ(readColumn(folder / "events.fits", "EVENTS", "PIXEL"), pixels);
        EXPECT_THAT(readColumn(folder / "events.fits", "GTILOST", "START"), ElementsAre(9));
    }
}

TEST(SortEvents, OtherSoftwaresPythonIsNoHindrance) {
    const ScratchFolder folder;
    std::string own = runProgram("/usr/bin/python3", folder.path(), {"-m", "site", "--user-site"},
                                 {{"HOME", folder.path()}})
                          .out;
    own.pop_back();  // the line's end
    std::filesystem::create_directories(own);
    for (const std::string& place : {folder.path(), own})
        writeText(place + "/numpy.py", "raise ImportError('broken')\n");
    // Each setting alone could break the start: PYTHONPATH and HOME lead to a broken numpy,
    // PYTHONHOME hides the standard library, and PYTHONSAFEPATH keeps the script's own folder out
    // of the search for modules.
    const std::pair<std::string, std::string> settings[] = {{"PYTHONPATH", folder.path()},
                                                            {"PYTHONHOME", "/nowhere"},
                                                            {"PYTHONSAFEPATH", "1"},
                                                            {"HOME", folder.path()}};
    for (const auto& [name, value] : settings) {
        const ProgramResult result =
            runProgram("sortevents.py", folder.path(), {"--help"}, {{name, value}});
        EXPECT_EQ(result.status, 0) << name << ": " << result.err;
    }
}
