/*
 * Tests output, log, status, text units and command input through their effects: captured streams,
 * files in a scratch folder and exit codes. The state behind them, such as the open log, the
 * status, the chatter levels and the pool of unit numbers, belongs to the process, so the fixture
 * resets part of it after a test and the tests release the rest themselves. Where a dialogue is
 * needed, answering feeds standard input from a file while written collects what the call prints.
 */
#include "libjyv/messages.h"

#include <gmock/gmock.h>

#include <fcntl.h>
#include <pty.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <thread>

#include "jyv.h"
#include "libjyv/blocks.h"
#include "libjyv/recorders.h"
#include "libjyv/textunits.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::ExitedWithCode;

namespace {

/// A folder to work in, and nothing left open.
class Terminal : public testing::Test {
protected:
    // Relative names such as run.log lie in the scratch folder, since the test works inside it.
    Terminal() { EXPECT_EQ(chdir(folder.path().c_str()), 0); }
    // Log, status and chatter levels would outlive the test. The folder member is destroyed after
    // this body, when the process has already left it.
    ~Terminal() override {
        jyv::closeLog();
        jyv::resetStatus();
        setChatter(0, 0);
        EXPECT_EQ(chdir("/"), 0);
    }

    static void setChatter(int terminal, int log) { morvek_(&terminal, &log); }

    /// What the call writes to standard output and to the error stream.
    template <typename Call>
    static std::vector<std::string> written(Call call) {
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        call();
        std::fflush(stdout);
        const std::string out = testing::internal::GetCapturedStdout();
        return {out, testing::internal::GetCapturedStderr()};
    }

    /// Makes the call while standard input holds the text.
    template <typename Call>
    void answering(const std::string& text, Call call) {
        const std::string name = folder / "answers";
        writeText(name, text);
        // Descriptor 0 itself is exchanged, so that reads through stdin and direct ones both get
        // the text. The old one is kept to be put back.
        const int old = dup(STDIN_FILENO), answers = open(name.c_str(), O_RDONLY);
        dup2(answers, STDIN_FILENO);
        // An end of input met earlier could otherwise stick to the stream and hide the new text.
        std::clearerr(stdin);
        call();
        dup2(old, STDIN_FILENO);
        close(old);
        close(answers);
    }

