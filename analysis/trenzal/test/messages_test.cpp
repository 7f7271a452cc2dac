/*
 * Pins the exact results of the helpers for messages, line breaking, bytes, file copies, file
 * names and text lists. Tests with the fixture Messages start with the tool name task and chat
 * level 4, which outlast a single call. Functions that change their text in place mostly run
 * through changed, and tests that need files work in a ScratchFolder of their own.
 */
#include "reports/messages.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "testing/captured.h"
#include "testing/commalocale.h"
#include "testing/scratchfolder.h"
#include "trenzal/foldersearch.h"
#include "trenzal/texts.h"
#include "vmqmisc/bytes.h"
#include "vmqmisc/filenames.h"
#include "vmqmisc/texts.h"
#include "zwio.h"
#include "zwutils.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::ExitedWithCode;

namespace {

// GoogleTest builds a new fixture for each test, so a test may change the tool name or level; the
// next one with this fixture starts from these again.
struct Messages : testing::Test {
    Messages() {
        set_toolname("task");
        zovtaq_chatpar = 4;
    }
    ~Messages() override { zovtaq_chatpar = -1; }
};

std::vector<std::string> linesOf(const std::string& text, int width) {
    char** lines = nullptr;
    const int count = SplitLines(text.c_str(), width, &lines);
    return {lines, lines + count};
}

/// What a function does with a copy of the text, with room behind it.
template <typename Change>
std::string changed(const std::string& text, Change change) {
    // The initialiser zeroes the whole buffer, and copy stops at 99 characters without writing an
    // end, so the text is terminated.
    char buffer[100] = "";
    text.copy(buffer, sizeof buffer - 1);
    change(buffer);
    return buffer;
}

}  // namespace

TEST_F(Messages, NameToolAndRoutine) {
    EXPECT_EQ(outputOf([] { Error("Read", "no row #%u", 7U); }), "task: Error: Read: no row #7\n");
    EXPECT_EQ(outputOf([] { Error(nullptr, "no row"); }), "task: Error: no row\n");
    EXPECT_EQ(outputOf([] { Error("Read", "%s", std::string(2000, 'x').c_str()); }).size(), 1023U);
    set_toolname("");
    EXPECT_EQ(outputOf([] { Error("Read", "no row"); }), "Read: Error: no row\n");
}

TEST_F(Messages, AppearByTheirLevel) {
    EXPECT_EQ(outputOf([] {
                  SetVerboseLevel(0);
                  Info(1, "one");
                  Info(0, "zero");
              }),
              "zero");
    EXPECT_THAT(outputOf([] { SetVerboseLevel(-1); }),
                testing::HasSubstr("Illegal verbosity level"));
    const std::string text = std::string(79, 'a') + " bb " + std::string(30, 'c');
    EXPECT_EQ(outputOf([&] { Infolines(2, "%s", text.c_str()); }),
              std::string(79, 'a') + "\nbb " + std::string(30, 'c'));
}

TEST_F(Messages, BreakLinesAtBlanks) {
    EXPECT_THAT(linesOf("", 71), ElementsAre(""));
    EXPECT_THAT(linesOf("one two three", 8), ElementsAre("one", "two", "three"));
    EXPECT_THAT(linesOf("one twoandmore", 8), ElementsAre("one", "twoandm", "ore"));
    // At 70 letters a line the text needs 29 lines; the list ends at 20 and the message tells so.
    EXPECT_EQ(errorsOf([] { EXPECT_EQ(linesOf(std::string(2000, 'x'), 71).size(), 20U); }),
              "SplitLines: MAX_LINES exceeded - no reason to worry\n");
    EXPECT_EQ(linesOf("wide", 102).size(), 0U);
}

TEST(ProgramEnd, TellsItsReason) {
    // EXPECT_EXIT runs the call in a child process, so the exit doesn't end the tests.
    EXPECT_EXIT(PrgExit(3), ExitedWithCode(3), "reason: memory allocation routine failure");
    EXPECT_EXIT(PrgExit(12), ExitedWithCode(12), "reason: unknown");
    EXPECT_EXIT(PrgExit(0), ExitedWithCode(0), "^$");
}

