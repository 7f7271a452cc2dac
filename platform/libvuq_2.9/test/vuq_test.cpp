/*
 * Tests the parameter library through its C, C++ and older interfaces, on real files in a scratch
 * folder. The fixture writes a system's file, points PFILES at it and gathers messages in errors.
 * open then starts a run as a command line would, and a test queries, sets and closes before it
 * reads back the user's file. Prompting is off until a test calls answer, which supplies standard
 * input and catches the questions.
 */
#include "vuq.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <gmock/gmock.h>

#include "parameters.h"
#include "qmb.h"
#include "testing/scratchfolder.h"
#include "ucl.h"

using testing::AllOf;
using testing::HasSubstr;

#pragma GCC visibility push(default)
/// What programs have with the tool I/O library and the terminal library.
extern "C" {
// terminal.cpp declares this one weakly and, once answer has set it, writes the prompts here
// instead of to the terminal.
std::FILE* zovprom = nullptr;
// OpenDefaultPF is expected to leave the program's name here, as the last test checks.
char zjktaskname[1000];
}
#pragma GCC visibility pop

namespace {

// Mode "a" leaves asking and learning to mode, whose "ql" turns both on. So infile and period are
// asked for and learned, events and gainfile are learned without a question, and bins, shape and
// clobber last for one run. The first line is there to show that a comment survives saving.
const char* const foldParameters = R"par(# Folds events
infile,f,a,"a.fits",,,"Event file"
gtifile,fr,h,"none",,,"Intervals"
period,r,a,4,0.1,10,"Period (s)"
bins,i,h,16,1,100,"Bins"
events,i,hl,0,0,,"Events folded"
gainfile,s,hl,"QUIRN",,,"Gain file"
shape,s,h,"sine","sine|square",,"Shape"
clobber,b,h,no,,,"Replace the output?"
mode,s,h,"ql",,,""
)par";

// Global, so that the hooks' lambdas, which capture nothing, can reach it.
std::string errors;

class Vuq : public testing::Test {
protected:
    Vuq() {
        // Only the system's folder is made; the user's is left to the library, or to a test that
        // needs a file there beforehand.
        std::filesystem::create_directory(folder / "system");
        writeText(systemFile, foldParameters);
        setenv("PFILES", (folder / "user" + ";" + folder / "system").c_str(), 1);
        // Set anew for each test, because answer removes it from the environment of the whole
        // process.
        setenv("ZOVTAQNOQUERY", "1", 1);
        errors.clear();
        vuq_msg_set_err_handler([](const char* message) { errors += message; });
        vuq_msg_set_warn_handler([](int, const char* message) { errors += message; });
    }
    // Drops what a test has left open, unsaved. When nothing is open, the call just gives a
    // status, which is ignored.
    ~Vuq() override { vuq_trad_close(0); }

    static int open(std::vector<std::string> arguments, std::string program = "/bin/fold") {
        // The pointers lead into program and arguments, which are taken by value, so the library
        // gets writable texts that last until vuq_trad_init returns.
        std::vector<char*> words{program.data()};
        for (std::string& argument : arguments) words.push_back(argument.data());
        return vuq_trad_init(static_cast<int>(words.size()), words.data());
    }
    static std::string current(const char* name) {
        char* text = nullptr;
        if (vuq_trad_get_string(name, &text) != 0) return "missing";
        const std::string result = text;
        // The text belongs to the caller and is freed once copied.
        std::free(text);
        return result;
    }
    /// Prompts go to the file "questions", answers come from the given text.
    void answer(const std::string& answers) {
        unsetenv("ZOVTAQNOQUERY");
        writeText(folder / "answers", answers);
        // The library reads answers from stdin, so stdin itself is reopened and starts at the
        // first answer.
        ASSERT_TRUE(std::freopen((folder / "answers").c_str(), "r", stdin));
        // zovprom outlives the fixture, so an earlier test's file may still be open.
        if (zovprom) std::fclose(zovprom);
        zovprom = std::fopen((folder / "questions").c_str(), "w");
    }

