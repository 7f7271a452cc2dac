/*
 * Checks cell texts, widths and display formats on small tables in scratch folders. The cases of
 * expectTexts go through fcb2s_, which covers the padding of its arguments along with cellText.
 * Formats are passed in by the test rather than read from the file, so a case can pair a column
 * with a display format that doesn't suit it. Captured error output tells harmless failures from
 * reported ones.
 */
#include "cellvalues/cellvalues.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using std::string;

namespace {

// The cell is in row 1. format and display stand for the column's TFORM and TDISP, and text is the
// expected result without its trailing blanks.
struct Shown {
    int column, element;
    string format, display, text;
};

void expectTexts(const string& file, const std::vector<Shown>& cases) {
    const FitsUnit unit(file);
    for (const auto& [column, element, format, display, text] : cases) {
        const int row = 1;
        // The question marks would show up in the comparison if the rest of the text weren't
        // filled with blanks.
        string found(49, '?');
        fcb2s_(&unit.number, &column, &row, &element, format.c_str(), display.c_str(), found.data(),
               static_cast<int>(format.size()), static_cast<int>(display.size()), 49);
        // Only trailing blanks are dropped, so the leading ones that right-align a number are part
        // of what is checked.
        EXPECT_EQ(found.substr(0, found.find_last_not_of(' ') + 1), text) << format << display;
    }
}

}  // namespace

TEST(CellValues, BinaryTables) {
    const ScratchFolder folder;
    writeFits(folder / "a.fits", {FitsTable("T", {{"J", "2J", "", -9},
                                                  {"E", "1E"},
                                                  {"I", "1I"},
                                                  {"L", "1L"},
                                                  {"A", "5A"},
                                                  {"D", "1D"},
                                                  {"U", "1J"},
                                                  {"K", "1K"},
                                                  {"C", "1C"}})
                                      .key("TZERO7", 2147483648.0)
                                      .row({std::vector<double>{42, -9}, 1.5, 255, 1, "abc", null,
                                            3e9, 7, std::vector<double>{1, -2}})});
    testing::internal::CaptureStderr();
    // Unusable display formats, here "%s%n" and I4 for a real, fall back to the usual one. Element
    // 2 holds the column's null value -9, and element 3 lies outside a cell of two.
    expectTexts(folder / "a.fits[T]", {{1, 1, "2J", "", "         42"},
                                       {1, 1, "2J", "I5", "   42"},
                                       {1, 1, "2J", "%s%n", "         42"},
                                       {1, 2, "2J", "", "INDEF"},
                                       {1, 3, "2J", "", ""},
                                       {2, 1, "1E", "", "  1.5000000E+00"},
                                       {2, 1, "1E", "I4", "  1.5000000E+00"},
                                       {3, 1, "1I", "F8.2", "  255.00"},
                                       {3, 1, "1I", "Z4", "  FF"},
                                       {4, 1, "1L", "", "T"},
                                       {5, 1, "5A", "", "abc"},
                                       {6, 1, "1D", "", "INDEF"},
                                       {7, 1, "1J", "", "3000000000."},
                                       {8, 1, "1K", "", string(19, ' ') + "7"},
                                       {9, 1, "1C", "", "(  1.0000000E+00, -2.0000000E+00)"}});
    // The element outside its cell must not leave a message.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    testing::internal::CaptureStderr();
    // Column 99 doesn't exist, which is a true error: the text is empty as well, but this time it
    // is reported.
    expectTexts(folder / "a.fits[T]", {{99, 1, "1J", "", ""}});
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::HasSubstr("FCB2S 2.1 error for data type:    1J\n"));
}

TEST(CellValues, LeaveEarlierMessagesOfTheFitsLibrary) {
    const ScratchFolder folder;
    writeFits(folder / "a.fits", {FitsTable("T", {{"J", "1J"}}).row({42})});
    const FitsUnit unit(folder / "a.fits[T]");
    fits_write_errmsg("earlier");
    // If a call left its mark behind, this many of them would fill the library's message stack and
    // push out "earlier".
    constexpr int deepestStack = 25;
    for (int i = 0; i < deepestStack; ++i) quvels::cellText(unit.file(), 1, 1, 1, "1J", "");
    char message[FLEN_ERRMSG] = "";
    fits_read_errmsg(message);
    EXPECT_STREQ(message, "earlier");
}

