/*
 * Checks the streams, the text functions, the handles and the environment cache through their
 * public calls. ZWIO_init changes descriptors and variables of the whole process, so each of its
 * cases runs in a forked child whose standard streams go to scratch files, which the parent
 * compares after the child has ended. The other output tests put zovout and zoverr on one scratch
 * file and read it back.
 */
#include "zwio.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <gmock/gmock.h>
#include <map>

#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Matcher;

namespace {

void redirect(int descriptor, const std::string& path) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
    dup2(file, descriptor);
    close(file);
}

/// What a tool started in the given environment does: one word on each stream.
[[noreturn]] void writeOnAllStreams(const std::map<std::string, std::string>& settings) {
    // Without a controlling terminal /dev/tty can't be opened, so the cases don't depend on where
    // the tests are started.
    setsid();  // leaves the terminal
    // Settings inherited from the test run would otherwise mix with those of the case.
    for (const char* name : {"ZOVTAQOUTPUT", "ZOVTAQERROR", "ZOVTAQPROMPT", "ZOVTAQNOQUERY"})
        unsetenv(name);
    for (const auto& [name, value] : settings) setenv(name.c_str(), value.c_str(), 1);
    const int status = ZWIO_init();
    // Stands for the first data file of a tool. It would get descriptor 2 if the redirection had
    // left that closed, and status 99 tells this apart from the 0 and 1 below.
    std::FILE* dataFile = std::fopen("/dev/null", "r");
    if (fileno(dataFile) <= STDERR_FILENO) _exit(99);
    zovtaq_printf("output ");
    // Flushing after each word keeps the words in call order where streams share a file.
    std::fflush(zovout);
    std::fputs("error ", zoverr);
    std::fflush(zoverr);
    qmb_printf("prompt ");
    std::fflush(nullptr);
    // Leaves without the exit handlers inherited from the test program. Error numbers vary, so any
    // failure becomes 1.
    _exit(status != 0);
}

}  // namespace

TEST(Streams, GoWhereTheEnvironmentSays) {
    const Matcher<std::string> nothing = IsEmpty();
    // FILE stands for a path in the scratch folder. With output on FILE and errors on "stdout",
    // both words land in the file, since "stdout" means zovout by then.
    const struct {
        std::map<std::string, std::string> settings;
        Matcher<std::string> out, err, file;
        int status;
    } cases[] = {
        {{{"ZOVTAQNOQUERY", ""}}, "output ", "error ", nothing, 0},
        {{{"ZOVTAQNOQUERY", "1"}, {"ZOVTAQPROMPT", "stdout"}}, "output ", "error ", nothing, 0},
        {{{"ZOVTAQPROMPT", "stdout"}}, "output prompt ", "error ", nothing, 0},
        {{{"ZOVTAQPROMPT", "FILE"}}, "output ", "error ", "prompt ", 0},
        {{{"ZOVTAQPROMPT", "stderr"}, {"ZOVTAQOUTPUT", "null"}},
         nothing,
         "error prompt ",
         nothing,
         0},
        {{{"ZOVTAQPROMPT", "null"}, {"ZOVTAQOUTPUT", "FILE"}, {"ZOVTAQERROR", "stdout"}},
         nothing,
         nothing,
         "output error ",
         0},
        {{{"ZOVTAQPROMPT", "null"}, {"ZOVTAQERROR", "FILE"}}, "output ", nothing, "error ", 0},
        // Without a terminal for the prompts the other settings hold all the same.
        {{{"ZOVTAQOUTPUT", "STDERR"}},
         "Unable to redirect prompts to the /dev/tty (at zovtaq_stdio:152)\n"
         "Without a terminal, set ZOVTAQNOQUERY=1 and give all parameters as name=value\n",
         "output error ",
         nothing,
         1},
        {{{"ZOVTAQOUTPUT", "/absent/log"}},
         "Unable to redirect stdout to the location given by the environment variable:\n"
         "\tZOVTAQOUTPUT == /absent/log (at zovtaq_stdio:113)\n",
         "error prompt ",
         nothing,
         1},
        {{{"ZOVTAQERROR", "/absent/log"}},
         AllOf(HasSubstr("\tZOVTAQERROR == /absent/log (at zovtaq_stdio:84)\n"),
               EndsWith("output error ")),
         "prompt ",
         nothing,
         1},
    };
    // Copies each case, because the placeholder in its settings is replaced below.
    for (auto [settings, out, err, file, status] : cases) {
        const ScratchFolder folder;
        // Exists in every case, so that its content can also be compared where nothing is written
        // to it.
        writeText(folder / "file", "");
        std::string description;
        for (auto& [name, value] : settings) {
            // Taken before the replacement, so a failure message shows FILE and not a scratch
            // path.
            description += name + "=" + value + " ";
            if (value == "FILE") value = folder / "file";
        }
        const pid_t child = fork();
        if (child == 0) {
            redirect(STDOUT_FILENO, folder / "out");
            redirect(STDERR_FILENO, folder / "err");
            writeOnAllStreams(settings);
        }
        int result = 0;
        waitpid(child, &result, 0);
        EXPECT_EQ(WEXITSTATUS(result), status) << description;
        EXPECT_THAT(readText(folder / "out"), out) << description;
        EXPECT_THAT(readText(folder / "err"), err) << description;
        EXPECT_THAT(readText(folder / "file"), file) << description;
    }
}