    // Must stand before the paths: members are initialized in the order of their declaration, and
    // both paths are built from it.
    const ScratchFolder folder;
    const std::string systemFile = folder / "system/fold.par", userFile = folder / "user/fold.par";
};

}  // namespace

TEST_F(Vuq, SavesWhatIsLearnedAndNothingElse) {
    // PERIOD, and BINS below, are in capitals to show that letter case doesn't count in names.
    ASSERT_EQ(open({"PERIOD=2.5", "clobber=y", "bins=8", "shape=square"}), 0);
    double period = 0;
    char clobber = 0;
    EXPECT_EQ(vuq_trad_query_double("period", &period), 0);
    EXPECT_EQ(vuq_trad_query_bool("clobber", &clobber), 0);
    EXPECT_EQ(period, 2.5);
    EXPECT_EQ(clobber, 1);
    EXPECT_EQ(vuq_trad_set_int("BINS", 32), 0);
    EXPECT_EQ(current("bins"), "32") << "for this run only";
    EXPECT_EQ(vuq_trad_set_int("events", 1200), 0);
    // The comma and the quotes test the file's quoting: inside the value each quote is doubled,
    // and the next open must give the plain text back.
    EXPECT_EQ(vuq_trad_set_string("infile", "b,\"c\".fits"), 0);
    EXPECT_EQ(vuq_trad_close(1), 0);

    // Only infile, period and events have changed. bins, shape and clobber were given too, but
    // their mode "h" has no "l".
    EXPECT_EQ(readText(userFile), R"par(# Folds events
infile,f,a,"b,""c"".fits",,,"Event file"
gtifile,fr,h,"none",,,"Intervals"
period,r,a,2.5,0.1,10,"Period (s)"
bins,i,h,16,1,100,"Bins"
events,i,hl,1200,0,,"Events folded"
gainfile,s,hl,"QUIRN",,,"Gain file"
shape,s,h,"sine","sine|square",,"Shape"
clobber,b,h,no,,,"Replace the output?"
mode,s,h,"ql",,,""
)par");
    ASSERT_EQ(open({}), 0);
    EXPECT_EQ(current("infile"), "b,\"c\".fits");
    EXPECT_EQ(vuq_trad_set_double("period", 2.123456789), 0);
    // No digit may be lost when the number becomes text.
    EXPECT_EQ(current("period"), "2.123456789");
    EXPECT_EQ(vuq_trad_set_int("events", 64), 0);
    // Here 0 means not to save, unlike in QMBClose. The 64 is dropped, and the 1200 of the run
    // before stays in the file.
    EXPECT_EQ(vuq_trad_close(0), 0);
    EXPECT_THAT(readText(userFile), HasSubstr("events,i,hl,1200,"));
}

// Where the value was QUIRN, a file name that the program sets holds for this run, and the next
// starts with QUIRN again. Where the user gave a name of his own, what the program sets is learned
// as usual.
TEST_F(Vuq, AFileLookedUpForOneObservationDoesNotServeTheNext) {
    const auto query = [] {
        char* text = nullptr;
        EXPECT_EQ(vuq_trad_query_string("gainfile", &text), 0);
        const std::string value = text;
        std::free(text);
        return value;
    };
    for (const char* asked : {"mine.fits", "QUIRN"}) {
        ASSERT_EQ(open({std::string("gainfile=") + asked}), 0);
        EXPECT_EQ(query(), asked);
        // Set twice, because the second call no longer finds QUIRN as the current value and must
        // still keep it for the next run.
        vuq_trad_set_string("gainfile", "gain1975.fits");
        vuq_trad_set_string("gainfile", "gain1976.fits");
        EXPECT_EQ(query(), "gain1976.fits") << "as the log and the history tell it";
        EXPECT_EQ(vuq_trad_close(1), 0);
        ASSERT_EQ(open({}), 0);
        // The first round leaves gain1976.fits in the user's file; the second starts with QUIRN
        // from the command line and must bring it back.
        EXPECT_EQ(query(), std::string(asked) == "QUIRN" ? "QUIRN" : "gain1976.fits");
    }
}

