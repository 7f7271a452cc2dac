/*
 * Writes a small FITS table and reads its texts back from fixed, repeated, numeric and
 * variable-length columns, then provokes two errors.
 */
#include "celltexts/celltexts.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;

// The sanitizers tell when a text is written beyond its buffer.
TEST(CellTexts, HaveRoomWhateverTheDisplayShows) {
    const ScratchFolder folder;
    const std::string path = folder / "texts.fits", longText(300, 'x');
    // The display format shows 5 characters of a text that has 300. PAIR holds two texts of 3
    // characters in each row.
    writeFits(path, {FitsTable("T", {{"WIDE", "300A"}, {"PAIR", "6A3"}, {"NUMBER", "1J"}})
                         .key("TDISP1", std::string("A5"))
                         .row({longText, "abc", 7})
                         .row({"", "ghi", 12345})});
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_file(&file, (path + "[T]").c_str(), READWRITE, &status);
    char name[] = "LIST", format[] = "1PA(300)";
    fits_insert_col(file, 4, name, format, &status);
    const char* text = longText.c_str();
    // Only row 2 gets a list, so row 1 has one of length 0, which reads as an empty text.
    fits_write_col(file, TSTRING, 4, 2, 1, 1, &text, &status);
    ASSERT_EQ(status, 0);
    const auto read = [&](int column, int element, int count) {
        return celltexts::read(file, column, 1, element, count, "null", &status);
    };
    EXPECT_THAT(read(1, 1, 2), ElementsAre(longText, " "));
    // Elements run on into the next row: the third is the first of row 2.
    EXPECT_THAT(read(2, 2, 2), ElementsAre("null", "ghi"));
    EXPECT_THAT(read(3, 1, 2), ElementsAre("          7", "      12345"));
    EXPECT_THAT(read(4, 1, 2), ElementsAre("", longText));
    EXPECT_EQ(status, 0);
    // A list said to be longer than the heap has to be refused before it is read.
    fits_write_descript(file, 4, 1, 100000, 0, &status);
    read(4, 1, 1);
    EXPECT_EQ(status, BAD_HEAP_PTR);
    // The library's calls do nothing while an error is set.
    status = 0;
    EXPECT_THAT(read(5, 1, 2), ElementsAre());
    EXPECT_EQ(status, BAD_COL_NUM);
    status = 0;
    fits_close_file(file, &status);
}
