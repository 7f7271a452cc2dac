/*
 * Runs the sample tool as a separate program in a scratch folder and checks what can be seen from
 * outside: exit status, both output streams, the log, the parameter file and sample.txt.
 * GoogleTest builds a new fixture for each test, so each starts with its own folder and parameter
 * file. Runs within one test share that folder, and what one leaves behind the next one finds.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

struct StandardFrame : testing::Test {
    StandardFrame() {
        // The tests rest on these values: fault=none lets the steps pass, count ends at 9,
        // chatter=2 keeps level 3 messages off the terminal, and logfile names run.log, which
        // log() reads.
        writeText(folder / "sampletool.par",
                  "infile,s,a,\"events.fits\",,,\"Input file\"\n"
                  "fault,s,h,\"none\",,,\"Step that fails\"\n"
                  "count,i,h,3,1,9,\"A count\"\n"
                  "scale,r,h,0.5,,,\"A scale\"\n"
                  "mirror,b,h,no,,,\"Change the sign?\"\n"
                  "result,s,hl,\"\",,,\"Written back\"\n"
                  "chatter,i,h,2,0,3,\"Verbosity\"\n"
                  "clobber,b,h,no,,,\"Replace outputs?\"\n"
                  "history,b,h,yes,,,\"Write history?\"\n"
                  "logfile,s,h,\"!run.log\",,,\"Log file\"\n"
                  "debug,b,h,no,,,\"Debug mode?\"\n"
                  "buffer,i,h,-1,,,\"Rows in memory\"\n"
                  "mode,s,h,\"ql\",,,\"\"\n");
    }
    ProgramResult run(const std::vector<std::string>& arguments) const {
        return runProgram("../test/sampletool", folder.path(), arguments);
    }
    std::string log() const { return readText(folder / "run.log"); }
    std::string parameters() const { return readText(folder / "sampletool.par"); }

    ScratchFolder folder;
};

TEST_F(StandardFrame, ReadsParametersLogsAndSaves) {
    const ProgramResult result = run({"count=4", "mirror=yes", "infile=a b.fits", "clobber=yes"});
    EXPECT_EQ(result.status, 0);
    // Compared whole, so "detail", logged at level 3, must be missing here while the log below has
    // it. The -2 is 4 * 0.5 * -1, from count, scale and mirror.
    EXPECT_EQ(result.out,
              "sampletool: INFO:  *** qorapp::getParInt() -> "
              "problem getting parameter: missing (VUQ status: 20): there is no parameter "
              "'missing' in " +
                  folder / "sampletool.par" +
                  "\n"
                  "sampletool: INFO: a b.fits -2\n"
                  "sampletool: INFO: Finished.\n");
    EXPECT_EQ(readText(folder / "sample.txt"), "4");
    EXPECT_EQ(result.err, "sampletool: WARNING: missing is 0\n");
    EXPECT_THAT(log(), AllOf(StartsWith("STARTLOG: "), HasSubstr("sampletool: INFO: detail\n"),
                             HasSubstr("\nENDLOG:   ")));
    // The tool's own result and the given infile are saved, but the hidden clobber keeps its "no"
    // although the run was given yes.
    EXPECT_THAT(parameters(),
                AllOf(HasSubstr("\"a b.fits[EVENTS]\""), HasSubstr("infile,s,a,\"a b.fits\""),
                      HasSubstr("clobber,b,h,no,")));
}

TEST_F(StandardFrame, FinishesAndFailsAfterAnError) {
    const std::string list =
        "sampletool: INFO: START PARAMETER LIST:\n"
        "sampletool: INFO: sampletool 'infile=events.fits' 'fault=";
    const struct {
        std::string step, error;
        // Whether the parameter list is on the output: runTool logs it for an error in the main
        // part, not for one in finalize.
        bool listed;
    } cases[] = {
        {"getPar", "During main: failIf() -> getPar went wrong", true},
        {"initialize", "During main: failIf() -> initialize went wrong", true},
        {"doWork", "During main: failIf() -> doWork went wrong", true},
        {"finalize", "During finalize: failIf() -> finalize went wrong", false},
    };
    // The tool finishes its draft of sample.txt in initialize, so this old text shows that a later
    // failure keeps the draft from replacing it.
    writeText(folder / "sample.txt", "old");
    for (const auto& [step, error, listed] : cases) {
        const ProgramResult result = run({"fault=" + step});
        EXPECT_EQ(result.status, 1) << step;
        EXPECT_THAT(result.err, HasSubstr("sampletool: ERROR: " + error + "\n"));
        EXPECT_EQ(result.out.find(list) != std::string::npos, listed) << step;
        // "Finished." is there in each case because finalize runs even after a failed step and
        // logs before it can fail itself.
        EXPECT_THAT(log(), AllOf(HasSubstr(error), HasSubstr("Finished.\n"), HasSubstr("ENDLOG")));
        EXPECT_EQ(readText(folder / "sample.txt"), "old") << step;
    }
    EXPECT_THAT(run({"count=10"}).err,
                HasSubstr("getParInt() -> problem getting parameter: count (VUQ status: 35): "
                          "parameter count: '10' is above the maximum of 9\n"));
}

TEST_F(StandardFrame, FailsWhenItsParametersAreNotSaved) {
    // doWork deletes sampletool.par here, so the steps pass and just the save at shut-down fails.
    const ProgramResult result = run({"fault=saving"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("sampletool: ERROR: the parameter file was not saved"));
}

TEST_F(StandardFrame, FailsWhenItsOutputsCantTakeTheirPlace) {
    // doWork puts a directory where sample.txt belongs, so the failure comes from endRun, which
    // shares finalize's label.
    const ProgramResult result = run({"fault=placing"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("ERROR: During finalize: output sample.txt can't be"));
}

TEST_F(StandardFrame, DoesNotStartWithoutItsParameters) {
    // The misspelt name is refused at start-up, before a step could log anything.
    const ProgramResult result = run({"cuont=4"});
    EXPECT_NE(result.status, 0);
    EXPECT_THAT(result.err, AllOf(HasSubstr("cuont"), EndsWith("Unable to start up tool.\n")));
    EXPECT_EQ(result.out, "");
}

TEST_F(StandardFrame, DoesNotStartWithoutItsLog) {
    // Blocks the file that !DEFAULT stands for, so that the second case can't open it.
    std::filesystem::create_directory(folder / "sampletool.log");
    const std::pair<std::string, std::string> cases[] = {
        {"!missing/run.log", "could not open log file missing/run.log: No such file or directory"},
        {"!DEFAULT", "could not open log file sampletool.log: Is a directory"},
        {"!events.fits", "the log file events.fits is also the parameter infile"},
    };
    writeText(folder / "events.fits", "events");
    for (const auto& [name, message] : cases) {
        const ProgramResult result = run({"logfile=" + name});
        EXPECT_NE(result.status, 0);
        EXPECT_THAT(result.err, AllOf(HasSubstr(message), EndsWith("Unable to start up tool.\n")));
    }
    // The refusal must come before the log is opened, or the input's text would be lost.
    EXPECT_EQ(readText(folder / "events.fits"), "events");
}

TEST_F(StandardFrame, RepairsStandardParameters) {
    const struct {
        std::string argument, message;
    } cases[] = {
        {"chatter=-1", "Chatter too small; resetting to minimum value of 0"},
        {"chatter=9", "Chatter too large; resetting to maximum value of 3"},
        {"buffer=-5", "buffer parameter set smaller than -1; resetting buffer to -1"},
        {"clobber=perhaps", "error reading clobber parameter; setting clobber to false"},
    };
    for (const auto& [argument, message] : cases) {
        EXPECT_EQ(run({argument}).status, 0) << argument;
        EXPECT_THAT(log(), HasSubstr(message));
    }
    EXPECT_THAT(parameters(), HasSubstr("chatter,i,h,2,")) << "a slip in one run doesn't stay";
    // A blank name falls back to the default log, so the message is looked for in sampletool.log
    // rather than run.log.
    EXPECT_EQ(run({"logfile= "}).status, 0);
    EXPECT_THAT(readText(folder / "sampletool.log"), HasSubstr("setting logfile to !DEFAULT"));
}

TEST_F(StandardFrame, CatchesNothingInDebugMode) {
    const ProgramResult good = run({"debug=yes"});
    EXPECT_EQ(good.status, 0);
    EXPECT_THAT(good.out, HasSubstr("INFO: writeParametersToLog: sampletool 'infile="));
    const ProgramResult bad = run({"debug=yes", "fault=doWork"});
    EXPECT_NE(bad.status, 0);
    // The exception leaves runTool uncaught, so the label that succeeds would put in front is
    // missing.
    EXPECT_THAT(bad.err, AllOf(HasSubstr("STACK TRACE"), HasSubstr("failIf() -> doWork went wrong"),
                               Not(HasSubstr("During main"))));
}

TEST_F(StandardFrame, StartsWhereOtherSoftwareNamesItsLibraries) {
    // If the loader took these text files from LD_LIBRARY_PATH as libraries, the program could not
    // start, so status 0 shows that it found usable ones.
    for (const char* library : {"libstdc++.so.6", "libqorfits_1.0.so"})
        writeText(folder / library, "unfit");
    const ProgramResult result =
        runProgram("../test/sampletool", folder.path(), {}, {{"LD_LIBRARY_PATH", folder.path()}});
    EXPECT_EQ(result.status, 0) << result.err;
}

}  // namespace