    // Called as Fortran does it: arguments by address, and the length of the text by value at the
    // end.
    static void error(const std::string& text, int level) {
        xaerror_(text.c_str(), &level, static_cast<int>(text.size()));
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(Terminal, MessagesGoWhereTheirCodeSays) {
    ASSERT_TRUE(jyv::openLog("run"));
    // Code 1 prints without logging; a trailing blank is dropped, and an empty text becomes a line
    // of one blank. Code 3 shows nothing here.
    EXPECT_THAT(written([] { jyv::write("shown ", 1), jyv::write("", 1), jyv::write("no", 3); }),
                ElementsAre("shown\n \n", ""));
    // Code 4 reaches the log alone, echo both places.
    EXPECT_THAT(written([] { jyv::write("logged", 4), jyv::echo("both"); }),
                ElementsAre("both\n", ""));
    EXPECT_EQ(jyv::programStatus(), 0);
    jyv::setTaskName("folder");
    EXPECT_THAT(written([] { jyv::error("broken"); }), ElementsAre("", "folder : broken\n"));
    EXPECT_EQ(jyv::programStatus(), 1);
    EXPECT_EQ(readText(folder / "run.log"), "logged\nboth\nfolder : broken\n");
}

TEST_F(Terminal, ChatterLevelsHideErrorsAndTheirStatus) {
    // An error that the chatter level hides isn't a failure either: the status stays 0.
    EXPECT_THAT(written([] { error("early", 1); }), ElementsAre("", ""));
    EXPECT_EQ(jyv::programStatus(), 0);
    setChatter(-1, 2);
    EXPECT_THAT(written([] { error("seen", -5), error("never", 0), error("deep", 11); }),
                ElementsAre("", "seen\n"));
    EXPECT_EQ(jyv::programStatus(), 1);
}

TEST_F(Terminal, StatusEndsTheProcess) {
    SetZOVStatus(7);
    // A later 0 doesn't take back the failure, so 7 is still the status below.
    SetZOVStatus(0);
    EXPECT_THAT(written([] { jyv::write("another", 2); }), ElementsAre("", "another\n"));
    EXPECT_EQ(GetZOVStatus(nullptr), 7);
    // EXPECT_EXIT makes the call in a child process, so the test itself goes on.
    EXPECT_EXIT(ZOVTermination(), ExitedWithCode(7), "");
    // An exit code keeps 8 bits, in which 256 would become 0 and look like success; 1 is expected
    // instead.
    SetZOVStatus(256);
    EXPECT_EXIT(ZOVTermination(), ExitedWithCode(1), "");
    ResetZOVStatus();
    // With the status reset this call returns; otherwise the test program would end here.
    ZOVTermination();
    EXPECT_EXIT(jyv::stop(), ExitedWithCode(1), "");
}

TEST_F(Terminal, OutputCanGoToAFile) {
    setenv("QUVELSOUTPUT", (folder / "lines").c_str(), 1);
    EXPECT_THAT(written([] { jyv::write("one", 1), jyv::write("two", 1); }), ElementsAre("", ""));
    unsetenv("QUVELSOUTPUT");
    EXPECT_EQ(readText(folder / "lines"), "one\ntwo\n");
}

TEST_F(Terminal, UnitNumbersComeFromAPool) {
    EXPECT_EQ(jyv::take(), 49);
    EXPECT_EQ(jyv::take(), 48);
    // 49 is given back but then opened directly, without take, which keeps it out of the pool as
    // well.
    jyv::giveBack(49);
    ASSERT_EQ(jyv::open(49, folder / "still open", jyv::Mode::fresh), 0);
    EXPECT_EQ(jyv::take(), 47) << "49 has an open file";
    jyv::close(49);
    EXPECT_EQ(jyv::take(), 49);
    // 49, 48 and 47 are out, so these 37 calls take the remaining numbers.
    for (int i = 46; i >= 10; --i) EXPECT_EQ(jyv::take(), i);
    setChatter(10, 10);
    EXPECT_THAT(written([] { EXPECT_EQ(jyv::take(), -1); }),
                ElementsAre("", "BRUNZEL has no more available unit numbers.\n"));
    // Without a free unit the log can't be opened, and the old file must survive although the
    // answer allows replacing it.
    writeText("old.log", "old");
    answering("y\n", [&] { written([] { EXPECT_FALSE(jyv::openLog("old")); }); });
    EXPECT_EQ(readText("old.log"), "old");
    const int all = -1;
    frelun_(&all);
    EXPECT_EQ(jyv::take(), 49);
    frelun_(&all);
}

TEST_F(Terminal, TextUnitsReadAndWriteLines) {
    const std::string name = folder / "text";
    EXPECT_EQ(jyv::open(7, name, jyv::Mode::old), ENOENT);
    // The third line is longer than the 65536 bytes a unit reads at a time, and the last one has
    // no end.
    writeText(name, "one\r\ntwo\n" + std::string(100000, 'x') + "\nlast");
    EXPECT_EQ(jyv::open(7, name, jyv::Mode::fresh), EEXIST);
    ASSERT_EQ(jyv::open(7, name, jyv::Mode::old), 0);
    EXPECT_EQ(jyv::readLine(7), "one");
    EXPECT_EQ(jyv::readLine(7), "two");
    EXPECT_EQ(jyv::readLine(7)->size(), 100000);
    EXPECT_EQ(jyv::readLine(7), "last");
    EXPECT_EQ(jyv::readLine(7), std::nullopt);
    jyv::rewind(7);
    EXPECT_EQ(jyv::readLine(7), "one");
    // What lies behind the place of reading goes: of the four lines, the one just read stays, with
    // its own line end.
    jyv::writeLine(7, "new");
    jyv::close(7);
    EXPECT_EQ(readText(name), "one\r\nnew\n") << "a written line is the last one";
    ASSERT_EQ(jyv::open(7, name, jyv::Mode::append), 0);
    jyv::writeLine(7, "more");
    EXPECT_EQ(readText(name), "one\r\nnew\nmore\n");
    // Unit 7 still has the file open here; opening it again closes it first.
    writeText(name, "no end");
    // The missing line end is added first, so that the new text doesn't continue the old line.
    ASSERT_EQ(jyv::open(7, name, jyv::Mode::append), 0);
    jyv::writeLine(7, "more");
    EXPECT_EQ(readText(name), "no end\nmore\n");
    jyv::close(7, true);
    EXPECT_NE(access(name.c_str(), F_OK), 0);
}

TEST_F(Terminal, ALostLineIsAnErrorOnce) {
    // On Linux this device can be opened, but writing to it fails as on a full disk.
    ASSERT_EQ(jyv::open(7, "/dev/full", jyv::Mode::old), 0);
    const std::pair<int, std::string> cases[] = {
        {7, "can't write /dev/full: No space left on device"},
        {8, "lines are lost, since no file is open on unit 8"},
    };
    for (const auto& [unit, message] : cases) {
        jyv::resetStatus();
        EXPECT_THAT(written([&] { jyv::writeLine(unit, "one"), jyv::writeLine(unit, "two"); })[1],
                    EndsWith(" : " + message + "\n"));
        EXPECT_EQ(jyv::programStatus(), 1) << message;
    }
    jyv::close(7);
}

TEST_F(Terminal, LogSplitsLongLinesAndContinuesOrReplacesFiles) {
    ASSERT_TRUE(jyv::openLog("run"));
    // A line of the log holds 79 characters, so 170 become 79, 79 and 12.
    jyv::write(std::string(170, 'a'), 4);
    // The plus sign continues the file without a question.
    ASSERT_TRUE(jyv::openLog("+run.log"));
    jyv::write("continued", 4);
    const std::string row(79, 'a');
    const std::string all = row + "\n" + row + "\n" + std::string(12, 'a') + "\ncontinued\n";
    EXPECT_EQ(readText("run.log"), all);
    // The three openings share this input: "no" refuses, "y" replaces the file, and the third one
    // finds no answer left, which counts as a refusal.
    answering("no\ny\n", [&] {
        EXPECT_THAT(written([] { EXPECT_FALSE(jyv::openLog("run")); }),
                    ElementsAre(" run.log exists, reuse it? ", ""));
        // The log that was open before is closed even though the new one was refused.
        EXPECT_FALSE(jyv::isLogOpen());
        EXPECT_EQ(readText("run.log"), all);
        written([] { EXPECT_TRUE(jyv::openLog("run")); });
        EXPECT_EQ(readText("run.log"), "");
        written([] { EXPECT_FALSE(jyv::openLog("run")) << "without an answer"; });
    });
}

TEST_F(Terminal, ScriptLinesKeepTheirPromptsAsComments) {
    const int opening = 3, closing = 4;
    float unit = 0;
    int result = -1, length = 5;
    char name[] = "dir.d";
    script_(&opening, &unit, &result, name, &length, length);
    ASSERT_EQ(result, 0);
    const auto record = [](int depth, const std::string& prompt, const std::string& command) {
        const int shown = static_cast<int>(prompt.size()), typed = static_cast<int>(command.size());
        xwrcmd_(&depth, prompt.c_str(), &shown, command.c_str(), &typed, shown, typed);
    };
    // The prompt's comment starts in column 31 after a short command: "plot" has 4 characters and
    // gets 26 blanks. Depth 20 puts just 16 marks before "fit", which leaves 11 blanks, and a
    // command of 40 characters gets a single one.
    record(0, "ask>", "plot");
    record(20, "", "fit");
    record(0, "ask>", std::string(40, 'c'));
    char keep[] = "KEEP";
    script_(&closing, &unit, &result, keep, &length, 4);
    EXPECT_EQ(readText("dir.d"), "plot" + std::string(26, ' ') + "! ask>\n" + std::string(16, '!') +
                                     "fit" + std::string(11, ' ') + "! \n" + std::string(40, 'c') +
                                     " ! ask>\n");
}

TEST_F(Terminal, FilesOfAFolderVariableHaveThreeWordNames) {
    setenv("TERMINAL_TEST", folder.path().c_str(), 1);
    // The name is given in lower case, but the variable is found in upper case.
    char name[400] = "$terminal_test sub file";
    // Fortran texts are filled up with blanks and have no final zero, so the one after the 23
    // characters is overwritten too.
    std::fill(name + 23, name + sizeof name, ' ');
    mkdir("sub", 0700);
    writeText("sub/file", "x\n");
    const int unit = 20, unused = 0;
    int status = 0;
    openwr_(&unit, name, "OLD", " ", " ", &unused, &unused, &status, sizeof name, 3, 1, 1);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(jyv::nameOf(unit), folder / "sub/file");
    EXPECT_EQ(jyv::readLine(unit), "x");
    jyv::close(unit);
}

TEST_F(Terminal, ExtensionsThatDontFitAreReported) {
    char name[] = "sevenle ";
    EXPECT_THAT(written([&] { xtend_(name, "LOG", 8, 3); }),
                ElementsAre("XTEND--Programmer error.  Filename of sevenle.\n"
                            "XTEND--was not properly extended.\n",
                            ""));
}

TEST_F(Terminal, CommandsAreReadWholeOrNotAtAll) {
    // 999 characters and the final zero fill the line of 1000 exactly.
    const std::string longest(999, 'a'), tooLong(1500, 'b');
    char line[1000];
    int length = 0, status = 0;
    const auto read = [&] { freadline("ask", 0, line, &length, &status); };
    // Both ways of input have to keep the same rules: the plain one, chosen by the variable, and
    // readline.
    for (const char* plain : {"yes", ""}) {
        if (*plain)
            setenv("ZJKNOREADLINE", plain, 1);
        else
            unsetenv("ZJKNOREADLINE");
        answering(longest + "\n" + tooLong + "\nnext\n", [&] {
            written(read);
            EXPECT_EQ(std::string(line, length), longest);
            EXPECT_THAT(written(read)[1], "***Error:  Input is limited to 1000 chars\n");
            EXPECT_EQ(status, -1);
            // The line that was too long is consumed to its end, so this read gets the next line
            // and not a rest of it.
            written(read);
            EXPECT_EQ(std::string(line, length), "next");
            // At the end of input the status is 1, and the line keeps its old text.
            written(read);
            EXPECT_EQ(status, 1);
            EXPECT_STREQ(line, "next");
        });
    }
}

TEST_F(Terminal, EditingNeedsATerminal) {
    const int two = 2, one = 1;
    // Standard input is a file here, so ON has no effect and output looks as usual.
    answering("", [&] {
        EXPECT_THAT(
            written([&] { edicom_("ON", &two, 2), edicom_("?", &one, 1), jyv::write("seen", 1); }),
            ElementsAre(" OFF\nseen\n", ""));
    });
}

TEST_F(Terminal, LinesCanBeTypedWhileEditing) {
    const int old = dup(STDIN_FILENO), two = 2, three = 3;
    int keyboard = 0, terminal = 0;
    // What is written to the keyboard end arrives as input at the terminal end.
    ASSERT_EQ(openpty(&keyboard, &terminal, nullptr, nullptr, nullptr), 0);
    dup2(terminal, STDIN_FILENO);
    edicom_("ON", &two, 2);
    std::thread typing([&] {
        // What arrives before somebody reads is still for the raw mode.
        termios settings{};
        // The flag shows that freadline has set the terminal up for reading a line. After 1000
        // waits of 10 ms the thread types anyway, so that it doesn't wait forever.
        for (int i = 0; i < 1000 && !(settings.c_iflag & ICRNL); ++i) {
            usleep(10000);
            tcgetattr(terminal, &settings);
        }
        EXPECT_EQ(write(keyboard, "typed\r\n", 7), 7);
    });
    setenv("ZJKNOREADLINE", "yes", 1);
    char line[1000] = "";
    int length = 0, status = 0;
    written([&] { freadline("ask", 0, line, &length, &status); });
    unsetenv("ZJKNOREADLINE");
    EXPECT_STREQ(line, "typed");
    // The thread uses both ends, so they are closed after it has finished.
    typing.join();
    edicom_("OFF", &three, 3);
    dup2(old, STDIN_FILENO);
    for (const int file : {old, keyboard, terminal}) close(file);
}

TEST_F(Terminal, LinesWhileEditingBeginWithTheirCarriageControl) {
    const std::string name = folder / "screen";
    const int old = dup(STDIN_FILENO), screen = open(name.c_str(), O_RDWR | O_CREAT, 0600);
    dup2(screen, STDIN_FILENO);
    // Editing is switched on by hand, as ON needs a terminal. Output in this mode goes to
    // descriptor 0, which is the file here.
    edicmn_.isOn = edicmn_.lineFeedMode = 1;
    for (const char* line : {" text", "0next", "x"}) jyv::write(line, 1);
    edicmn_.isOn = 0;
    dup2(old, STDIN_FILENO);
    close(old);
    close(screen);
    // The first character isn't printed: a 0 puts an empty line before the text, and the lone x
    // leaves an empty line.
    EXPECT_EQ(readText(name), "text\r\n\r\nnext\r\n\r\n");
}

TEST_F(Terminal, CopiesAndListingsTakeNamesLiterally) {
    writeText("a b$(touch x).dat", "content");
    // Names are taken as they are: the blank doesn't split one, the part in parentheses isn't run
    // as a command, and the leading hyphen doesn't make an option.
    const std::string from = "a b$(touch x).dat", to = "-copy.dat";
    xcopy_(from.c_str(), to.c_str(), static_cast<int>(from.size()), static_cast<int>(to.size()));
    EXPECT_EQ(readText(to), "content");
    EXPECT_NE(access("x", F_OK), 0);
}
