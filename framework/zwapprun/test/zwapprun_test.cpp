/*
 * Tests a tool's whole run from two sides. Most tests start recordtool as a program of its own and
 * compare its exit status, its two output streams and the files it leaves. The others call startUp
 * and shutDown within the test process, to look at the record or to set up states that the program
 * can't reach. Those have to pair each startUp with a shutDown, since the utilities keep state for
 * the process.
 */
#include "zwapprun.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "libzwutils_2.7/outputs.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Gives each test a new scratch folder. A test has to call writeParameters before it runs or
// starts anything, since the folder has no parameter file until then.
struct RecordFrame : testing::Test {
    // Appends others behind the tool's own parameters: standard for a normal start, or an empty
    // text to leave the standard ones out. count is limited to 1 to 9, so tests can pass 9 but
    // nothing above.
    void writeParameters(const std::string& others) const {
        writeText(folder / "recordtool.par",
                  "count,i,h,3,1,9,\"A count\"\n"
                  "scale,r,h,0.5,,,\"A scale\"\n"
                  "turn,r,h,0,,,\"An angle\"\n"
                  "result,r,hl,0,,,\"Written back\"\n"
                  "notes,s,h,\"\",,,\"A text\"\n" +
                      others);
    }
    ProgramResult run(const std::vector<std::string>& arguments) const {
        return runProgram("../test/recordtool", folder.path(), arguments);
    }

    // Chatter 2 lies between the levels 2 and 3 of the tool's messages, so tests can tell output
    // from log. The exclamation mark isn't part of the log file's name, which is run.log.
    const std::string standard =
        "chatter,i,h,2,0,3,\"Verbosity\"\n"
        "clobber,b,h,no,,,\"Replace outputs?\"\n"
        "history,b,h,yes,,,\"Write history?\"\n"
        "logfile,s,h,\"!run.log\",,,\"Log file\"\n"
        "debug,b,h,no,,,\"Debug mode?\"\n";
    ScratchFolder folder;
};

// The argument replaces the count of 3 in the file, the scale of 0.5 stays: 5 * 0.5 + 0 is 2.5,
// both printed and written back as result.
TEST_F(RecordFrame, ReadsParametersLogsAndSaves) {
    writeParameters(standard);
    const ProgramResult result = run({"count=5"});
    EXPECT_EQ(result.status, 0);
    EXPECT_EQ(result.out, "recordtool: INFO: 2.5\n");
    EXPECT_EQ(result.err, "");
    // This message has level 3, so it must be in the log though the exact comparison of result.out
    // shows that it wasn't printed.
    EXPECT_THAT(readText(folder / "run.log"), HasSubstr("recordtool: INFO: detail\n"));
    EXPECT_THAT(readText(folder / "recordtool.par"), HasSubstr("result,r,hl,2.5,"));
}

TEST_F(RecordFrame, LogsAWholeParameterListAfterAnError) {
    writeParameters(standard);
    // Long enough to show a list that is cut to a line buffer of some usual size.
    const std::string notes(5000, 'x');
    // The text "high" can't be read as a number, so getPar throws and succeeds writes the list
    // before its status line.
    const ProgramResult result = run({"scale=high", "notes=" + notes});
    EXPECT_EQ(result.status, 1);
    // Start and end are both anchored: nothing else may be printed before or after the list, so
    // doWork can't have run.
    EXPECT_THAT(result.out, AllOf(StartsWith("recordtool: INFO: START PARAMETER LIST:\n"
                                             "recordtool: INFO: recordtool 'count=3' 'scale="),
                                  HasSubstr(" 'notes=" + notes + "' 'chatter=2' "),
                                  EndsWith("recordtool: INFO: END PARAMETER LIST\n")));
    EXPECT_THAT(result.err, AllOf(HasSubstr("can't use scale\n"),
                                  HasSubstr("getPar returned status 1, not 0 as expected.\n")));
    EXPECT_THAT(readText(folder / "run.log"), HasSubstr("the end\n")) << "finalize always runs";
}

// The limits depend on the kind of query: number() takes infinity, and 3 * inf + 0 is still inf,
// while angle() wants a finite value. Neither NaN nor an undefined value passes as a number.
TEST_F(RecordFrame, TakesInfinityWhereItMakesSense) {
    writeParameters(standard);
    EXPECT_EQ(run({"scale=inf"}).out, "recordtool: INFO: inf\n");
    EXPECT_THAT(run({"scale=nan"}).err, HasSubstr("parameter scale: 'nan' is no number"));
    EXPECT_THAT(run({"scale=INDEF"}).err, HasSubstr("parameter scale has no value"));
    EXPECT_THAT(run({"turn=-inf"}).err, HasSubstr("parameter turn must be a finite number"));
}

// Missing standard parameters are only noted, one message for each, and the run still succeeds.
TEST_F(RecordFrame, StartsWithoutStandardParameters) {
    writeParameters("");
    const ProgramResult result = run({});
    EXPECT_EQ(result.status, 0);
    for (const char* name : {"clobber", "chatter", "logfile", "debug", "history"})
        EXPECT_THAT(result.err, HasSubstr("vuq found no " + std::string(name) + " parameter.\n"));
    EXPECT_THAT(result.err, Not(HasSubstr("ERROR")));
    // Without chatter and debug even the level 3 message is printed, and with the function's name,
    // which the lines of the other runs lack.
    EXPECT_THAT(result.out, HasSubstr("INFO: doWork: detail"));
}