TEST_F(Vuq, TellsWhyAValueDoesNotFit) {
    // An empty message means that no error text may appear, even for INDEF, which gives a status
    // alone. The limits themselves are allowed, so a period of 10 passes. 1e2 is the whole number
    // 100, and SQUARE fits the list in spite of its capitals.
    const struct {
        const char *argument, *name;
        int status;
        const char* message;
    } cases[] = {
        {"period=0.05", "period", VUQ_BELOW_MINIMUM, "minimum of 0.1"},
        {"period=10.5", "period", VUQ_ABOVE_MAXIMUM, "maximum of 10"},
        {"period=10", "period", 0, ""},
        {"period=4s", "period", VUQ_WRONG_TYPE, "'4s' is no number"},
        {"period=INDEF", "period", VUQ_UNDEFINED, ""},
        {"bins=101", "bins", VUQ_ABOVE_MAXIMUM, "maximum of 100"},
        {"bins=2.5", "bins", VUQ_WRONG_TYPE, "'2.5' is no whole number"},
        {"bins=1e2", "bins", 0, ""},
        {"shape=saw", "shape", VUQ_NOT_IN_LIST, "sine|square"},
        {"shape=SQUARE", "shape", 0, ""},
        {"clobber=maybe", "clobber", VUQ_WRONG_TYPE, "'maybe' is neither yes nor no"},
        {"clobber=no", "colour", VUQ_NO_SUCH_PARAMETER, "fold.par"},
    };
    for (const auto& [argument, name, status, message] : cases) {
        // Opening takes a value that doesn't fit; the failure comes with the query. Each round
        // opens anew without closing the run before.
        ASSERT_EQ(open({argument}), 0);
        double number = 0;
        int whole = 0;
        char yes = 0;
        char* text = nullptr;
        // Cleared after the open, so that only the query's own text is judged.
        errors.clear();
        const std::string type = name;
        EXPECT_EQ(type == "period"    ? vuq_trad_query_double(name, &number)
                  : type == "bins"    ? vuq_trad_query_int(name, &whole)
                  : type == "clobber" ? vuq_trad_query_bool(name, &yes)
                                      : vuq_trad_query_string(name, &text),
                  status)
            << argument;
        if (*message)
            EXPECT_THAT(errors, AllOf(HasSubstr(name), HasSubstr(message)));
        else
            EXPECT_EQ(errors, "") << argument;
        // Still null unless the string query gave a text, and free accepts null.
        std::free(text);
    }
}

TEST_F(Vuq, AFileToReadMustExist) {
    writeText(folder / "gti.fits", "");
    char* text = nullptr;
    // The part in brackets isn't in the file's name on disk, so the check has to look for gti.fits
    // alone.
    ASSERT_EQ(open({"gtifile=" + folder / "gti.fits[GTI]"}), 0);
    EXPECT_EQ(vuq_trad_query_file_name("gtifile", &text), 0);
    std::free(text);
    // Both files are absent, but only gtifile has the access "r" in its type; infile is a plain
    // "f" and passes.
    ASSERT_EQ(open({"gtifile=" + folder / "absent.fits", "infile=absent.fits"}), 0);
    EXPECT_EQ(vuq_trad_query_file_name("infile", &text), 0);
    std::free(text);
    EXPECT_NE(vuq_trad_query_file_name("gtifile", &text), 0);
    EXPECT_THAT(errors, AllOf(HasSubstr("gtifile"), HasSubstr("absent.fits")));
}