class OutputToFile : public testing::Test {
protected:
    // Both variables share one stream, so the file shows their texts in call order and is closed
    // only once.
    OutputToFile() { zovout = zoverr = std::fopen((folder / "out").c_str(), "w"); }
    ~OutputToFile() override {
        // A test that closes zw_out may leave zovout on the null stream, which later tests still
        // need.
        if (zovout != zovnullstream) std::fclose(zovout);
        zovout = stdout;
        zoverr = stderr;
        zovtaq_chatpar = 0;
    }
    std::string written() const {
        std::fflush(zovout);
        return readText(folder / "out");
    }
    // As a member it exists before the constructor's body opens the file, and outlasts the
    // destructor's body, which closes it.
    const ScratchFolder folder;
};

TEST_F(OutputToFile, ChatterFiltersMessages) {
    zovtaq_chatpar = 1;
    EXPECT_EQ(zovtaq_chat(2, "%d rows\n", 7), 0);
    // The 7 is the length of "8 rows" with its newline.
    EXPECT_EQ(zovtaq_chat(1, "%d rows\n", 8), 7);
    zovtaq_chatpar = -1;
    // This message goes to stderr itself, not to zoverr, so it doesn't show up in the fixture's
    // file.
    testing::internal::CaptureStderr();
    EXPECT_EQ(zovtaq_chat(0, "lost"), 1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Error: zovtaq_chat(): no chatter parameter present\n");
    EXPECT_EQ(written(), "8 rows\n");
}

TEST_F(OutputToFile, PaddedTextsLoseTheirPadding) {
    const int level = 0;
    // The percent sign must come out as plain text: the passed text is an argument of a format,
    // never the format.
    zwecho_("100 %s   ", 9);
    // Blanks alone make an empty line, whereas the four zero bytes below write nothing at all.
    zwecho_("    ", 4);
    // The text ends at the zero byte, although the length of 9 reaches past it.
    zwerr_("ends\0here", 9);
    zwecho_("\0\0\0\0", 4);
    const std::string longText(100, 'x');
    zwchat_(&level, longText.c_str(), 100);
    EXPECT_EQ(written(), "100 %s\n\nends\n" + longText + "\n");
}

TEST_F(OutputToFile, HandlesFollowTheStreamsAndRefuseOthers) {
    EXPECT_GE(ZW_puts("one"), 0);
    ZW_printf(" %s", "two");
    EXPECT_EQ(written(), "one two");

    ZW_FILE* file = ZW_fopen((folder / "data").c_str(), "w+");
    ASSERT_TRUE(file);
    EXPECT_EQ(ZW_fwrite("line\n", 1, 5, file), 5U);
    ZW_rewind(file);
    char line[8];
    EXPECT_STREQ(ZW_fgets(line, sizeof line, file), "line\n");
    // The old handle is gone after this call, so the variable has to take the new one.
    file = ZW_freopen((folder / "data").c_str(), "r", file);
    ASSERT_TRUE(file);
    EXPECT_EQ(ZW_fgetc(file), 'l');
    EXPECT_EQ(ZW_fclose(file), 0);
    EXPECT_FALSE(ZW_fopen((folder / "absent").c_str(), "r"));

    // The stream is a usable one; the nonzero second member alone makes the calls refuse the
    // handle.
    ZW_FILE foreign{&zovout, 1};
    EXPECT_EQ(ZW_fputs("text", &foreign), -1);
    EXPECT_EQ(ZW_fputs("text", nullptr), -1);
    EXPECT_EQ(ZW_fread(line, 1, 1, &foreign), 0U);

    EXPECT_EQ(ZW_fclose(zw_out), 0);
    EXPECT_EQ(ZW_fputs("text", zw_out), -1);
    // The variable must still hold a stream that can be written to after its handle was closed.
    zovtaq_printf("lost, not written on a closed stream");
    EXPECT_EQ(readText(folder / "out"), "one two");
}

TEST(Handles, ReadingByFormatAborts) {
    int value = 0;
    EXPECT_DEATH(ZW_sscanf("1", "%d", &value),
                 "ZW_sscanf not yet implemented.\nzovtaq_stdio: ZW_sscanf");
}

TEST(Environment, ValuesAreKeptUntilReplaced) {
    setenv("ZWIO_TEST", "first", 1);
    char* value = ZW_getenv("ZWIO_TEST");
    EXPECT_STREQ(value, "first");
    setenv("ZWIO_TEST", "second", 1);
    // The same pointer comes back, so texts handed out earlier stay valid when the environment
    // changes.
    EXPECT_EQ(ZW_getenv("ZWIO_TEST"), value);
    // The new value is the library's own text here, which must survive being replaced by itself.
    EXPECT_STREQ(ZW_setenv("ZWIO_TEST", value), "first");
    ZW_setenv("ZWIO_TEST", "third");
    EXPECT_STREQ(ZW_getenv("ZWIO_TEST"), "third");
    EXPECT_STREQ(std::getenv("ZWIO_TEST"), "second");
    EXPECT_FALSE(ZW_setenv("ZWIO_TEST", nullptr));
    EXPECT_STREQ(ZW_getenv("ZWIO_TEST"), "second");

    EXPECT_FALSE(ZW_getenv("ZWIO_UNSET"));
    // An unset variable isn't remembered as such, so a later value is still seen.
    setenv("ZWIO_UNSET", "now", 1);
    EXPECT_STREQ(ZW_getenv("ZWIO_UNSET"), "now");
    EXPECT_FALSE(ZW_getenv(nullptr));
}
