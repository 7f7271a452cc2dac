/*
 * Runs the small tool halve as a process of its own and compares its exit status, its output and
 * the parameter file it leaves behind. The cases cover good values, a chatter outside its range, a
 * status chosen by the tool and errors of the parameter interface. Every run gets a new scratch
 * folder, so saved values can't carry over to the next. The last test calls zovtaq_close directly,
 * without a start-up before it.
 */
#include "zwinit.h"

#include <fitsio.h>

#include <gmock/gmock.h>

#include "testing/program.h"
#include "testing/scratchfolder.h"
#include "zwio.h"
#include "zwutils.h"

using testing::HasSubstr;
using testing::Not;

namespace {
// The cases rely on these ranges: 2000 is too high for number, and 9 and -1 lie outside chatter's
// 0 to 3.
const char* const parameters =
    "number,r,a,,-1000,1000,\"Number to halve\"\n"
    "half,r,hl,0,,,\"Its half, set by the program\"\n"
    "status,i,h,0,,,\"Status to end with\"\n"
    "chatter,i,h,1,0,3,\"Terminal chatter\"\n"
    "clobber,b,h,no,,,\"Replace existing files?\"\n"
    "history,b,h,yes,,,\"Write the parameters into output headers?\"\n"
    "mode,s,h,\"ql\",,,\"\"\n";
}

TEST(OlderTool, RunsAndEndsAsItsParametersSay) {
    // The version 0.0 is the one zovtaq_init sets, as halve gives none.
    const char* const goodbye = "Task halve 0.0 terminating with status ";
    // An exit status is one byte: -3034 arrives as 38 and -3019 as 53, while 256 would arrive as 0
    // and is turned into 1. The tool speaks at level 1, so chatter 0 silences it. After a
    // parameter error the file isn't saved and half stays 0.
    const struct {
        std::vector<std::string> arguments;
        int status;
        std::string out, err, saved;
    } cases[] = {
        {{"number=7"}, 0, "Half of 7 is 3.5\n", "", "half,r,hl,3.5,"},
        {{"number=5", "chatter=0"}, 0, "", "", "half,r,hl,2.5,"},
        {{"number=5", "chatter=9"},
         0,
         "Half of 5 is 2.5\n",
         "parameter chatter: '9' is above the maximum of 3; resetting to 3\n",
         "half,r,hl,2.5,"},
        {{"number=5", "chatter=-1"},
         0,
         "",
         "parameter chatter: '-1' is below the minimum of 0; resetting to 0\n",
         "half,r,hl,2.5,"},
        {{"number=3", "status=5"},
         5,
         "Half of 3 is 1.5\n",
         "Error 5\nERROR: Input/output error\n" + std::string(goodbye) + "5\n",
         "half,r,hl,1.5,"},
        {{"number=3", "status=256"},
         1,
         "Half of 3 is 1.5\n",
         "Error 256\nERROR: Unknown error 256\n" + std::string(goodbye) + "256\n",
         "half,r,hl,1.5,"},
        {{"number=2000"},
         -3034 & 0xff,
         "Couldn't read parameter number status=-3034\natt_fatal: code=-3034\n",
         "parameter number: '2000' is above the maximum of 1000\n",
         "half,r,hl,0,"},
        {{"numbr=3"}, -3019 & 0xff, "", "there is no parameter 'numbr'\n", "half,r,hl,0,"},
    };
    for (const auto& [arguments, status, out, err, saved] : cases) {
        const ScratchFolder folder;
        writeText(folder / "halve.par", parameters);
        const ProgramResult result = runProgram("../test/halve", folder.path(), arguments);
        EXPECT_EQ(result.status, status) << arguments[0];
        EXPECT_EQ(result.out, out);
        // A failed run goes on with the error stack, so only the beginning is compared; a good run
        // must match in full, which shows up stray output.
        EXPECT_THAT(result.err, testing::StartsWith(err));
        if (status == 0)
            EXPECT_EQ(result.err, err);
        else
            EXPECT_THAT(result.err, HasSubstr(goodbye));
        EXPECT_THAT(readText(folder / "halve.par"), HasSubstr(saved));
    }
}

TEST(OlderTool, FailsWithoutItsParameterFile) {
    const ScratchFolder folder;
    // PFILES names this folder, in which no halve.par was written, and /absent.
    const ProgramResult result = runProgram("../test/halve", folder.path(), {"number=7"},
                                            {{"PFILES", folder.path() + ";/absent"}});
    EXPECT_EQ(result.out, "");
    EXPECT_THAT(result.err, HasSubstr("can't find the parameter file halve.par"));
    EXPECT_THAT(result.err, HasSubstr("QMB initialization failed"));
    EXPECT_NE(result.status, 0);
}

TEST(Close, ReportsTheFitsErrorsOfAFailedRun) {
    const ScratchFolder folder;
    fitsfile* file = nullptr;
    int status = 0;
    // Leaves status 104 and messages on CFITSIO's own error stack, which zovtaq_close is to dump.
    fits_open_file(&file, (folder / "absent.fits").c_str(), READONLY, &status);
    zoverr = std::fopen((folder / "errors").c_str(), "w");
    EXPECT_EQ(zovtaq_close(status), FILE_NOT_OPENED);
    // Closing writes out the buffered text before it is read back. Then zoverr must leave the
    // closed stream.
    std::fclose(zoverr);
    zoverr = stderr;
    const std::string errors = readText(folder / "errors");
    EXPECT_THAT(errors, testing::StartsWith("Dumping CFITSIO error stack:\n-----"));
    EXPECT_THAT(errors, HasSubstr("absent.fits"));
    EXPECT_THAT(errors, HasSubstr("\nCFITSIO ERROR 104: could not open the named file\n"));
    // No start-up has set a name or version here, so the sentence has neither.
    EXPECT_THAT(errors, testing::EndsWith("Task terminating with status 104\n"));
    // Status 0 returns before the error stack is looked at.
    EXPECT_EQ(zovtaq_close(0), 0);
}
