/*
 * Runs the command reader in a scratch folder and compares what it prints for given lines. It
 * shows a command as its level, first word and rest, such as "1: [in|one]", which makes order,
 * nesting and arguments visible; where no command comes, it shows a status. Scripts are written
 * into the folder before a run. Runs within one test share that folder, so a later one can call
 * what an earlier one recorded.
 */
#include <gmock/gmock.h>

#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class Commands : public testing::Test {
protected:
    /// What the program shows for these lines on its standard input, without prompts.
    std::string shown(const std::string& input, const std::vector<std::string>& arguments = {},
                      std::map<std::string, std::string> environment = {}) const {
        // emplace doesn't replace a value that is there already, so a test can choose its own.
        environment.emplace("ZJKNOREADLINE", "1");
        std::string out =
            runProgram("../test/commandreader", folder.path(), arguments, environment, input).out;
        const std::string prompt = "ask> ";
        for (std::size_t at = 0; (at = out.find(prompt)) != out.npos;) out.erase(at, prompt.size());
        return out;
    }

    const ScratchFolder folder;
};

}  // namespace

// Both arguments form one command. A "!" starts a comment except within quotes, and a line with
// nothing else gives no command.
TEST_F(Commands, ComeFromTheArgumentsFirst) {
    EXPECT_EQ(shown("next ! comment\n! all comment\n\"a ! b\" c\n", {"fit", "model"}),
              "0: [fit|model]\n0: [next|]\n0: [a ! b|c]\nstatus -1\n");
}

TEST_F(Commands, ComeFromNestedScriptsWithArguments) {
    writeText(folder / "outer.zco", "@inner %2% \"x y\"\nback %1%\n/*\nnever\n");
    writeText(folder / "inner.zco", "in %1% %2%%3%.\n@\nlast\n");
    const std::string out = shown("%E% off\n@outer one two\ntyped\nend\n");
    EXPECT_EQ(out,
              "2: [in|two x y.]\n2: [typed|]\n2: [last|]\n1: [back|one]\n0: [end|]\n"
              "status -1\n");
}

TEST_F(Commands, ScriptsNeedNoExtensionWhereThereIsNoUsualOne) {
    writeText(folder / "run", "in\n");
    EXPECT_THAT(shown("plainnames\n@run\n"), HasSubstr("1: [in|]"));
}

// In the second run the script itself is a level, so 1 becomes 2 and 0 becomes 1. The line from
// outer.zco appears once, as it comes from calling outer again and not from the record.
TEST_F(Commands, RecordedOnesRunAgain) {
    writeText(folder / "outer.zco", "in %1%\n");
    const std::string out = shown("%S% record\n%L% log\n%E% off\n@outer one\nplot 5\n%S% %OFF\n");
    EXPECT_EQ(out, "1: [in|one]\n0: [plot|5]\nstatus -1\n");
    EXPECT_THAT(readText(folder / "log.log"), HasSubstr("ask> @outer one\nask> plot 5\n"));
    EXPECT_EQ(shown("%E% off\n@record\n"), "2: [in|one]\n1: [plot|5]\nstatus -1\n");
}

TEST_F(Commands, ScriptsCalledFromLoadedLinesHaveTheirOwnArguments) {
    writeText(folder / "outer.zco", "call @inner b\n");
    writeText(folder / "inner.zco", "has %1%\n");
    EXPECT_THAT(shown("@outer a\n"), HasSubstr("3: [has|b]"));
}

// After "warn", the end of the loaded lines is reported as status 1 before the input goes on.
TEST_F(Commands, ThatTheProgramLoadsComeBeforeOthers) {
    EXPECT_EQ(shown("warn\nload 2\nhold\nend\n"),
              "without room: 0\n1: [line|]\n1: [line|]\nstatus 1\n0: [held|]\n0: [end|]\n"
              "status -1\n");
    EXPECT_THAT(shown("load 25\n"), HasSubstr("without room: 6\n"));
}

