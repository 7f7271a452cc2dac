/*
 * Edits small files through EditedCopy and checks what is left in the folder afterwards. A keyword
 * EDITED, written into the copy, tells whether a file is the edited one or still as it was. The
 * tests go through complete and incomplete edits, the debug mode, an output that appears during
 * the run and names that must be refused.
 */
#include "editedcopy.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "libzwutils_2.7/outputs.h"
#include "qorlog.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using editedcopy::EditedCopy;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct EditedCopies : testing::Test {
    EditedCopies() {
        // CFITSIO would take brackets in a name as its extended syntax; the first name checks that
        // such a file is still found as it stands.
        for (const char* name : {"in [1].fits", "old.fits"})
            writeFits(folder / name, {FitsTable("ROWS", {{"A", "1J"}}).row({1})});
        qorfits::setClobber(true);
        qorfits::setHistory(false);
    }

    void edit(const std::string& output, bool isComplete) const {
        // An incomplete edit leaves the failure mark set, and that would spoil the next edit in
        // the same process.
        zwutils::setRunFailed(false);
        EditedCopy copy(folder / "in [1].fits", folder / output);
        qorfits::move(copy.file(), "ROWS");
        qorfits::writeKeyValLLong(copy.file(), "EDITED", 1, "");
        copy.finish(isComplete);
    }
    bool isEdited(const std::string& name) const {
        return readKey(folder / name, "ROWS", "EDITED").has_value();
    }
    bool exists(const std::string& name) const { return std::filesystem::exists(folder / name); }

    ScratchFolder folder;
};

TEST_F(EditedCopies, OnlyACompleteOneReplacesTheOutput) {
    edit("old.fits", false);
    EXPECT_FALSE(isEdited("old.fits"));
    edit("old.fits", true);
    EXPECT_TRUE(isEdited("old.fits"));
    EXPECT_FALSE(exists("old.fits.tmp"));
    EXPECT_FALSE(isEdited("in [1].fits"));
    // Output and input are the same file here, which clobber permits.
    edit("in [1].fits", true);
    EXPECT_TRUE(isEdited("in [1].fits"));
}

TEST_F(EditedCopies, AnIncompleteOneStaysInDebugMode) {
    qorlog::set_debug(true);
    // A link stands where the debug copy will go. It must be replaced itself; writing through it
    // would change old.fits.
    std::filesystem::create_symlink("old.fits", folder / "new.fits.tmp");
    edit("new.fits", false);
    EXPECT_FALSE(exists("new.fits"));
    EXPECT_TRUE(isEdited("new.fits.tmp"));
    EXPECT_FALSE(isEdited("old.fits")) << "the user hasn't named the link";
    zwutils::startRun();
    // The same name is now an input of the run, so the debug copy may no longer replace it.
    zwutils::noteInput(folder / "new.fits.tmp");
    EXPECT_THROW(edit("new.fits", false), std::runtime_error) << "would replace an input";
    zwutils::endRun();
    qorlog::set_debug(false);
}

TEST_F(EditedCopies, LeavesWhatAnotherRunHasMadeMeanwhile) {
    qorfits::setClobber(false);
    EditedCopy copy(folder / "in [1].fits", folder / "new.fits");
    // Takes the output's name after the constructor has found it free, so it is finish that must
    // refuse.
    writeText(folder / "new.fits", "another run's");
    EXPECT_THROW(copy.finish(true), std::runtime_error);
    EXPECT_EQ(readText(folder / "new.fits"), "another run's");
    EXPECT_FALSE(exists("new.fits.tmp"));
}

TEST_F(EditedCopies, NeverTakesThePlaceOfAnotherFile) {
    const std::string in = folder / "in [1].fits", old = folder / "old.fits";
    const struct {
        const char* what;
        bool clobber;
        std::string input, output;
        const char* message;
    } cases[] = {
        {"an old output", false, in, old, "already exists, and clobber is disabled"},
        {"the input", false, in, "!" + in, "they refer to the same file"},
        {"the input, of which a part is read", true, in + "[ROWS][A > 0]", in,
         "can't be read before it is complete"},
        {"a folder", true, in, folder.path(), "exists and is not a file"},
        {"nothing", true, folder / "none.fits", old, "none.fits cannot be found"},
    };
    for (const auto& [what, clobber, input, output, message] : cases) {
        qorfits::setClobber(clobber);
        try {
            EditedCopy copy(input, output);
            ADD_FAILURE() << what;
        } catch (const std::runtime_error& error) {
            EXPECT_THAT(error.what(), HasSubstr(message)) << what;
        }
    }
    // old.fits still has its single row with 1, so no case has replaced it.
    EXPECT_THAT(readColumn(old, "ROWS", "A"), ElementsAre(1));
}

}  // namespace