// Each open must fail with one line that gives the cause, and must leave nothing open: the close
// after it fails as well, without a text.
TEST_F(Vuq, RefusesToOpenWithOneClearMessage) {
    writeText(folder / "system/broken.par", "a,s,h,\"x\",,,\"A\"\nb,s,h,\"cut off");
    writeText(folder / "system/odd.par", "a,q,h,1,,,\"A\"\n");
    std::filesystem::create_directory(folder / "user");
    // The system's folder has no blank.par to renew it from, so the empty file itself must be
    // refused.
    writeText(folder / "user/blank.par", "");
    const struct {
        const char *program, *argument;
        std::string message;
    } cases[] = {
        {"absent", "a=b",
         "absent.par in the folders of PFILES: " + folder / "user" + " " + folder / "system"},
        {"broken", "a=b", folder / "system/broken.par, line 2: a quote isn't closed"},
        {"odd", "a=b", folder / "system/odd.par, line 1: 'q' is no parameter type"},
        {"blank", "infile=a.fits", folder / "user/blank.par is empty"},
        {"fold", "colour=red", "there is no parameter 'colour'"},
        {"fold", "a.fits", "'a.fits' is not name=value"},
    };
    for (const auto& [program, argument, message] : cases) {
        errors.clear();
        EXPECT_NE(open({argument}, program), 0);
        EXPECT_THAT(errors, HasSubstr(message));
        // A second newline would show that the same failure was reported twice.
        EXPECT_EQ(std::count(errors.begin(), errors.end(), '\n'), 1) << errors;
        errors.clear();
        EXPECT_NE(vuq_trad_close(1), 0);
        EXPECT_EQ(errors, "");
    }
}

TEST_F(Vuq, ANewerSystemFileBringsItsDefaultsButKeepsLearnedValues) {
    ASSERT_EQ(open({"period=2", "infile=mine.fits"}), 0);
    double period = 0;
    vuq_trad_query_double("period", &period);
    // Replaces mine.fits from the command line, so the value learned is the program's, not the
    // user's.
    vuq_trad_set_string("infile", "computed.fits");
    ASSERT_EQ(vuq_trad_close(1), 0);

    // shape is gone, extra is new, bins has another default and the period's minimum has risen to
    // 3. The learned infile still fits and is kept, while the learned period of 2 gives way to the
    // default of 4.
    writeText(systemFile,
              "infile,f,a,\"a.fits\",,,\"Events\"\nbins,i,h,20,,,\"Bins\"\n"
              "period,r,a,4,3,10,\"Period (s)\"\nextra,i,h,7,,,\"New\"\nmode,s,h,\"ql\",,,\"\"\n");
    // Set by hand, because two writes in quick succession could get the same time, which doesn't
    // count as newer.
    std::filesystem::last_write_time(
        systemFile, std::filesystem::last_write_time(userFile) + std::chrono::seconds(1));
    ASSERT_EQ(open({}), 0);
    EXPECT_EQ(current("infile"), "computed.fits");
    EXPECT_EQ(current("bins"), "20");
    EXPECT_EQ(current("period"), "4") << "2 is below the new minimum";
    EXPECT_EQ(current("extra"), "7");
    EXPECT_EQ(current("shape"), "missing");
    ASSERT_EQ(vuq_trad_close(1), 0);

    // Mode "q" asks but doesn't learn, so computed.fits is left behind although it would fit.
    writeText(systemFile, "infile,f,q,\"NONE\",,,\"Events\"\nmode,s,h,\"ql\",,,\"\"\n");
    std::filesystem::last_write_time(
        systemFile, std::filesystem::last_write_time(userFile) + std::chrono::seconds(1));
    ASSERT_EQ(open({}), 0);
    EXPECT_EQ(current("infile"), "NONE") << "it is no longer learned";
}

