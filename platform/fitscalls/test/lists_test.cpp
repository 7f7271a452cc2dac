#include "fitscalls/lists.h"

#include <gmock/gmock.h>

#include <vector>

#include "fitscalls/rows.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

namespace {

/// Copies the first and the third row.
int copySomeRows(const std::string& from, const std::string& to) {
    fitsfile *source = nullptr, *copy = nullptr;
    int status = 0, closing = 0;
    fits_open_file(&source, (from + "[1]").c_str(), READONLY, &status);
    fits_create_file(&copy, to.c_str(), &status);
    fits_copy_header(source, copy, &status);
    for (const char* key : {"NAXIS2", "PCOUNT"})
        fits_modify_key_lng(copy, key, 0, nullptr, &status);
    fits_set_hdustruc(copy, &status);
    fitscalls::copyRows(source, std::vector<long long>{1, 3}, copy, 1, &status);
    fitscalls::copyLists(source, copy, &status);
    fits_close_file(source, &closing);
    fits_close_file(copy, &closing);
    return status;
}

/// A cell that claims so many numbers.
void stretchList(const std::string& path, long long row, long long count, long long place = 0) {
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_file(&file, (path + "[1]").c_str(), READWRITE, &status);
    fits_write_descript(file, 2, row, count, place, &status);
    fits_close_file(file, &status);
    ASSERT_EQ(status, 0);
}

}  // namespace

TEST(Lists, FollowTheirRows) {
    const ScratchFolder folder;
    const std::string events = folder / "events.fits", copy = folder / "copy.fits";
    const std::vector<double> none, one{5}, three{1, 2, 3}, two{7, 8};
    writeFits(events, {FitsTable("EVENTS", {{"FLAGS", "1PX(3)"}, {"PHA", "1PI(3)"}})
                           .row({std::vector<double>{1, 0, 1}, three})
                           .row({std::vector<double>{1}, one})
                           .row({none, two})});
    ASSERT_EQ(copySomeRows(events, copy), 0);
    EXPECT_THAT(readColumn(copy, "EVENTS", "PHA"), testing::ElementsAre(1, 2, 3, 7, 8));

    stretchList(events, 2, 1000);  // a row that isn't copied
    EXPECT_EQ(copySomeRows(events, "!" + copy), 0);
    stretchList(events, 3, 0, 1'000'000);
    EXPECT_EQ(copySomeRows(events, "!" + copy), 0) << "an empty list may begin anywhere";
    stretchList(events, 3, 1000);
    EXPECT_EQ(copySomeRows(events, "!" + copy), BAD_HEAP_PTR);
}
