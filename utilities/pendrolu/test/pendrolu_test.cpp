/*
 * Runs the built program on a small text with three columns and reads the FITS files it writes.
 * The fixture puts the text in a fresh folder, and a test then runs the program there. One test
 * follows both layouts to the columns and keywords; the other goes through the failures, with
 * their exit status and message.
 */
#include <filesystem>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Pendrolu : testing::Test {
    Pendrolu() {
        // The folder's own name has ".txt" in it, which must survive: the endings are cut from the
        // file's name alone.
        std::filesystem::create_directory(folder / "a.txt.d");
        writeText(folder / "a.txt.d/psf.dat.txt", text);
    }
    ProgramResult run(const std::vector<std::string>& arguments) const {
        return runProgram("pendrolu", folder.path(), arguments);
    }

    const std::string text =
        "NAXIS1 = 3 / \nNAXIS2 = 2 / \nEXTNAME = 'NAMED' / \nTELESCOP = 'PRUVEK' / who\n"
        "TTYPE1 = 'RADIUS' / \nTFORM1 = '1E' / \nTUNIT1 = 'arcmin' / \nTFORM2 = '1E' / \n"
        "TFORM3 = '1D' / \nTTYPE2 = 'A' / \nTTYPE3 = 'B' / \nENG1 = 1.5 / keV\nENG2 = 6 / keV\n"
        "OFF1 = 0 / \nOFF2 = 10 / \nEND\n1 0.5 0.4\n2 0.75 0.6\n";
    const ScratchFolder folder;
};

}  // namespace

TEST_F(Pendrolu, WritesBothLayouts) {
    // An older output is no obstacle; the run replaces it.
    writeText(folder / "a.txt.d/psf_type1.fits", "old");
    ASSERT_EQ(run({"a.txt.d/psf.dat.txt", "1"}).status, 0);
    const std::string one = folder / "a.txt.d/psf_type1.fits";
    EXPECT_THAT(columnNames(one, "NAMED"), ElementsAre("RADIUS", "A", "B"));
    EXPECT_THAT(readColumn(one, "NAMED", "B"), ElementsAre(0.4, 0.6));
    EXPECT_EQ(std::stod(readKey(one, "NAMED", "OFF2").value()), 10);

    const ProgramResult result = run({"a.txt.d/psf.dat.txt", "2"});
    ASSERT_EQ(result.status, 0);
    // The empty primary HDU and a table each for A and B.
    EXPECT_THAT(result.out, HasSubstr("This file has 3 HDU sections.\n"));
    const std::string two = folder / "a.txt.d/psf_type2.fits";
    // Extensions count from 0 at the primary HDU, so "2" is B's table, with ENG2 as its energy.
    EXPECT_THAT(readColumn(two, "2", "ENGOFF"), ElementsAre(0.4, 0.6));
    EXPECT_EQ(std::stod(readKey(two, "2", "ENERGY").value()), 6);
    EXPECT_EQ(readKey(two, "2", "TELESCOP"), "PRUVEK");
    EXPECT_FALSE(readKey(two, "2", "INSTRUME"));
}

TEST_F(Pendrolu, KeepsTheOldFileWhenTheTextIsWrong) {
    writeText(folder / "bad_type1.fits", "old");
    writeText(folder / "bad.txt", text + "3 0.9 0.8\n");
    writeText(folder / "none.txt", "END\n");
    const struct {
        std::vector<std::string> arguments;
        int status;
        const char* message;
    } cases[] = {
        {{}, 0, "CALLING SEQUENCE:  pendrolu <ascii filename> <fits type (1 or 2)>"},
        {{"bad.txt", "1"}, 1, "PSF ERROR: bad.txt: line 19 is one more than NAXIS2 promises"},
        {{"none.txt", "1"}, 255, "PSF ERROR: could not find correct matrix dimension keywords!"},
        {{"a.txt.d/psf.dat.txt", "3"}, 1, "ERROR: FITS type must be 1 or 2"},
        {{"absent.txt", "1"}, 1, "absent.txt: the file can't be opened"},
        {{"/proc/self/fd/0", "1"}, 1, "can't write /proc/self/fd/0_type1.fits: couldn't create"},
    };
    for (const auto& [arguments, status, message] : cases) {
        const ProgramResult result = runProgram("pendrolu", folder.path(), arguments, {}, text);
        EXPECT_EQ(result.status, status) << message;
        EXPECT_THAT(result.out, HasSubstr(message));
    }
    // The text is read to its end before the output is opened, so the surplus row leaves the old
    // file alone.
    EXPECT_EQ(readText(folder / "bad_type1.fits"), "old");
}
