/*
 * Runs goodtimes.py on event files whose names hold quotes, braces and commands, and checks that
 * the right events are chosen and that no part of a name is executed.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre, testing::HasSubstr;

TEST(GoodTimes, NamesAreNoCommandsButMayChooseEvents) {
    const ScratchFolder folder;
    FitsTable events("EVENTS", {{"TIME", "1D", "s"}, {"PI", "1J"}});
    for (int i = 0; i < 10; ++i) events.row({i, i});
    const auto times = FitsTable("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}}).row({2, 7.5});
    const auto run = [&](const std::string& name) {
        writeFits(folder / name, {events, times});
        // CFITSIO's calculator loses some memory.
        return runProgram(
            "goodtimes.py", folder.path(),
            {name + "[EVENTS][(PI%2==0)&&PI<7]", "!of " + name, name},
            {{"PATH", BUILD "/bin:/usr/bin:/bin"}, {"ASAN_OPTIONS", "detect_leaks=0"}});
    };
    for (const std::string name :
         {"a} ; exec touch ran; set x {.evt", "a}b.evt", "\"$x\" #\\\u00e9.evt"}) {
        const ProgramResult result = run(name);
        ASSERT_EQ(result.status, 0) << name << result.err;
        // The filter in the name leaves PI 0, 2, 4 and 6, and the good times from 2 to 7.5 s then
        // drop the event at 0 s.
        EXPECT_THAT(readColumn(folder / ("of " + name), "EVENTS", "PI"), ElementsAre(2, 4, 6));
    }
    EXPECT_THAT(run("a\nexec touch ran\n").err, HasSubstr("can't hold a line break"));
    // A name taken for a command would have created this file.
    EXPECT_FALSE(std::filesystem::exists(folder / "ran"));
}