TEST(Bytes, AreReadAndWritten) {
    unsigned char bytes[8];
    // 258 is 0x0102, written with the high byte first; of 65793, 0x10101, the low 16 bits remain.
    PutWord(258, bytes);
    PutHalfWord(65793, bytes + 4);
    EXPECT_THAT(std::vector(bytes, bytes + 6), ElementsAre(0, 0, 1, 2, 1, 1));
    PutDoubleWord(bytes, 1);
    EXPECT_THAT(bytes, ElementsAre(0x3F, 0xF0, 0, 0, 0, 0, 0, 0));
    const unsigned char source[] = {1, 2, 200, 100};
    std::uint16_t halves[2];
    // Reading takes the low byte first: 1, 2 give 513 and 200, 100 give 200 + 25600 = 25800. The
    // sum is returned.
    EXPECT_EQ(GetHalfWords(halves, source, 2), 513U + 25800U);
    EXPECT_EQ(halves[0], 513);
    EXPECT_EQ(GetBytes(bytes, source + 2, 2), 300U);
    // 18 * 65536 + 69 * 256 = 1197312: of 837, 0x345, just the low byte 0x45 counts.
    EXPECT_EQ(I3toI4(18, 837), 1197312U);
}

TEST_F(Messages, CopiesWholeFiles) {
    const ScratchFolder folder;
    const std::string from = folder / "from", to = folder / "to";
    const std::string text(10000, 'x');
    writeText(from, text);
    EXPECT_EQ(CopyFile(from.c_str(), to.c_str()), 0);
    EXPECT_EQ(readText(to), text);
    // A file copied onto itself must be refused before the target is opened for writing, which
    // would empty it.
    EXPECT_EQ(CopyFile(from.c_str(), from.c_str()), 1);
    EXPECT_EQ(readText(from), text);
    EXPECT_EQ(CopyFile((folder / "none").c_str(), to.c_str()), 1);
    EXPECT_EQ(readText(to), text);
    writeText(from, "");
    EXPECT_EQ(CopyFile(from.c_str(), to.c_str()), 0);
    EXPECT_EQ(readText(to), "");
}

TEST_F(Messages, ReadsNamesAndVersionsFromFiles) {
    const ScratchFolder folder;
    writeText(folder / "list", "a.evt\n  b.evt\n");
    // The names replace the argument in place, so it needs room for them; the zeros end the text
    // that copy leaves open.
    std::vector<char> argument(32768);
    ("@" + (folder / "list")).copy(argument.data(), argument.size());
    ReadInFileNamesFile(argument.data());
    EXPECT_STREQ(argument.data(), "a.evt b.evt");

    char version[32];
    std::filesystem::create_directory(folder / "syspfiles");
    writeText(folder / "syspfiles/quvels.par",
              "mode,s,h,\"ql\"\nversion,s,h,\"6.19\",,,\"version\"\n");
    setenv("ZEMPSOFT", folder.path().c_str(), 1);
    GetQUVELSVersion(version);
    EXPECT_STREQ(version, "zempdas_6.19");
    // The buffer still holds the earlier version, so this shows that a failure empties it.
    setenv("ZEMPSOFT", "/none", 1);
    GetQUVELSVersion(version);
    EXPECT_STREQ(version, "");
    // The environment belongs to the process and would reach later tests.
    unsetenv("ZEMPSOFT");
}

