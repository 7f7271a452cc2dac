/*
 * Tests that outputs are written as drafts beside their targets and take the final names only when
 * complete. The first group handles single outputs: finish replaces the old file, while failures,
 * signals and competing runs leave it as it was. The group OutputsOfARun works between startRun
 * and endRun, where finished drafts wait until endRun gives all of them their names or none.
 * Clobber permission and the failed state are shared by the process, so the fixtures and tests set
 * them back.
 */
#include "outputs.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <optional>

#include "libvuq_2.9/parameters.h"
#include "outputfile.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "vuq.h"
#include "zwutils.h"

using zwutils::checkOutput;
using zwutils::endRun;
using zwutils::OutputDraft;
using zwutils::setRunFailed;
using zwutils::startRun;

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;
using testing::UnorderedElementsAre;

namespace {

// Background jobs of a shell ignore Ctrl-C, and so would the tests that it starts there.
[[maybe_unused]] const auto earlierHandler = std::signal(SIGINT, SIG_DFL);

struct Outputs : testing::Test {
    ScratchFolder folder;
    const std::string out = folder / "out.txt";

    // Without clobber just a leading exclamation mark, or an argument of the draft, permits
    // replacing a file.
    void SetUp() override { zovtaq_clobpar = 0; }
    static void write(OutputDraft& output, const std::string& text) {
        writeText(output.path(), text);
    }
    // The folder is listed in no particular order, so tests that expect several names use
    // UnorderedElementsAre.
    std::vector<std::string> files() const {
        std::vector<std::string> names;
        for (const fs::directory_entry& file : fs::directory_iterator(folder.path()))
            names.push_back(file.path().filename());
        return names;
    }
    static void expectError(const std::function<void()>& task, const std::string& name,
                            const std::string& reason) {
        EXPECT_THAT(task,
                    ThrowsMessage<std::runtime_error>(AllOf(HasSubstr(name), HasSubstr(reason))));
    }
};

TEST_F(Outputs, TakeTheirPlaceWhenFinished) {
    writeText(out, "old");
    OutputDraft output("!" + out);
    EXPECT_EQ(output.name(), out);
    write(output, "new");
    EXPECT_EQ(readText(out), "old");
    // Three names show what counts as a draft: the one of this process becomes out with its [1]
    // kept, x.draft-7-8 becomes x, and x.draft-2.fits stays as it is.
    EXPECT_EQ(zwutils::withFinalNames(output.path() +
                                      "[1], of another process x.draft-7-8, not x.draft-2.fits"),
              out + "[1], of another process x, not x.draft-2.fits");
    output.finish();
    EXPECT_EQ(readText(out), "new");
    EXPECT_THAT(files(), ElementsAre("out.txt"));
}

TEST_F(Outputs, KeepOwnerAndPermissionsOfWhatTheyEdit) {
    writeText(out, "old");
    // Only root can give a file away; others test the permissions alone.
    if (geteuid() == 0) {
        ASSERT_EQ(chown(out.c_str(), 65534, 65534), 0);
    }
    // With the usual umask of 022 a new file has 0644, so a draft that merely kept its defaults
    // would be noticed.
    chmod(out.c_str(), 0640);
    struct stat before{}, after{};
    stat(out.c_str(), &before);
    // The second argument permits the replacement, as there is neither clobber nor an exclamation
    // mark.
    OutputDraft output(out, true, zwutils::OldFile::isInput);
    write(output, "new");
    output.finish();
    stat(out.c_str(), &after);
    EXPECT_EQ(readText(out), "new");
    EXPECT_EQ(after.st_mode, before.st_mode);
    EXPECT_EQ(after.st_uid, before.st_uid);
    EXPECT_EQ(after.st_gid, before.st_gid);
}

TEST_F(Outputs, LeaveTheOldFileAfterAFailure) {
    writeText(out, "old");
    const std::pair<const char*, std::function<void()>> failures[] = {
        {"never finished",
         [&] {
             OutputDraft output("!" + out);
             write(output, "new");
         }},
        {"finished after the run has failed",
         [&] {
             OutputDraft output("!" + out);
             write(output, "new");
             setRunFailed();
             output.finish();
             // The failed state would otherwise last and keep the next case from testing its own
             // reason.
             setRunFailed(false);
         }},
        {"finished by an object that an exception destroys", [&] {
             struct Writer {
                 OutputDraft output;
                 // Runs while the exception unwinds the stack, so finish must notice that and
                 // leave the old file alone.
                 ~Writer() { output.finish(); }
             };
             try {
                 Writer writer{OutputDraft("!" + out)};
                 write(writer.output, "new");
                 throw 1;
             } catch (int) {
             }
         }}};
    for (const auto& [name, fail] : failures) {
        fail();
        EXPECT_EQ(readText(out), "old") << name;
        EXPECT_THAT(files(), ElementsAre("out.txt")) << name;
    }
}

// Four processes have drafts for the same absent file and finish them at nearly the same moment.
// One must win, and the others must report another run instead of replacing its file. A race may
// not show in one attempt, hence the 50.
TEST_F(Outputs, OfRunsAtTheSameTimeOneTakesTheName) {
    constexpr int runs = 4, isWritten = 1, isRefused = 100;
    for (int attempt = 0; attempt < 50; ++attempt) {
        // The pipe serves as a barrier. A child closes its writing end once its draft is written
        // and then waits in read, which returns 0 only when the last copy of that end is closed,
        // the parent's included. So no child finishes before all have their drafts.
        int start[2], results = 0;
        ASSERT_EQ(pipe(start), 0);
        pid_t children[runs];
        for (pid_t& child : children) {
            if ((child = fork()) != 0) continue;
            OutputDraft output(out);
            write(output, "new");
            char ignored = 0;
            ::close(start[1]);
            // They go on when the last one has got here.
            if (::read(start[0], &ignored, 1) != 0) _exit(0);
            try {
                output.finish();
                _exit(isWritten);
            } catch (const std::runtime_error& error) {
                _exit(std::string(error.what()).find("another run") != std::string::npos ? isRefused
                                                                                         : 0);
            }
        }
        // The parent's writing end would hold the children back for ever.
        for (const int end : start) ::close(end);
        for (const pid_t child : children) {
            int status = 0;
            waitpid(child, &status, 0);
            results += WEXITSTATUS(status);
        }
        // The sum is 1 + 3 * 100 = 301, which four results of 0, 1 or 100 reach only with one
        // writer and three refusals. Two writers and two refusals would give 202.
        ASSERT_EQ(results, isWritten + (runs - 1) * isRefused);
        EXPECT_THAT(files(), ElementsAre("out.txt"));
        fs::remove(out);
    }
}

TEST_F(Outputs, AreDeletedWhenTheProgramEndsEarly) {
    // An exit runs handlers, but the others end the process through std::terminate or a signal, so
    // the drafts must be removed on each of these ways.
    const std::pair<const char*, void (*)()> ends[] = {{"exit", [] { std::exit(3); }},
                                                       {"uncaught exception", std::terminate},
                                                       {"Ctrl-C", [] { std::raise(SIGINT); }},
                                                       {"a library's abort", std::abort}};
    for (const auto& [name, end] : ends) {
        // The block runs in a child process and the folder is checked in the parent. The drafts
        // are never deleted there, so no destructor can do the removing. One of them is a folder
        // with 500 files, which must go with all its contents. Printing "written" shows that the
        // child died after the writing and not before.
        EXPECT_DEATH(
            {
                OutputDraft* output = new OutputDraft(out);
                write(*output, "new");
                const std::string pages = (new OutputDraft(out + ".pages"))->path();
                std::filesystem::create_directory(pages);
                for (int page = 0; page < 500; ++page)
                    writeText(pages + "/" + std::to_string(page), "");
                std::fputs("written", stderr);
                end();
            },
            "written");
        EXPECT_THAT(files(), ElementsAre()) << name;
    }
}

TEST_F(Outputs, FollowLinks) {
    fs::create_directory(folder / "data");
    // The target is relative to the link's folder and not to the working directory.
    fs::create_symlink("data/real.txt", out);
    for (const char* text : {"first", "second"}) {
        OutputDraft output("!" + out);
        write(output, text);
        output.finish();
        EXPECT_TRUE(fs::is_symlink(out));
        EXPECT_EQ(readText(folder / "data/real.txt"), text);
    }
    // A link to itself leads to no file.
    fs::create_symlink("circle", folder / "circle");
    expectError([&] { OutputDraft("!" + folder / "circle"); }, "circle", "nowhere");
    // The user may not know of those whose names he hasn't given.
    for (const std::string link : {"data/real.txt", "missing.txt"}) {
        const std::string name = zwutils::madeUpName(folder / "made-up.txt");
        // create_symlink fails when the name exists, as it may after the first round.
        fs::remove(name);
        fs::create_symlink(link, name);
        // exists follows the link, so this is true for data/real.txt and false for missing.txt.
        // Either way the link itself is replaced: real.txt keeps "second" and missing.txt never
        // comes into being.
        OutputDraft output(name, fs::exists(name));
        write(output, "third");
        output.finish();
        EXPECT_FALSE(fs::is_symlink(name)) << link;
        EXPECT_EQ(readText(name), "third");
    }
    EXPECT_EQ(readText(folder / "data/real.txt"), "second");
    EXPECT_FALSE(fs::exists(folder / "missing.txt"));
}

TEST_F(Outputs, ReplaceOnlyWhatTheyMay) {
    expectError([&] { OutputDraft("!/dev/null"); }, "/dev/null", "not a file");
    expectError([&] { OutputDraft("!" + folder.path()); }, folder.path(), "not a file");
    for (const char* name : {"", " "}) expectError([&] { OutputDraft{name}; }, "output", "no name");
    // An optional, so that the draft can be given up before the end of the test.
    std::optional<OutputDraft> output(out);
    expectError([&] { OutputDraft("!" + out); }, "out.txt", "two outputs");
    write(*output, "mine");
    // The file appears after the draft was begun, so finish finds a target that wasn't there
    // before.
    writeText(out, "another's");
    expectError([&] { output->finish(); }, "out.txt", "another run");
    // While this draft lives, a further one for the same file is refused as a second output and
    // the clobber check below isn't what fails.
    output.reset();
    expectError([&] { OutputDraft{out}; }, "out.txt", "clobber");
    EXPECT_EQ(readText(out), "another's");
    // Replacing a file that this process still has open would leave the log writing to one without
    // a name.
    const std::ofstream log(out, std::ios::app);
    expectError([&] { OutputDraft("!" + out); }, "out.txt", "still open");
}

// As Python's arrays keep the file of which they are a part.
TEST_F(Outputs, MayReplaceWhatIsReadThroughTheMemory) {
    writeText(out, "old");
    const int file = open(out.c_str(), O_RDONLY);
    expectError([&] { OutputDraft("!" + out); }, "out.txt", "still open");
    // The descriptor stays open as before; it is the mapping that now makes the replacement
    // acceptable.
    void* const text = mmap(nullptr, 3, PROT_READ, MAP_PRIVATE, file, 0);
    ASSERT_NE(text, MAP_FAILED);
    {
        OutputDraft output("!" + out);
        write(output, "new");
        output.finish();
    }
    // The mapping keeps the old file's contents after its name has passed to the new one. Writing
    // into the old file itself wouldn't promise that.
    EXPECT_EQ(std::string(static_cast<const char*>(text), 3), "old");
    EXPECT_EQ(readText(out), "new");
    munmap(text, 3);
    close(file);
}

// The check must leave nothing behind, neither a draft nor an empty target.
TEST_F(Outputs, CanBeCheckedBeforeTheWork) {
    checkOutput(out);
    EXPECT_THAT(files(), ElementsAre());
    expectError([&] { checkOutput(folder / "nowhere/out.txt"); }, "nowhere/out.txt", "written");
    writeText(out, "old");
    expectError([&] { checkOutput(out); }, "out.txt", "clobber");
}

TEST_F(Outputs, OfFitsFilesAreThereOnlyWhenComplete) {
    // A negative argument leaves without calling finish, a positive one finishes with that CFITSIO
    // status, and 0 finishes well. An error of the writing itself goes first.
    const auto write = [&](int failed) {
        zwutils::OutputFile file("!" + out);
        int status = 0;
        fits_create_img(file, SHORT_IMG, 0, nullptr, &status);
        fits_write_key_str(file, "OBJECT", "new", nullptr, &status);
        if (failed >= 0) file.finish(status ? status : failed);
    };
    writeText(out, "old");
    write(-1);
    EXPECT_EQ(readText(out), "old");
    expectError([&] { write(KEY_NO_EXIST); }, out, "can't write");
    EXPECT_EQ(readText(out), "old");
    write(0);
    EXPECT_EQ(readKey(out, "", "OBJECT"), "new");
    EXPECT_THAT(files(), ElementsAre("out.txt"));
    expectError([&] { zwutils::OutputFile{folder / "nowhere/out.fits"}; },
                "can't write " + folder / "nowhere/out.fits", "couldn't create");
    // Set by hand, as WriteFailure adds the system's reason to that of CFITSIO.
    errno = ENOSPC;
    EXPECT_THAT(zwutils::WriteFailure(out, READ_ERROR).what(), HasSubstr("No space left"));
}

/// Outputs of a program that has a run.
struct OutputsOfARun : Outputs {
    const std::string second = folder / "second.txt";

