/*
 * Runs the library from setup() to shutdown() and compares what arrives at the terminal with what
 * arrives in the log file. The fixture swaps the buffers of the standard streams for texts and
 * keeps the log in a scratch folder. Most of the tests start a run, send messages and compare the
 * texts. Because the prefix and the chatter limit are taken once per process, the fixture sets
 * them anew, so that the tests don't depend on their order.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <iostream>
#include <limits>
#include <sstream>

#include "qorlog.h"
#include "report.h"
#include "testing/scratchfolder.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logError;
using qorlog::logInfo;
using qorlog::logOut;
using qorlog::logRow;
using qorlog::logWarning;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;

namespace {

/// What a standard stream is given, in place of the terminal.
class Capture {
public:
    // The exchange happens while buffer_ is initialised: rdbuf() installs the new buffer and
    // returns the old one. text_ has to be declared before buffer_, since it must exist by then.
    explicit Capture(std::ostream& stream)
        : stream_(stream), buffer_(stream.rdbuf(text_.rdbuf())) {}
    // The stream outlives this object and would otherwise keep a pointer to a destroyed buffer.
    ~Capture() { stream_.rdbuf(buffer_); }
    std::string text() const { return text_.str(); }

private:
    std::ostringstream text_;
    std::ostream& stream_;
    std::streambuf* buffer_;
};

// The destructor's body runs before the members go, so shutdown() still finds the folder and the
// captured streams in place.
struct Log : testing::Test {
    // Lifts the limit that an earlier test may have left, for those tests that call setup()
    // themselves.
    Log() { qorlog::SetMaximumChatter(std::numeric_limits<unsigned>::max()); }
    ~Log() { qorlog::shutdown(); }

    void start(int chatter, bool debug = false) {
        // The "!" empties the file, so a second start() within a test doesn't see the first one's
        // messages.
        qorlog::setup("/opt/tools/mytool", "!" + file, chatter, debug);
        // A process takes these from its first set-up alone.
        qorlog::SetMaximumChatter(chatter);
        qorlog::SetExecName("mytool");
    }
    /// The log behind its header.
    std::string logged() const {
        // The header ends with the first empty line, so the text proper begins two characters
        // after the first "\n\n".
        const std::string text = readText(file);
        return text.substr(text.find("\n\n") + 2);
    }

    ScratchFolder folder;
    // Declared after the folder because its initialiser uses it.
    const std::string file = folder / "run.log";
    std::string earlier;
    Capture out{std::cout}, err{std::cerr}, log{std::clog};
};

// Sends one message of each kind and level. Its own name matters, as debug mode puts it into the
// messages.
void doWork() {
    logOut() << "plain" << std::endl;
    for (int level : {1, 2, 3}) logInfo(level) << "level " << level << std::endl;
    for (int level : {1, 2, 3}) logWarning(level) << "level " << level << std::endl;
    logError() << "broken" << std::endl;
    logDebug() << "detail" << std::endl;
}

// What the file holds outside debug mode whatever the terminal shows: level 1 information carries
// no "INFO:", and the debug message is missing.
const std::string everything =
    "mytool: plain\n"
    "mytool: level 1\n"
    "mytool: INFO: level 2\n"
    "mytool: INFO: level 3\n"
    "mytool: WARNING: level 1\n"
    "mytool: WARNING: level 2\n"
    "mytool: WARNING: level 3\n"
    "mytool: ERROR: broken\n";

// Chatter 2 keeps the level 3 messages off the terminal, while the file gets them all.
TEST_F(Log, TakesAllWhileTheTerminalFollowsChatter) {
    start(2);
    doWork();
    EXPECT_EQ(out.text(), "mytool: plain\nmytool: level 1\nmytool: INFO: level 2\n");
    EXPECT_EQ(log.text(), "mytool: WARNING: level 1\nmytool: WARNING: level 2\n");
    EXPECT_EQ(err.text(), "mytool: ERROR: broken\n");
    EXPECT_EQ(logged(), everything);
}

TEST_F(Log, TakesAllWhileTheTerminalIsSilent) {
    start(0);
    doWork();
    EXPECT_EQ(out.text() + err.text() + log.text(), "");
    EXPECT_EQ(logged(), everything);
}

TEST_F(Log, TakesMessagesOfSingleRowsOnlyAtFullChatter) {
    // The values 0 and 2 lie below the limit for row messages and 3 reaches it; the table's
    // message is in the file each time, which shows that only rows are held back.
    for (const int chatter : {0, 2, 3}) {
        start(chatter);
        logRow() << "row " << 7 << '\n';
        // Ends with std::endl, which also flushes the row before it, so that the file can be read
        // while it is still open.
        logInfo(3) << "table" << std::endl;
        EXPECT_EQ(logged(), chatter < 3 ? "mytool: INFO: table\n"
                                        : "mytool: INFO: row 7\nmytool: INFO: table\n");
        qorlog::shutdown();
    }
}

TEST_F(Log, NamesFunctionsInDebugMode) {
    start(1, true);
    doWork();
    // The line number is left open in the pattern, so that edits above doWork() don't break the
    // test. An error shows the plain name, a debug message the name with "()".
    EXPECT_THAT(err.text(), MatchesRegex("mytool: ERROR: doWork: broken\n"
                                         "mytool: DEBUG: doWork\\(\\): "
                                         "\\[log_test.cpp:[0-9]+\\] detail\n"));
    // Level 1 information stays without a function name even in debug mode; level 2 has one.
    EXPECT_THAT(logged(), HasSubstr("mytool: level 1\nmytool: INFO: doWork: level 2\n"));
}

// Three runs write to the same default log: the first makes it, the second appends, and the third
// empties it because of its "!". The file thus holds one, two and again one framed run.
TEST_F(Log, FramesEachRun) {
    const std::string run =
        "STARTLOG: [0-9]+/[0-9]{2}/[0-9]{2} [0-9]+:[0-9]{2}:[0-9]{2}\n"
        "EXECNAME: mytool\n"
        "RUNPATH:  /[^\n]*\n"
        "\n"
        "mytool: plain\n"
        "\n"
        "ENDLOG:   [0-9.e-]+ s\n";
    // The default log is expected in the current folder, so the test moves into the scratch folder
    // and back at the end.
    const auto folderBefore = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    // Which may have come with an archive.
    writeText(folder / "notes.txt", "mine");
    // The log's name is already taken by a link to another file. That file must still read "mine"
    // at the end, so the log may not be written through the link.
    std::filesystem::create_symlink("notes.txt", "mytool.log");
    for (const char* mark : {"", "", "!"}) {
        qorlog::setup("/opt/tools/mytool", mark + std::string("DEFAULT"), 1, false);
        qorlog::SetExecName("mytool");
        logOut() << "plain" << std::endl;
        qorlog::shutdown();
        // Keeps the content after the previous run in before and the new one in earlier. An empty
        // before marks the first run.
        const std::string before = std::exchange(earlier, readText(folder / "mytool.log"));
        EXPECT_THAT(earlier, MatchesRegex(before.empty() || *mark ? run : run + run));
    }
    EXPECT_EQ(readText(folder / "notes.txt"), "mine");
    std::filesystem::current_path(folderBefore);
}

TEST_F(Log, NeedsNoFile) {
    const auto folderBefore = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    qorlog::setup("mytool", "!NONE", 1, false);
    logOut() << "plain" << std::endl;
    qorlog::shutdown();
    std::filesystem::current_path(folderBefore);
    // Looks for the text alone, since the prefix depends on which test set the process up first.
    EXPECT_THAT(out.text(), HasSubstr("plain"));
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

// The C function turns the exception into a return value of 1 and a message on standard output.
// The cases are a folder that doesn't exist, a name that is empty once its "!" is gone, and a
// blank one.
TEST_F(Log, ReportsAFileThatCannotBeOpened) {
    const std::pair<std::string, std::string> cases[] = {
        {folder / "missing/run.log", "qorlog::setup() -> could not open log file"},
        {"!",
         "the name of the log file was set to an empty string (\"\"); this is an illegal value"},
        {" ", "was set to an empty string"},
    };
    for (const auto& [name, message] : cases) {
        EXPECT_EQ(qorlog_setup("mytool", name.c_str(), 3, 0), 1);
        EXPECT_THAT(out.text(), HasSubstr("Problem calling qorlog::setup: "));
        EXPECT_THAT(out.text(), HasSubstr(message));
        EXPECT_FALSE(qorlog::writelogfile());
        qorlog::shutdown();  // no file, so no footer
    }
}

TEST_F(Log, RepairsChatter) {
    qorlog::setup("mytool", "!" + file, -4, false);
    // The message has level 3 and the terminal is off at 0, yet the file must have it.
    EXPECT_THAT(logged(), HasSubstr("INFO: Chatter too small; resetting to 0\n"));
    EXPECT_EQ(out.text(), "");
    qorlog::SetMaximumChatter(3);  // the first set-up of the process may have left 0
    qorlog::setup("mytool", "!" + file, 9, false);
    EXPECT_THAT(logged(), HasSubstr("INFO: Chatter too large; resetting to 3\n"));
    EXPECT_THAT(out.text(), HasSubstr("Chatter too large"));
}

TEST_F(Log, HasPrintfForms) {
    start(3);
    qorlog_out("f", "%d ", 1);
    qorlog_info(1, "f", "%s ", "two");
    // The return value is the length of the formatted text without the prefix: "3%\n" has 3
    // characters.
    EXPECT_EQ(qorlog::info(2, "f", "%d%%\n", 3), 3);
    EXPECT_EQ(out.text(), "mytool: 1 mytool: two mytool: INFO: 3%\n");
    qorlog::warn(1, "f", "low\n");
    // 2.25 is exact in binary and lies halfway, so it is rounded to the even digit, 2.2. Level 2
    // warnings are marked as high in this form and level 3 as low; level 1 has no mark.
    qorlog_warn(2, "f", "%.1f\n", 2.25);
    qorlog_warn(3, "f", "c\n");
    EXPECT_EQ(log.text(),
              "mytool: WARNING: low\nmytool: WARNING: (HIGH) 2.2\nmytool: WARNING: (LOW) c\n");
    // Outside debug mode nothing is written, but the length of "unseen" is still returned. A null
    // function name gives -1 and no output.
    EXPECT_EQ(qorlog_debug("f", "f.cpp", 7, "unseen"), 6);
    EXPECT_EQ(qorlog_err(nullptr, "text"), -1);
    EXPECT_EQ(err.text(), "");
    qorlog::set_debug(true);
    qorlog::debug("f", "f.cpp", 7, "seen\n");
    EXPECT_EQ(err.text(), "mytool: DEBUG: f(): [f.cpp:7] seen\n");
}

// The exception is thrown in both modes; the trace on the error stream comes with debug mode alone
// and must list at least two frames.
TEST_F(Log, TracesErrorsInDebugModeOnly) {
    start(1);
    EXPECT_THROW(fail("plain"), std::runtime_error);
    EXPECT_EQ(err.text(), "");
    start(1, true);
    EXPECT_THROW(fail("traced"), std::runtime_error);
    EXPECT_THAT(err.text(), MatchesRegex("\\*\\*\\* STACK TRACE \\*\\*\\*\n1\\. .*\n2\\. .*"
                                         "\\*\\*\\* END TRACE \\*\\*\\*\n"));
}

}  // namespace
