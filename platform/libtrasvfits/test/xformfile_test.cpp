/*
 * Writes a COMBOXFORM to a FITS file and reads its columns back, to check the stored values and
 * the rule for replacing an existing file.
 */
#include "xformfile.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;

TEST(XformFile, HoldsTheTransformAndReplacesOnlyWhatItMay) {
    const ScratchFolder folder;
    const std::string path = folder / "xform.fits";
    COMBOXFORM* combo = allocateComboXform();
    *combo->linear = {{{0, -2}, {0.5, 1}}, 10, 20};
    EXPECT_EQ(writeComboXform(combo, path.c_str()), 0);
    // The changed shift shows which write reached the file: 10 must survive the refused one, and
    // 30 appears once the path starts with an exclamation mark.
    combo->linear->xshift = 30;
    EXPECT_NE(writeComboXform(combo, path.c_str()), 0);
    EXPECT_THAT(readColumn(path, "COMBOXFORM", "ROT"), ElementsAre(0, -2, 0.5, 1));
    EXPECT_THAT(readColumn(path, "COMBOXFORM", "SHIFT"), ElementsAre(10, 20));
    EXPECT_EQ(writeComboXform(combo, ("!" + path).c_str()), 0);
    EXPECT_THAT(readColumn(path, "COMBOXFORM", "SHIFT"), ElementsAre(30, 20));
    destroyComboXform(combo);
}