// The user's files are written after the system's, so their date gives no reason for a renewal;
// only names and types can.
TEST_F(Vuq, AUsersFileWithOtherNamesOrTypesIsRenewedWhateverItsDate) {
    // Changes the first occurrence only. The old text must be there, since replace throws at the
    // position npos.
    const auto replaced = [](std::string text, const std::string& old, const std::string& other) {
        return text.replace(text.find(old), old.size(), other);
    };
    // What a renewed file must hold: the system's lines with the user's infile and bins. bins is
    // kept although its mode doesn't learn, because a renewal for names or types takes all values
    // that fit.
    const std::string learned =
        replaced(replaced(foldParameters, "a.fits", "mine.fits"), "bins,i,h,16", "bins,i,h,32");
    const struct {
        const char *what, *old, *other;
        bool isRenewed;
    } cases[] = {
        {"a type", "gtifile,fr,", "gtifile,s,", true},
        {"a name", "gtifile", "gtfile", true},
        {"a parameter of the user's", "mode,s", "own,s,h,\"\",,,\"\"\nmode,s", true},
        {"a mode and limits", "bins,i,h,32,1,100", "bins,i,a,32,1,200", false},
    };
    std::filesystem::create_directory(folder / "user");
    for (const auto& [what, old, other, isRenewed] : cases) {
        // The user's file with the case's difference. On renewal, gtfile and own find no
        // counterpart in the system's file and vanish.
        const std::string before = replaced(learned, old, other);
        writeText(userFile, before);
        ASSERT_EQ(open({}), 0);
        EXPECT_EQ(current("infile"), "mine.fits") << what;
        EXPECT_EQ(readText(userFile), isRenewed ? learned : before) << what;
    }
}

TEST_F(Vuq, WhatPfilesLacksIsBesideTheProgramAndLeavesOldFilesAsTheyAre) {
    // The system's folder of PFILES holds only fold.par, so this file must come from pfiles beside
    // the test program's folder.
    ASSERT_EQ(open({}, "zrpphas"), 0);
    EXPECT_EQ(current("chatter"), "2");
    ASSERT_EQ(vuq_trad_close(1), 0);

    const std::string own = folder / "user/zrpphas.par";
    std::string text = readText(own);
    // 13 is the length of "chatter,i,h,2".
    writeText(own, text.replace(text.find("chatter,i,h,2"), 13, "chatter,i,h,1"));
    // Makes the user's file look far older than the installed one. A renewal by date would bring
    // the 2 back, because chatter has mode "h" and isn't learned.
    std::filesystem::last_write_time(
        own, std::filesystem::last_write_time(own) - std::chrono::years(20));
    ASSERT_EQ(open({}, "zrpphas"), 0);
    EXPECT_EQ(current("chatter"), "1");
}

// If only the user's period can't be kept, a warning will do and the status is 0. A value that the
// program has set is a result, and its loss must give a status.
TEST_F(Vuq, OnlyResultsMakeAFileThatCanNotBeSavedAFailure) {
    for (const bool hasResult : {false, true}) {
        ASSERT_EQ(open({"period=2"}), 0);
        double period = 0;
        vuq_trad_query_double("period", &period);
        if (hasResult) vuq_trad_set_int("events", 1200);
        std::filesystem::remove(userFile);
        // rename can't put a file in a folder's place, so the save fails even for a user with
        // every permission.
        std::filesystem::create_directory(userFile);
        errors.clear();
        EXPECT_EQ(vuq_trad_close(1), hasResult ? VUQ_CANNOT_WRITE : 0);
        EXPECT_THAT(errors, HasSubstr("can't write the parameter file " + userFile));
        // Clears the way for the next round, whose open makes the file again.
        std::filesystem::remove(userFile);
    }
}

