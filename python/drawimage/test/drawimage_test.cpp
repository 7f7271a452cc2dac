/*
 * Runs drawimage.py on a small image with different second arguments and checks which file the
 * picture lands in, and that an image named there keeps its bytes.
 */
#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

// As with *.img.
TEST(DrawImage, ASecondImageDoesNotBecomeThePictureOfTheFirst) {
    const ScratchFolder folder;
    const auto image = [&](const std::string& name) {
        writeFits(folder / name, {FitsTable::image("", {{1, 2}, {3, 4}})});
        return readText(folder / name);
    };
    image("first.img");
    const std::string second = image("second.img");
    const struct {
        const char *name, *picture;
    } cases[] = {{"second.img", "second.img.png"}, {"!a.png", "a.png"}, {"B.PNG", "B.PNG"}};
    for (const auto& [name, picture] : cases) {
        const ProgramResult result = runProgram("drawimage.py", folder.path(), {"first.img", name});
        EXPECT_EQ(result.status, 0) << result.err;
        // A PNG file begins with the byte 0x89 and then these three letters, so the comparison
        // starts at index 1.
        EXPECT_EQ(readText(folder / picture).substr(1, 3), "PNG") << name;
    }
    EXPECT_EQ(readText(folder / "second.img"), second);
}