TEST(CellValues, AsciiFieldsHaveTheirOwnFormat) {
    const ScratchFolder folder;
    const string name = folder / "ascii.fits";
    fitsfile* file = nullptr;
    int status = 0;
    const char *names[] = {"F", "I"}, *formats[] = {"F8.3", "I9"};
    fits_create_file(&file, name.c_str(), &status);
    fits_create_tbl(file, ASCII_TBL, 1, 2, const_cast<char**>(names), const_cast<char**>(formats),
                    nullptr, "T", &status);
    // The whole number has eight digits, so the six places used for a binary short column couldn't
    // hold it; the field's own I9 gives one leading blank.
    double real = 2.5, whole = 12345678;
    fits_write_col(file, TDOUBLE, 1, 1, 1, 1, &real, &status);
    fits_write_col(file, TDOUBLE, 2, 1, 1, 1, &whole, &status);
    fits_close_file(file, &status);
    ASSERT_EQ(status, 0);
    expectTexts(name + "[T]", {{1, 1, "F8.3", "", "   2.500"}, {2, 1, "I9", "", " 12345678"}});
}

TEST(CellValues, Widths) {
    const int binary = 2, ascii = 1, yes = 1, no = 0;
    int name = 0, units = 0, value = 0;
    // The repeat count 20 doesn't matter, since the width is that of one element: 11 for J. The
    // blanks after ENERGY aren't counted.
    fcclwd_("ENERGY  ", "keV", "20J", &binary, &yes, &yes, &no, &name, &units, &value, 8, 3, 3);
    EXPECT_EQ(std::tuple(name, units, value), std::tuple(6, 3, 11));
    // value still holds 11 from the call before, but an ASCII table replaces it with the 4 of its
    // format.
    fcclwd_("ENERGY  ", "keV", "I4 ", &ascii, &yes, &yes, &yes, &name, &units, &value, 8, 3, 3);
    EXPECT_EQ(std::tuple(name, units, value), std::tuple(6, 6, 4));
    // The hidden name counts as 0, so the largest of 15, 0 and 3 becomes the width of name and
    // units.
    fcclwd_("ENERGY  ", "keV", "E15.7", &ascii, &no, &yes, &yes, &name, &units, &value, 8, 3, 5);
    EXPECT_EQ(std::tuple(name, units, value), std::tuple(15, 15, 15));
    int type = 0, status = 0;
    fcasfm_("D20.3", &type, &status, 5);
    EXPECT_EQ(std::pair(type, status), std::pair(82, 0));
    // The unknown format sets only status; type keeps the 82 from D20.3.
    fcasfm_("X", &type, &status, 1);
    EXPECT_EQ(std::pair(type, status), std::pair(82, 500));
}

TEST(CellValues, ScaledColumnsAreShownAsReals) {
    const ScratchFolder folder;
    writeFits(folder / "a.fits", {FitsTable("T", {{"U", "1J"}, {"S", "1J"}, {"P", "1J"}})
                                      .key("TZERO1", 2147483648.0)
                                      .key("TSCAL2", 0.5)
                                      .row({3e9, 1, 1})});
    const FitsUnit unit(folder / "a.fits[T]");
    // The first column is unsigned by its TZERO and stays as it is. The second is scaled by 0.5
    // and becomes a real one of width 15. The third has neither key, so the defaults 1 and 0 apply
    // and nothing changes.
    const std::pair<string, int> expected[] = {{"old    ", 3}, {"1PE15.7", 15}, {"old    ", 3}};
    for (int column = 1; column <= 3; ++column) {
        string display = "old    ";
        int width = 3, status = 0;
        fdmpsl_(&unit.number, &column, "1J", display.data(), &width, &status, 2, 7);
        EXPECT_EQ(std::pair(display, width), expected[column - 1]) << column;
        EXPECT_EQ(status, 0);
    }
}
