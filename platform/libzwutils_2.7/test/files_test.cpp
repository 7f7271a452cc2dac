/*
 * Tests the checks of file names before files are opened, replaced or read. The first test shows
 * when zovtaq_clobberfile removes an old file, the second what ZWfile_check accepts for an access
 * mode, and the last that openInput refuses a home folder it can't find.
 */
#include <filesystem>
#include <gmock/gmock.h>

#include "inputnames.h"
#include "testing/scratchfolder.h"
#include "zwutils.h"

TEST(OutputFile, IsRemovedOnlyWhereAllowed) {
    const ScratchFolder folder;
    const std::string path = folder / "out.fits";
    const struct {
        const char* what;
        std::string prefix;
        int clobber;
        bool removed;
    } cases[] = {
        {"no permission", "", 0, false},
        {"clobber", "", 1, true},
        {"a leading exclamation mark", "!", 0, true},
    };
    for (const auto& [what, prefix, clobber, removed] : cases) {
        writeText(path, "old");
        // The permission is a global that earlier cases have changed, so each case sets it, after
        // writing the file anew.
        zovtaq_clobpar = clobber;
        EXPECT_EQ(zovtaq_clobberfile((prefix + path).c_str()) == 0, removed) << what;
        EXPECT_EQ(std::filesystem::exists(path), !removed) << what;
    }
    // With nothing to remove the call succeeds.
    zovtaq_clobpar = 1;
    EXPECT_EQ(zovtaq_clobberfile((folder / "absent").c_str()), 0);
    EXPECT_NE(zovtaq_clobberfile(folder.path().c_str()), 0) << "a folder is no output file";
    std::filesystem::create_symlink("/dev/null", folder / "device");
    EXPECT_NE(zovtaq_clobberfile((folder / "device").c_str()), 0);
    // exists follows the link, so this would fail if either the link or the device were gone.
    EXPECT_TRUE(std::filesystem::exists(folder / "device"));
}

// Brackets can belong to a name or select a part of the file: in map [2].fits[EVENTS] only the
// last pair is a selection. A file to write needn't exist, but its folder must.
TEST(FileCheck, KnowsWhatMayBeUsed) {
    const ScratchFolder folder;
    writeText(folder / "events.fits", "");
    writeText(folder / "map [2].fits", "");
    const struct {
        std::string name;
        char access[3];
        bool usable;
    } cases[] = {
        {folder / "events.fits", "r", true},
        {folder / "events.fits[EVENTS][PI > 30]", "r", true},
        {folder / "map [2].fits[EVENTS]", "r", true},
        {folder / "absent.fits", "r", false},
        {"~nobody of this name/events.fits", "r", false},
        {"!" + (folder / "new.fits"), "w", true},
        {folder / "absent/new.fits", "w", false},
        {"@" + (folder / "events.fits"), "re", true},
    };
    // Copies each case, which gives the call character buffers that it may change.
    for (auto [name, access, usable] : cases)
        EXPECT_EQ(ZWfile_check(name.data(), access) == 0, usable) << name << " for " << access;
}

TEST(OpenInput, RefusesAnUnknownHome) {
    fitsfile* file = nullptr;
    int status = 0;
    EXPECT_EQ(zwutils::openInput("~nobody of this name/events.fits", &file, &status),
              FILE_NOT_OPENED);
}
