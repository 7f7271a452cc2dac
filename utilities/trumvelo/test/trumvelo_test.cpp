/*
 * Runs the program for layout 2 and checks that the value column keeps its own name and that no
 * angle is needed or written.
 */
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;

TEST(Trumvelo, KeepsTheNamesOfItsColumns) {
    const ScratchFolder folder;
    // "OFF7 = none" would fail twice with angles, for its column and for its value; here it must
    // be ignored.
    writeText(folder / "vignetting.txt",
              "NAXIS1 = 2 / \nNAXIS2 = 2 / \nEXTNAME = 'V' / \nTTYPE1 = 'ANGLE' / \n"
              "TTYPE2 = 'FACTOR' / \nTFORM1 = '1E' / \nTFORM2 = '1E' / \nENG1 = 2 / \nOFF7 = none "
              "/ \nEND\n"
              "0 1\n5 0.5\n");
    const ProgramResult result = runProgram("trumvelo", folder.path(), {"vignetting.txt", "2"});
    ASSERT_EQ(result.status, 0) << result.out;
    const std::string out = folder / "vignetting_type2.fits";
    EXPECT_THAT(readColumn(out, "VIGNETTE", "FACTOR"), ElementsAre(1, 0.5));
    EXPECT_FALSE(readKey(out, "VIGNETTE", "OFFAXIS"));
}