// Eight children each open, set and save 40 times in one folder. No user's file exists at the
// start, so they also compete to create it.
TEST_F(Vuq, ParallelRunsNeverMeetAHalfWrittenFile) {
    std::vector<pid_t> children;
    for (int child = 0; child < 8; ++child) {
        children.push_back(fork());
        // The parent goes on to the next fork; a child gets 0, does its runs and leaves by _exit.
        if (children.back() != 0) continue;
        int failures = 0;
        for (int run = 0; run < 40; ++run) {
            // mode stands in the last line, so a file cut short would lack it.
            failures += open({}) != 0 || current("mode") != "ql";
            // Runs from 1 for child 0 to 47 for child 7, so the files differ in length as well as
            // in content.
            vuq_trad_set_int("events", 1 + (run + child) % 100);
            failures += vuq_trad_close(1) != 0;
        }
        // Ends the child at once, without the cleanup of the fixture, which is the parent's task.
        _exit(failures != 0);
    }
    for (const pid_t child : children) {
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    const std::filesystem::directory_iterator left(folder / "user");
    // Only fold.par may remain; a forgotten draft with a process number behind its name would
    // count as a second file.
    EXPECT_EQ(std::distance(begin(left), end(left)), 1);
}

TEST_F(Vuq, NoFileTakesThePlaceOfAClosedStream) {
    // A child closes its streams, so that the test program keeps its own.
    const pid_t child = fork();
    if (child == 0) {
        for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) close(stream);
        const bool isOpen = open({}) == 0;
        // With 0, 1 and 2 occupied, the file gets at least 3 and its duplicate at least 4. Had the
        // streams stayed free, the file would have got 0 and the duplicate 1.
        _exit(isOpen && dup(::open(userFile.c_str(), O_RDONLY)) > STDERR_FILENO + 1 ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST_F(Vuq, AsksUntilTheAnswerFits) {
    // For the period, 12 is above the maximum, long is no number and 3.5 fits. The empty line is
    // for infile, and then the input ends.
    answer("12\nlong\n3.5\n\n");
    ASSERT_EQ(open({}), 0);
    double period = 0;
    int bins = 0;
    char* infile = nullptr;
    EXPECT_EQ(vuq_trad_query_double("period", &period), 0);
    EXPECT_EQ(period, 3.5);
    EXPECT_EQ(vuq_trad_query_int("bins", &bins), 0) << "hidden, so not asked for";
    EXPECT_EQ(vuq_trad_query_file_name("infile", &infile), 0);
    EXPECT_STREQ(infile, "a.fits") << "an empty answer takes the offered value";
    std::free(infile);
    // An answer doesn't make a parameter known for the rest of the run: a second query asks again.
    EXPECT_EQ(vuq_trad_query_double("period", &period), VUQ_NO_ANSWER) << "the answers have ended";
    EXPECT_EQ(vuq_trad_close(1), 0);
    // The unanswered last question doesn't undo the 3.5 accepted before it.
    EXPECT_THAT(readText(userFile), HasSubstr("period,r,a,3.5,"));
    // Refused answers leave the offered value at 4, and the accepted one makes it 3.5. The file
    // can be read while zovprom is still open, because each prompt is flushed.
    EXPECT_EQ(readText(folder / "questions"),
              "Period (s) (0.1:10) [4] "
              "parameter period: '12' is above the maximum of 10\nPeriod (s) (0.1:10) [4] "
              "parameter period: 'long' is no number\nPeriod (s) (0.1:10) [4] "
              "Event file [a.fits] Period (s) (0.1:10) [3.5] ");
}

TEST_F(Vuq, AsksForNothingThatIsKnownOrForbidden) {
    // One answer for three runs: it is left for the last query only if nothing before has asked.
    answer("9\n");
    double period = 0;
    ASSERT_EQ(open({"period=2"}), 0);
    EXPECT_EQ(vuq_trad_query_double("period", &period), 0);
    EXPECT_EQ(period, 2);
    // Mode "a" follows the parameter mode, so this one argument hides the period from prompting.
    ASSERT_EQ(open({"mode=h"}), 0);
    EXPECT_EQ(vuq_trad_query_double("period", &period), 0);
    // The run with 2 was never saved, so the file's 4 stands.
    EXPECT_EQ(period, 4);
    ASSERT_EQ(open({}), 0);
    const int before = QMBGetQueryMode();
    QMBOverrideQueryMode(QMBNoQuery);
    EXPECT_EQ(QMBGetReal("period", &period), 0);
    EXPECT_EQ(period, 4);
    // Brings prompting back, and the waiting 9 is read at last.
    QMBOverrideQueryMode(before);
    EXPECT_EQ(QMBGetReal("period", &period), 0);
    EXPECT_EQ(period, 9);
}

TEST_F(Vuq, TheValuesOfACommandLieOverTheFileUntilTheNext) {
    // Waits until the last query, since the period is known as long as a command gives it.
    answer("9\n");
    ASSERT_EQ(open({"shape=square"}), 0);
    vuq::layOver({{"PERIOD", "2"}, {"bins", "8"}, {"infile", "b.fits"}, {"shape", "sine"}});
    // This query is what makes the 2 count as learned once the layer comes off; infile is laid as
    // well, but not queried.
    EXPECT_EQ(vuq::queryDouble("period"), 2) << "not asked for";
    EXPECT_EQ(vuq::queryInt("bins"), 8);
    // One unknown name refuses the whole call, so bins keeps its 8 and doesn't become 9.
    EXPECT_THROW(vuq::layOver({{"bins", "9"}, {"colour", "red"}}), vuq::Error);
    EXPECT_EQ(vuq::text("bins"), "8");

    // An empty map takes off the last command's values and lays nothing in their place.
    vuq::layOver({});
    std::map<std::string, std::string> values;
    for (const vuq::Parameter& parameter : vuq::parameters())
        values[parameter.name] = parameter.value;
    EXPECT_EQ(values["period"], "2") << "learned";
    EXPECT_EQ(values["bins"], "16") << "hidden, so not learned";
    EXPECT_EQ(values["infile"], "a.fits") << "never queried";
    EXPECT_EQ(values["shape"], "square") << "from the command line";
    EXPECT_EQ(vuq::queryDouble("period"), 9) << "asked for again";
}

TEST_F(Vuq, TheOlderInterfacesReadTheSameFile) {
    ASSERT_EQ(open({"infile=b.fits"}), 0);
    int value = 0;
    EXPECT_EQ(QMBGetInt("colour", &value), -3019);
    EXPECT_THAT(errors, HasSubstr("colour"));
    errors.clear();
    // Null silences the text, but the status must stay the same.
    QMBSetLoggerFunction(nullptr);
    EXPECT_EQ(QMBGetInt("colour", &value), -3019);
    EXPECT_EQ(errors, "");
    QMBSetLoggerFunction([](char* message) {
        // Assigned, not appended, so errors holds just the last message, which comes without a
        // newline here.
        errors = message;
        return 0;
    });
    EXPECT_EQ(QMBPutInt("bins", 500), -3034);
    EXPECT_EQ(errors, "parameter bins: '500' is above the maximum of 100");

    double real = 0;
    // INDEF can be set for a number; only the query for a number refuses it.
    EXPECT_EQ(QMBPutString("period", "INDEF"), 0);
    EXPECT_EQ(QMBGetReal("period", &real), -3040);
    EXPECT_EQ(errors, "parameter period has no value");

    char name[8];
    // The name loses its two blanks, and the six characters of b.fits gain two to fill the room of
    // 8.
    EXPECT_EQ(qmbgetfname_("infile  ", name, 8, 8), 0);
    EXPECT_EQ(std::string(name, 8), "b.fits  ");
    int status = 0;
    uclpst_("shape", "square  ", &status, 5, 8);
    for (const auto read : {uclgst_, uclgstd_}) {
        // The filling shows whether a call writes past its room of 3: after "squ" the fourth
        // character must still be the i.
        std::fill_n(name, sizeof name, 'i');
        read("shape", name, &status, 5, 3);
        EXPECT_EQ(std::string(name, 4), "squi") << "cut to its room";
    }
    uclgsi_("colour", &value, &status, 6);
    EXPECT_EQ(status, VUQ_NO_SUCH_PARAMETER);
    value = 0;
    uclgsi_("bins", &value, &status, 4);
    EXPECT_EQ(value, 0) << "an earlier failure holds";

    char program[] = "bin/fold", argument[] = "bins=8";
    char* words[] = {program, argument};
    OpenDefaultPF(2, words);
    EXPECT_STREQ(zjktaskname, "fold");
    // As a double this is about 0.1000000015, but the file must get the short 0.1 of the float.
    const float period = 0.1F;
    // The failure of colour still stands in status and would keep the next call from doing its
    // work.
    status = 0;
    uclpsr_("period", &period, &status, 6);
    CloseDefaultPF();
    EXPECT_THAT(readText(userFile), HasSubstr("period,r,a,0.1,"));
}