TEST(FileNames, AreTakenApart) {
    const struct {
        std::string name, stem, extension, folder, file, derived;
    } cases[] = {
        {"ab1.evt.gz", "ab1.evt", "gz", "", "ab1.evt.gz", "ab1_cl.evt"},
        {"/d/ab1.evt", "/d/ab1", "evt", "/d/", "ab1.evt", "/d/ab1_cl.evt"},
        {"events", "events", "", "", "events", "events_cl."},
        {"a.b/c", "a", "b/c", "a.b/", "c", "a_cl.b/c"},
        {"x.gz", "x", "gz", "", "x.gz", "x_cl."},
    };
    // The last dot decides even when it stands in a folder's name, as in a.b/c. DeriveFileName
    // drops a gz first, then puts _cl before the dot, which it adds when there is none.
    for (const auto& [name, stem, extension, folder, file, derived] : cases) {
        char buffer[100], folderFound[100];
        EXPECT_EQ(changed(name, StripExtension), stem);
        EXPECT_EQ(GetFilenameExtension(name.c_str(), nullptr), extension);
        EXPECT_EQ(SplitFilePath(name.c_str(), folderFound, nullptr), file);
        EXPECT_EQ(folderFound, folder);
        EXPECT_EQ(DeriveFileName(name.c_str(), buffer, "_cl"), derived);
    }
    EXPECT_STREQ(GetExtFilenameExt("a_b_c.d", nullptr), "c.d");
}

TEST(FileNames, AreSearchedInFolders) {
    const ScratchFolder folder;
    std::filesystem::create_directory(folder / "two");
    writeText(folder / "two/a.fits", "");
    char found[200] = "";
    // Colons and semicolons both separate folders, with blanks around them allowed; the folder one
    // doesn't exist and is passed over.
    const std::string list = (folder / "one") + ":" + (folder / "two") + " ; /three";
    EXPECT_EQ(FileExistsOnPath("a.fits", list.c_str(), found), 1);
    EXPECT_EQ(found, (folder / "two") + "/");
    // A name with its own path is found without the list, and the folder becomes empty.
    EXPECT_EQ(FileExistsOnPath((folder / "two/a.fits").c_str(), "", found), 1);
    EXPECT_STREQ(found, "");
    EXPECT_EQ(FileExistsOnPath("b.fits", list.c_str(), found), 0);
    EXPECT_EQ(changed("/d", CheckPathName), "/d/");
    // A slash here would turn the empty path into the root folder.
    EXPECT_EQ(changed("", CheckPathName), "");
}

TEST(Texts, ChangeTheirLetters) {
    // The first letter decides for all: a small one makes them capital, a capital one small.
    EXPECT_EQ(changed("12abC", ChangeCase), "12ABC");
    EXPECT_EQ(changed("Abc", ChangeCase), "abc");
    EXPECT_EQ(changed("a b \t\n", StrRed), "a b");
    EXPECT_EQ(changed("  ", StrRed), "");
}

TEST(Texts, AreFoundInLists) {
    const char* const list[] = {"ab", "ABC", "abc", nullptr};
    EXPECT_EQ(StrVecMatch("abc", list, 0), 2);
    // 2 limits the search to ab and ABC; 0 goes on to the closing nullptr.
    EXPECT_EQ(StrVecMatch("abc", list, 2), -1);
    EXPECT_EQ(StrVecMatchI("abc", list, 0), 1);
    EXPECT_EQ(StrVecMatch("none", list, 0), -1);
    EXPECT_EQ(stricmp("Abc", "aBC"), 0);
    EXPECT_LT(stricmp("abc", "ABD"), 0);
    const int numbers[] = {5, 7};
    EXPECT_EQ(UVecMatch(7, numbers, 2), 1);
    EXPECT_EQ(UVecMatch(8, numbers, 2), -1);
}

TEST(Texts, TellNumbers) {
    // With a comma as the locale's decimal sign the texts must still show points.
    const CommaLocale callersLocale;
    EXPECT_STREQ(Unsigned2DecHex((1 << 16) + 10, nullptr), "0001.000A");
    // The fraction is told in 65536ths: 0.5 is 32768, 0x8000.
    EXPECT_STREQ(Double2DecHex(1.5, nullptr), "0001.8000");
    const struct {
        double value;
        const char* text;
    } cases[] = {
        {2, "2.0"}, {0.1, "0.1"}, {1e20, "1E+20"}, {1e14, "100000000000000.0"}, {INFINITY, "INF"}};
    char buffer[40];
    for (const auto& [value, text] : cases) EXPECT_STREQ(FormatDouble(buffer, value), text);
}
