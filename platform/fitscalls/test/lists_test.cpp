/*
 * Checks that the variable-length lists of a binary table stay with their rows when these are
 * copied, and that their columns change from format P to Q once the heap may outgrow 32-bit
 * offsets. Each test writes a small file into a scratch folder, calls the code under test on an
 * open cfitsio handle, closes it and reads the file again by name, so what is compared is what
 * reached the disk.
 */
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
    // Closing has a status of its own, so that it can't change the result of the copying, which is
    // what the tests compare.
    int status = 0, closing = 0;
    fits_open_file(&source, (from + "[1]").c_str(), READONLY, &status);
    fits_create_file(&copy, to.c_str(), &status);
    fits_copy_header(source, copy, &status);
    // The copied header still counts the rows and heap bytes of the source, while the copy has
    // none yet.
    for (const char* key : {"NAXIS2", "PCOUNT"})
        fits_modify_key_lng(copy, key, 0, nullptr, &status);
    // Makes cfitsio take the table's layout from the changed header before rows are written.
    fits_set_hdustruc(copy, &status);
    fitscalls::copyRows(source, std::vector<long long>{1, 3}, copy, 1, &status);
    // This isn't told the chosen rows, so they must be in the copy before it is called.
    fitscalls::copyLists(source, copy, &status);
    fits_close_file(source, &closing);
    fits_close_file(copy, &closing);
    return status;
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
    // Rows 1 and 3 hold 1, 2, 3 and 7, 8. The 5 of row 2 must be missing.
    EXPECT_THAT(readColumn(copy, "EVENTS", "PHA"), testing::ElementsAre(1, 2, 3, 7, 8));

    stretchList(events, "EVENTS", "PHA", 2, 1000);  // a row that isn't copied
    EXPECT_EQ(copySomeRows(events, "!" + copy), 0);
    stretchList(events, "EVENTS", "PHA", 3, 0, 1'000'000);
    EXPECT_EQ(copySomeRows(events, "!" + copy), 0) << "an empty list may begin anywhere";
    // Row 3 is copied, and 1000 numbers are far more than the heap holds.
    stretchList(events, "EVENTS", "PHA", 3, 1000);
    EXPECT_EQ(copySomeRows(events, "!" + copy), BAD_HEAP_PTR);
}

TEST(Lists, MoveIntoFormatQWhereTheyMayOutgrowP) {
    const ScratchFolder folder;
    const std::string path = folder / "events.fits";
    const std::vector<double> three{1, 2, 3}, two{7, 8};
    writeFits(path, {FitsTable("EVENTS", {{"TIME", "1D"},
                                          {"FLAGS", "1PX(3)"},
                                          {"PHA", "1PI(3)"},
                                          {"NAME", "5A"},
                                          {"WIDE", "1QJ(3)"}})
                         .row({1.5, std::vector<double>{1, 0, 1}, three, "first", two})
                         .row({2.5, std::vector<double>{1}, two, "last", three}),
                     FitsTable("GTI", {{"START", "1D"}}).row({9})});
    const auto readFormats = [&] {
        std::vector<std::string> formats;
        for (const char* key : {"TFORM1", "TFORM2", "TFORM3", "TFORM4", "TFORM5"})
            formats.push_back(readKey(path, "EVENTS", key).value_or(""));
        return formats;
    };
    const auto makeRoom = [&](long long size) {
        fitsfile* file = nullptr;
        int status = 0;
        fits_open_file(&file, (path + "[1]").c_str(), READWRITE, &status);
        fitscalls::makeRoomForLists(file, size, &status);
        fits_close_file(file, &status);
        EXPECT_EQ(status, 0);
    };
    // 2147483647 is the most that a signed 32-bit number can hold, so P still does.
    makeRoom((1LL << 31) - 1);
    EXPECT_THAT(readFormats(), testing::ElementsAre("1D", "1PX(3)", "1PI(3)", "5A", "1QJ(3)"));
    // One byte more turns both P columns to Q, with type and greatest length kept. WIDE is Q
    // already.
    makeRoom(1LL << 31);
    EXPECT_THAT(readFormats(), testing::ElementsAre("1D", "1QX(3)", "1QI(3)", "5A", "1QJ(3)"));
    // An old column left beside its replacement would be the sixth.
    EXPECT_EQ(readKey(path, "EVENTS", "TFIELDS"), "5");
    EXPECT_EQ(readKey(path, "EVENTS", "TTYPE6"), std::nullopt);
    // A P descriptor has 8 bytes and a Q descriptor 16, so a row grows from 45 bytes to 61. The
    // columns behind and the GTI table must move with their values intact.
    EXPECT_THAT(readColumn(path, "EVENTS", "TIME"), testing::ElementsAre(1.5, 2.5));
    EXPECT_THAT(readColumn(path, "EVENTS", "FLAGS"), testing::ElementsAre(1, 0, 1, 1));
    EXPECT_THAT(readColumn(path, "EVENTS", "PHA"), testing::ElementsAre(1, 2, 3, 7, 8));
    EXPECT_THAT(readTextColumn(path, "EVENTS", "NAME"), testing::ElementsAre("first", "last"));
    EXPECT_THAT(readColumn(path, "EVENTS", "WIDE"), testing::ElementsAre(7, 8, 1, 2, 3));
    EXPECT_THAT(readColumn(path, "GTI", "START"), testing::ElementsAre(9));
}
