/*
 * Runs the search for an instrument against configuration files in a scratch folder, and the word
 * routines against plain strings. The fixture writes a file and points QUIRNCONFIG to it; find
 * then calls rcnfig_ and collects status, paths and output. Environment variables outlast a test
 * in the same process, so each test that searches sets what it needs itself.
 */
#include "quirnconfig/quirnconfig.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "testing/calibrationdatabase.h"
#include "testing/scratchfolder.h"

using std::string;
using testing::HasSubstr;

namespace {

struct Found {
    int status = -9;
    string index, folder, output;
};

// For blanks alone find_last_not_of gives npos, and adding 1 wraps to 0, so the result is empty.
string trimmed(const string& text) { return text.substr(0, text.find_last_not_of(' ') + 1); }

// Takes the names by value because rcnfig_ changes them to upper case in place.
Found find(string telescope, string instrument, int chatter = 1, int room = 200) {
    Found found;
    // Question marks aren't trimmed, so any part of a buffer that isn't written or padded shows up
    // in the comparison.
    string index(room, '?'), folder(200, '?');
    testing::internal::CaptureStdout();
    rcnfig_(telescope.data(), instrument.data(), &chatter, index.data(), folder.data(),
            &found.status, static_cast<int>(telescope.size()), static_cast<int>(instrument.size()),
            room, 200);
    found.output = testing::internal::GetCapturedStdout();
    found.index = trimmed(index);
    found.folder = trimmed(folder);
    return found;
}

class QuirnConfig : public testing::Test {
protected:
    void configure(const string& text) {
        writeText(folder / "config", text);
        setenv("QUIRNCONFIG", (folder / "config").c_str(), 1);
    }
    const ScratchFolder folder;
};

}  // namespace

TEST_F(QuirnConfig, NamesTheIndexOfTheDatabase) {
    for (const auto& [name, value] :
         writeCalibrationDatabase(folder.path(), {{"gain.fits", "QORVAN", "ZRP", "GAIN"}}))
        setenv(name.c_str(), value.c_str(), 1);
    // Lower case and trailing blanks, as a caller with fixed-length text might pass them, must
    // still match.
    const Found found = find("qorvan  ", "zrp ");
    EXPECT_EQ(found.status, 0) << found.output;
    EXPECT_EQ(readText(found.index).substr(0, 6), "SIMPLE");
    EXPECT_TRUE(std::filesystem::equivalent(found.folder, folder.path())) << found.folder;
}

TEST_F(QuirnConfig, TakesTheFirstLineForAnInstrument) {
    setenv("QUIRNTOP", "/data", 1);
    configure(
        "# comment\n\nTEL OTHER D a o.fits D b\ntel\tINS QUIRNTOP a/b One.fits disk c more\n"
        "TEL INS D d two.fits D e\nTEL BAD D a o.fits D\n");
    const Found found = find("TEL", "ins");
    EXPECT_EQ(found.status, 0);
    EXPECT_EQ(found.index, "/data/a/b/One.fits");
    EXPECT_EQ(found.folder, "/disk/c");
    // The path /data/a/b/One.fits has 18 characters, one more than the room.
    EXPECT_EQ(find("TEL", "INS", 1, 17).status, 40);
    // The message about the token has level 5, so the default chatter of 1 wouldn't show it.
    const Found bad = find("TEL", "BAD", 5);
    EXPECT_EQ(bad.status, 30);
    EXPECT_THAT(bad.output, HasSubstr("Offending token number is    7"));
    EXPECT_THAT(bad.output, HasSubstr("offending line:    6"));
}

TEST_F(QuirnConfig, FailuresAreReported) {
    configure("TEL INS D a o.fits D b\n");
    const Found unknown = find("TEL", "OTHER");
    // The name from the last line read stays in index when the search fails, while folder was
    // blanked at the start.
    EXPECT_EQ(unknown.status, 50);
    EXPECT_EQ(unknown.index, "o.fits");
    EXPECT_EQ(unknown.folder, "");
    EXPECT_THAT(unknown.output, HasSubstr("Unable to find a valid entry for the TEL OTHER"));
    setenv("QUIRNCONFIG", (folder / "missing").c_str(), 1);
    EXPECT_EQ(find("TEL", "INS").status, 20);
    unsetenv("QUIRNCONFIG");
    EXPECT_EQ(find("TEL", "INS").status, 10);
}

TEST(QuirnConfigWords, NeedABlankBehindThem) {
    // There is no room for terminators, so a word is compared by its four characters; "longer" is
    // cut to fit.
    char words[7][4];
    int status = -1;
    const auto split = [&](const string& line) {
        pcnfgl_(line.data(), words[0], words[1], words[2], words[3], words[4], words[5], words[6],
                &status, static_cast<int>(line.size()), 4, 4, 4, 4, 4, 4, 4);
        return status;
    };
    EXPECT_EQ(split("a b\tc d e f longer "), 0);
    EXPECT_EQ(string(words[6], 4), "long");
    EXPECT_EQ(split("a b c d e f g"), 7);
    EXPECT_EQ(split("   "), 1);
    // From the blank at 2 the next word starts at 5 and ends at 6. With a length of 6 the blank
    // behind it is out of view, so the end is 0.
    int position = 2, end = -1;
    const int all = 7, shorter = 6;
    nxtwrd_("a \t bc ", &position, &all, 7);
    endwrd_("a \t bc ", &position, &end, &all, 7);
    EXPECT_EQ(std::pair(position, end), std::pair(5, 6));
    endwrd_("a \t bc ", &position, &end, &shorter, 7);
    EXPECT_EQ(end, 0);
}