    // Of the two outputs out replaces an old file and second is new, so the tests see both kinds.
    void SetUp() override {
        zovtaq_clobpar = 1;
        writeText(out, "old");
        startRun();
    }
    // Ending as failed discards whatever a test has left unfinished or waiting. The state is then
    // reset, or the outputs of the next test would be discarded as well.
    void TearDown() override {
        setRunFailed();
        endRun();
        setRunFailed(false);
    }
    void writeBoth() const {
        for (const std::string& name : {out, second}) {
            OutputDraft output(name);
            write(output, "new");
            output.finish();
        }
    }
};

TEST_F(OutputsOfARun, TakeTheirNamesTogether) {
    writeBoth();
    EXPECT_EQ(readText(out), "old");
    EXPECT_FALSE(fs::exists(second));
    // Until endRun the finished text waits elsewhere, and currentPath tells where. The name stays
    // taken meanwhile, so a further draft for it is refused.
    EXPECT_EQ(readText(zwutils::currentPath(second)), "new");
    expectError([&] { OutputDraft{second}; }, "second.txt", "two outputs");
    endRun();
    for (const std::string& name : {out, second}) {
        EXPECT_EQ(zwutils::currentPath(name), name);
        EXPECT_EQ(readText(name), "new");
    }
    EXPECT_THAT(files(), UnorderedElementsAre("out.txt", "second.txt"));
}

TEST_F(OutputsOfARun, LeaveAllAsItWasWhenOneFails) {
    writeBoth();
    setRunFailed();
    endRun();
    EXPECT_EQ(readText(out), "old");
    EXPECT_THAT(files(), ElementsAre("out.txt"));

    startRun();
    writeBoth();
    // A folder can't be replaced by a file, so the run fails at one of its outputs, and the other
    // must have its old contents again.
    fs::create_directory(second);
    expectError(endRun, "second.txt", "can't be written");
    EXPECT_EQ(readText(out), "old");
    EXPECT_THAT(files(), UnorderedElementsAre("out.txt", "second.txt"));
    fs::remove(second);

    zovtaq_clobpar = 0;
    // Now out is new as well, so undoing the run has to remove it instead of restoring it. What
    // the other run wrote to second.txt stays.
    fs::remove(out);
    startRun();
    writeBoth();
    writeText(second, "another's");
    expectError(endRun, "second.txt", "another run");
    EXPECT_THAT(files(), ElementsAre("second.txt"));
}

TEST_F(OutputsOfARun, MayBeWrittenByAnother) {
    OutputDraft output(out);
    // The target of this draft is itself a draft. It takes its place at once, even within a run,
    // so that the outer output can go on with the text.
    OutputDraft part(output.path());
    write(part, "new");
    part.finish();
    EXPECT_EQ(readText(output.path()), "new");
    output.finish();
    endRun();
    EXPECT_EQ(readText(out), "new");
    EXPECT_THAT(files(), ElementsAre("out.txt"));
}

TEST_F(OutputsOfARun, SpareWhatItHasRead) {
    // The comma and the blank in the folder's name, like the brackets of the list, look like the
    // syntax of file lists and selections, and must still be taken as parts of names.
    const std::string place = folder / "run, 2";
    const std::string events = place + "/events.fits", twin = place + "/twin.fits",
                      blanks = place + "/a b.fits", packed = place + "/packed.fits",
                      list = place + "/list[1]";
    fs::create_directory(place);
    // The packed file exists only with its suffix, although it is read without.
    for (const std::string& name : {events, blanks, packed + ".gz"}) writeText(name, "");
    writeText(list, events + "[EVENTS]\n");
    fs::create_symlink("events.fits", twin);
    setenv("HOME", place.c_str(), 1);
    // Each pair is an input as a user may write it and the file that can't be an output after
    // that.
    const std::pair<std::string, std::string> refused[] = {
        {events + "+1", events},
        {events, place + "/./twin.fits"},
        {"~/events.fits[EVENTS]", events},
        {blanks + "[EVENTS]", blanks},
        {blanks + "+1", blanks},
        {"~/events.fits[EVENTS],~/a b.fits[EVENTS]", blanks},
        {" " + events + " [EVENTS]", events},
        {"file://" + events, events},
        {"file://~/events.fits", events},
        {out + "," + "~/events.fits", events},
        {"@" + list, list},
        {"@" + list, events},
        {packed, packed + ".gz"},
    };
    for (const auto& [input, output] : refused) {
        startRun();
        zwutils::noteInput(input);
        expectError([&] { OutputDraft{output}; }, output, "is also an input");
        // Editing a file in place is the exception: isInput declares that the old file is read, so
        // the draft is accepted, and so is reading the file again while the draft is unfinished.
        const OutputDraft edited(output, true, zwutils::OldFile::isInput);
        zwutils::noteInput(input);
    }
    startRun();
    // An ordinary draft, in contrast, makes reading its target an error, since that would give the
    // old contents.
    const OutputDraft output(out);
    expectError([&] { zwutils::noteInput(out); }, out, "before it is complete");
}

TEST_F(OutputsOfARun, SpareWhatParametersName) {
    const std::string events = folder / "events.fits";
    // infile names events with a selection, while outfile and outtemp both name out, one of them
    // with an exclamation mark.
    writeText(folder / "tool.par", "infile,s,h,\"" + events + "[EVENTS]\",,,\"\"\noutfile,s,h,\"!" +
                                       out + "\",,,\"\"\nouttemp,s,h,\"" + out + "\",,,\"\"\n");
    setenv("PFILES", folder.path().c_str(), 1);
    char program[] = "tool";
    char* arguments[] = {program};
    ASSERT_EQ(vuq_trad_init(1, arguments), 0);
    // No parameter has been asked for yet, so the value of infile doesn't count.
    OutputDraft{events};  // an earlier run's input
    // Asking for them marks them as used, and from here on their values protect files.
    for (const char* name : {"infile", "outfile", "outtemp"}) vuq::queryText(name);
    expectError([&] { OutputDraft{out}; }, out, "the parameters outfile and outtemp");
    // Now outfile alone names out, which is what an output's own parameter may do, while events
    // has two names.
    vuq_trad_set_string("outtemp", events.c_str());
    OutputDraft{out};
    expectError([&] { checkOutput(events); }, events, "the parameters infile and outtemp");
    // Leaves infile as the only one to name events, and a parameter for reading can't be the
    // output's own.
    vuq_trad_set_string("outtemp", "");
    expectError([&] { checkOutput(events); }, events, "the parameter infile");
    // All three are empty now, but a message lists just those with "file" in their names that suit
    // its direction: infile for an input and outfile for an output.
    for (const char* name : {"infile", "outfile"}) vuq_trad_set_string(name, "");
    expectError([&] { zwutils::requireInputName(" "); }, "no name", "name: infile is empty");
    expectError([&] { checkOutput("!"); }, "no name", "name: outfile is empty");
    vuq_trad_close(0);
}

}  // namespace