// Halves round away from 0: 2.5 gives 3 and -2.5 gives -3. The "x" fails, and the number behind it
// isn't read either. An empty place between commas keeps -1 without an error, and 3000000000 is
// too large for an int.
TEST_F(Commands, NumbersMayBeExpressions) {
    EXPECT_EQ(shown("numbers 2.5, 1+2*3, 1234567890123.4567D-3\nnumbers -2.5 x 1+1\nnumbers\n"
                    "numbers 123456789,,5\nnumbers 3000000000\n"),
              "3 7 1234567890.1234567, 000\n-3 -1 -1, 011\n-1 -1 -1, 001\n123456789 -1 5, 000\n"
              "-1 -1 -1, 101\nstatus -1\n");
}

// "%L" without its second "%" and the unknown "%x%" come through as ordinary commands. The list
// shows earlier lines with their numbers and the line that asked for it.
TEST_F(Commands, DirectivesStayWithTheLibrary) {
    const std::string out = shown("%v%\n%L run\n%r% all\n%r% 5\n%x% 100%\n");
    EXPECT_EQ(out,
              " GTBUF version: 2006-Aug-30\n0: [%L|run]\n     1: %v%\n     2: %L run\n"
              "     3: %r% all\n0: [%r%|5]\n0: [%x%|100%]\nstatus -1\n");
}

TEST_F(Commands, LogsAndScriptsHaveLongNames) {
    const std::string name(150, 'n');
    shown("%S% " + name + "\n%L% " + name + "\nplot\n");
    // The log begins behind the directive that opened it, so "plot" is its only line.
    EXPECT_EQ(readText(folder / (name + ".log")), "ask> plot\n");
    EXPECT_THAT(readText(folder / (name + ".zco")), HasSubstr("plot"));
    EXPECT_THAT(shown("@" + name + "\n"), HasSubstr("1: [plot|]\n"));
}

TEST_F(Commands, ShellCommandsCanBeSwitchedOff) {
    EXPECT_EQ(shown("$echo hi\n"), " Spawning...\nhi\nstatus -1\n");
    EXPECT_EQ(shown("$echo hi\n", {}, {{"SPAWN_DISABLE", "1"}}),
              " Spawning has been disabled.\nstatus -1\n");
}

// The script calls itself until the limit of 15 levels stops it. Directives work in small letters
// too.
TEST_F(Commands, ScriptsThatArentThereOrCallThemselvesAreReported) {
    writeText(folder / "deep.zco", "@deep\n");
    EXPECT_THAT(shown("%e% off\n@missing\n@deep\n"),
                HasSubstr(" GTBUF--Unable to open missing.zco, IOS=    2\n"
                          " GTBUF--Too many indirect levels.  Max depth is    15.\nstatus 1\n"));
}

TEST_F(Commands, ThatAreTooLongAreLeftOut) {
    const std::string input = std::string(3000, 'x') + "\nnext\n";
    // With the first variable lines are read plainly by choice, with the second because the
    // terminal can't be used for editing. The limit has to hold on both ways.
    for (const char* variable : {"ZJKNOREADLINE", "TERM"})
        EXPECT_THAT(
            runProgram("../test/commandreader", folder.path(), {}, {{variable, "dumb"}}, input).out,
            testing::AllOf(HasSubstr("0: [next|]\nask> status -1\n"), Not(HasSubstr("[xx"))));
}

// The character \x7f deletes the one before it: "plit" loses "it" and becomes "plot". Where lines
// can't be edited, both such characters stay in the command. The program is started directly,
// since shown() would turn readline off.
TEST_F(Commands, CanBeEditedAtTerminalsThatAreNewHere) {
    const struct {
        const char *terminal, *command;
    } cases[] = {{"xterm", "[plot|]"},
                 {"of-next-year", "[plot|]"},
                 {"dumb-editor", "[plit\x7f\x7fot|]"},
                 {"", "[plit\x7f\x7fot|]"}};
    for (const auto& [terminal, command] : cases)
        EXPECT_THAT(runProgram("../test/commandreader", folder.path(), {}, {{"TERM", terminal}},
                               "plit\x7f\x7fot\n")
                        .out,
                    HasSubstr(command))
            << terminal;
}
