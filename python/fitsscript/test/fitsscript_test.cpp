/*
 * Runs a short Python script that opens a draft with replacing() and sends itself a signal inside
 * the block, then checks the exit status and what is left in the folder.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/program.h"
#include "testing/scratchfolder.h"

// A draft such as 0f3a-source.evt would be taken for events by *.evt.
TEST(Replacing, LeavesNoDraftWhenASignalEndsTheProgram) {
    const ScratchFolder folder;
    const std::string script = R"(
import os, signal, sys
sys.path.append(sys.argv[1])
from fitsscript import replacing
number = getattr(signal, sys.argv[2])
if sys.argv[3] == 'nohup':
    signal.signal(number, signal.SIG_IGN)
with replacing('source.evt') as draft:
    open(draft, 'w').close()
    os.kill(os.getpid(), number)
)";
    // 143 and 129 are 128 plus the signal's number, 15 or 1. With nohup the script ignores SIGHUP
    // beforehand, so the block ends normally and source.evt appears.
    const struct {
        const char *signal, *how;
        int status;
        bool isWritten;
    } cases[] = {
        {"SIGTERM", "", 143, false}, {"SIGHUP", "", 129, false}, {"SIGHUP", "nohup", 0, true}};
    for (const auto& [signal, how, status, isWritten] : cases) {
        const ProgramResult result = runProgram("/usr/bin/python3", folder.path(),
                                                {"-Bc", script, BUILD "/bin", signal, how});
        EXPECT_EQ(result.status, status) << signal << how << result.err;
        EXPECT_EQ(std::filesystem::exists(folder / "source.evt"), isWritten) << signal << how;
        const std::filesystem::directory_iterator files(folder.path());
        // The bool counts as 1 or 0: source.evt alone, or an empty folder.
        EXPECT_EQ(std::distance(begin(files), end(files)), isWritten) << "drafts";
    }
}
