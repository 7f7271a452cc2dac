/*
 * Checks copyRows with rising, falling, mixed, repeated and empty lists of rows, between two files
 * and within one. A filling column makes each row about a megabyte wide, and NUMBER holds the
 * row's own position, so the numbers read back tell which rows arrived and where.
 */
#include "fitscalls/rows.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <vector>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

namespace {

using Rows = std::vector<long long>;

/// Rows 1 to count, with so many bytes beside their number that a block holds few of them.
void writeWideRows(const std::string& path, int count) {
    // cfitsio takes names and formats as pointers to char that isn't const, so literals won't do.
    char number[] = "NUMBER", numberFormat[] = "1J", filling[] = "FILLING",
         fillingFormat[] = "1000000B";
    char *names[] = {number, filling}, *formats[] = {numberFormat, fillingFormat};
    fitsfile* file = nullptr;
    int status = 0;
    fits_create_file(&file, path.c_str(), &status);
    fits_create_tbl(file, BINARY_TBL, count, 2, names, formats, nullptr, "T", &status);
    for (int row = 1; row <= count; ++row) fits_write_col(file, TINT, 1, row, 1, 1, &row, &status);
    fits_close_file(file, &status);
    ASSERT_EQ(status, 0);
}

/// To the first row and the following, of a copy or of the same file.
int copyWithin(const std::string& path, const std::string& copy, const Rows& rows) {
    fitsfile *from = nullptr, *to = nullptr;
    int status = 0, closing = 0;
    fits_open_file(&to, (copy + "[1]").c_str(), READWRITE, &status);
    // Within one file a single handle both reads and writes, and from stays null.
    if (path != copy) fits_open_file(&from, (path + "[1]").c_str(), READONLY, &status);
    fitscalls::copyRows(from ? from : to, rows, to, 1, &status);
    if (from) fits_close_file(from, &closing);
    fits_close_file(to, &closing);
    return status;
}

}  // namespace

TEST(Rows, AreCopiedInTheGivenOrder) {
    const ScratchFolder folder;
    const std::string path = folder / "in.fits", copy = folder / "copy.fits";
    constexpr int count = 40;
    writeWideRows(path, count);
    Rows all(count), falling, mixed;
    std::ranges::generate(all, [row = 0]() mutable { return ++row; });
    std::ranges::reverse_copy(all, std::back_inserter(falling));
    // The multiples of 7 modulo 41 meet each row from 1 to 40 once: 7, 14, 21, 28, 35, 1 and so
    // on.
    for (const long long row : all) mixed.push_back(row * 7 % (count + 1));  // 41 is a prime
    for (const Rows& rows :
         {all, falling, mixed, Rows{3, 4, 5, 4, 40, 1}, Rows{}, Rows{2, 3, 5, 40}}) {
        // Each list starts with a table that has no rows.
        writeFits(copy, {FitsTable("T", {{"NUMBER", "1J"}, {"FILLING", "1000000B"}})});
        ASSERT_EQ(copyWithin(path, copy, rows), 0);
        EXPECT_EQ(readColumn(copy, "T", "NUMBER"), std::vector<double>(rows.begin(), rows.end()));
    }
    // Row 41 is one behind the last.
    EXPECT_EQ(copyWithin(path, copy, {1, count + 1}), BAD_ROW_NUM);

    // The rows rise, so none is overwritten before it is read: 2 goes to 1, 3 to 2, 5 to 3 and 40
    // to 4. The table keeps its 40 rows, of which the first four are compared.
    const Rows kept{2, 3, 5, 40};
    ASSERT_EQ(copyWithin(path, path, kept), 0);
    std::vector<double> numbers = readColumn(path, "T", "NUMBER");
    ASSERT_EQ(numbers.size(), count);
    numbers.resize(kept.size());
    EXPECT_EQ(numbers, std::vector<double>(kept.begin(), kept.end()));
}