TEST_F(RecordFrame, ReportsAFailedStart) {
    writeParameters(standard);
    // A misspelled parameter is refused during start-up, so none of the tool's steps run.
    const ProgramResult wrongName = run({"cuont=4"});
    EXPECT_EQ(wrongName.status, 1);
    EXPECT_THAT(wrongName.err,
                AllOf(HasSubstr("cuont"),
                      HasSubstr("recordtool: startUp: unable to initialize application.\n"),
                      HasSubstr("recordtool: main: Unable to start up tool.\n")));
    // Compares the whole error stream: each layer adds one line, from the log's set-up through
    // startUp to runSteps, and the shut-down that follows must add none.
    const ProgramResult noLog = run({"logfile=missing/run.log"});
    EXPECT_EQ(noLog.status, 1);
    EXPECT_EQ(noLog.err,
              "recordtool: startUp: qorlog::setup() -> could not open log file missing/run.log: No "
              "such file "
              "or directory\n"
              "recordtool: startUp: unable to initialize application.\n"
              "recordtool: main: Unable to start up tool.\n");
    // The two paths are spelled differently but lead to the same file, so a plain comparison of
    // the texts wouldn't find the clash.
    EXPECT_THAT(run({"notes=recordtool.par", "logfile=./recordtool.par"}).err,
                HasSubstr("startUp: the log file ./recordtool.par is also the parameter notes\n"));
}

TEST_F(RecordFrame, FailsWhenItsParametersAreNotSaved) {
    writeParameters(standard);
    // The largest count allowed, at which doWork deletes the parameter file. All steps succeed, so
    // the status of 1 comes from shutDown alone.
    const ProgramResult result = run({"count=9"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("shutDown: the parameter file was not saved"));
}

TEST_F(RecordFrame, ForgetsTheFailureOfAnEarlierRun) {
    writeParameters(standard);
    // startUp runs in the test process here, so PFILES has to lead it to the parameter file in the
    // scratch folder.
    setenv("PFILES", folder.path().c_str(), 1);
    // This mark has to be gone after startUp, which calls zwutils::startRun(). If it stayed,
    // out.txt would be missing at the end.
    zwutils::setRunFailed();
    std::string program = "recordtool", logFile = "logfile=NONE";
    // argv needs writable characters, hence the strings' own buffers, and ends with a null pointer
    // that argc doesn't count.
    char* arguments[] = {program.data(), logFile.data(), nullptr};
    AppData record{};
    ASSERT_EQ(startUp(2, arguments, "", &record), 0);
    zwutils::OutputDraft output(folder / "out.txt");
    writeText(output.path(), "new");
    output.finish();
    EXPECT_EQ(shutDown(&record), 0);
    EXPECT_EQ(readText(folder / "out.txt"), "new");
}

TEST_F(RecordFrame, FailsWhenItsOutputsCantTakeTheirPlace) {
    writeParameters(standard);
    setenv("PFILES", folder.path().c_str(), 1);
    std::string program = "recordtool", logFile = "logfile=NONE";
    char* arguments[] = {program.data(), logFile.data(), nullptr};
    AppData record{};
    ASSERT_EQ(startUp(2, arguments, "", &record), 0);
    zwutils::OutputDraft output(folder / "out.txt");
    writeText(output.path(), "new");
    output.finish();
    // A directory now occupies the output's final name. It is made after finish(), so the failure
    // can only come up in shutDown, when leaveUtilities catches what endRun throws.
    std::filesystem::create_directory(folder / "out.txt");
    EXPECT_EQ(shutDown(&record), 1);
}

// Of the 5000 characters the record keeps 4095, and no more may be written to it. The start-up
// then fails on the name, and shutDown must still cope with the half-started record.
TEST_F(RecordFrame, CutsALogFileNameToItsRoom) {
    writeParameters(standard);
    setenv("PFILES", folder.path().c_str(), 1);
    std::string program = "recordtool", logFile = "logfile=" + std::string(5000, 'x');
    char* arguments[] = {program.data(), logFile.data(), nullptr};
    AppData record{};
    EXPECT_EQ(startUp(2, arguments, "", &record), 1) << "no file can have such a name";
    EXPECT_EQ(record.logfile, std::string(4095, 'x'));
    EXPECT_EQ(shutDown(&record), 0);
}

// Each call has two faults and must report both, which gives four lines. The record is never
// constructed, only zeroed, and shutDown must accept it silently; the fifth line comes from the
// null record.
TEST(StartUp, WantsArgumentsAndARecord) {
    testing::internal::CaptureStderr();
    AppData record{};
    EXPECT_EQ(startUp(0, nullptr, "", &record), 1);
    char* empty[] = {nullptr};
    EXPECT_EQ(startUp(1, empty, "", nullptr), 1);
    EXPECT_EQ(shutDown(&record), 0);
    EXPECT_EQ(shutDown(nullptr), 1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "startUp: logic (programming) error; argc == 0; must be positive.\n"
              "startUp: logic (programming) error; argv is null.\n"
              "startUp: logic (programming) error; *argv is null.\n"
              "startUp: logic (programming) error; appdata pointer is null.\n"
              "shutDown: logic (programming) error; appdata pointer is null.\n");
}

}  // namespace
