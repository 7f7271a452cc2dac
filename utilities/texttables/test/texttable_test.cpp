/*
 * Gives texts to the reader as strings, without files or FITS. One test checks how a header that
 * is valid but irregular becomes columns; the other pairs faulty texts with a part of the message
 * each must cause. The angles are on throughout.
 */
#include "texttable.h"

#include <gmock/gmock.h>

#include <sstream>

using testing::ElementsAre;
using testing::HasSubstr;
using texttables::TextTable;

namespace {

TextTable read(const std::string& text) {
    std::istringstream stream(text);
    return texttables::readTextTable(stream, true);
}

const std::string dimensions = "NAXIS1 = 2 / \nNAXIS2 = 1 / \nEXTNAME = 'EEF' / the name\n";

}  // namespace

TEST(TextTable, TakesItsColumnsFromTheHeader) {
    // TFIELDS decides on two columns although NAXIS1 says 9. Lower case, the empty line, the
    // blanks in the name and around "end" must make no difference.
    const TextTable table = read(
        "NAXIS1 = 9 / bytes\n\nnaxis2 = 2 / rows\nEXTNAME = ' E E F ' / \nTFIELDS = 2 / \n"
        "TTYPE2 = 'FRACTION' / the encircled energy / and more\nTUNIT1 = 'arcmin' / \n"
        "ENG1 = 1.5 / keV\nOFF1 = 3 / arcmin\n end \n1 0.5\n  2   0.75\n");
    EXPECT_EQ(table.extension, "EEF");
    ASSERT_EQ(table.columns.size(), 2);
    EXPECT_THAT(table.columns[0].values, ElementsAre(1, 2));
    EXPECT_THAT(table.columns[1].values, ElementsAre(0.5, 0.75));
    EXPECT_EQ(table.columns[0].unit, "arcmin");
    EXPECT_EQ(table.columns[1].unit, "unitless");
    // ENG1 is for the second column, as the first holds what the others depend on.
    EXPECT_EQ(table.columns[1].energy, 1.5);
    EXPECT_EQ(table.columns[1].offAxis, 3);
    // The empty line isn't stored, so TTYPE2 has index 4. Its comment ends at the second slash.
    EXPECT_EQ(table.header[4].comment, " the encircled energy ");
}

TEST(TextTable, SaysWhatIsWrong) {
    const struct {
        std::string text;
        const char* message;
    } cases[] = {
        {"NAXIS1 = 2 / \nEND\n", "no NAXIS1, NAXIS2 or EXTNAME"},
        {dimensions, "the header has no END"},
        {dimensions + "ENG1 = 5\nEND\n", "line 4 isn't of the form"},
        {dimensions + "TTYPE3 = 'A' / \nEND\n1 2\n", "no column for TTYPE3"},
        {dimensions + "ENG2 = 1 / \nEND\n1 2\n", "no column for ENG2"},
        {dimensions + "ENG1 = much / \nEND\n1 2\n", "'much' in the header is no number"},
        {dimensions + "END\n1\n", "line 5 has too few numbers"},
        {dimensions + "END\n1 2\n3 4\n", "line 6 is one more than NAXIS2"},
        {dimensions + "END\n", "0 lines of numbers, not 1"},
        {std::string(1500, 'A'), "line 1 is too long"},
    };
    for (const auto& [text, message] : cases) {
        try {
            read(text);
            // Reached only if the faulty text was accepted.
            ADD_FAILURE() << message;
        } catch (const std::runtime_error& error) {
            EXPECT_THAT(error.what(), HasSubstr(message));
        }
    }
}
