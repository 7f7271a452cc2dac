/*
 * Writes a small file with two tables, opens it with CFITSIO and compares what the accessors tell
 * with CFITSIO's public functions and with numbers that follow from the layout. The fixture gives
 * each test a new file, standing at the first table. The tests pass one shared status to CFITSIO,
 * so an error that they don't look at still fails in TearDown.
 */
#include "cfitsiostate/cfitsiostate.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

// Where one of these fails, the release of CFITSIO differs from those that the suite knows.
class CfitsioState : public testing::Test {
protected:
    const ScratchFolder folder;
    const std::string path = folder / "file.fits";
    fitsfile* file = nullptr;
    int status = 0;

    void SetUp() override {
        writeFits(path, {FitsTable("LISTS", {{"NUMBER", "1J", "", -9}, {"LIST", "1PJ"}})
                             .row({1, std::vector<double>{1, 2}})
                             .row({2, std::vector<double>{3}}),
                         FitsTable("LAST", {{"A", "1I"}}).row({7})});
        fits_open_diskfile(&file, path.c_str(), READWRITE, &status);
        // HDUs count from 1 and the first is the primary one, so LISTS is 2 and LAST is 3.
        fits_movabs_hdu(file, 2, nullptr, &status);
        ASSERT_EQ(status, 0);
    }
    void TearDown() override {
        fits_close_file(file, &status);
        EXPECT_EQ(status, 0);
    }
    long long number(const char* key) {
        LONGLONG value = 0;
        fits_read_key_lnglng(file, key, &value, nullptr, &status);
        return value;
    }
};

TEST_F(CfitsioState, DescribesFileHduAndTable) {
    using namespace cfitsiostate;
    EXPECT_EQ(fileName(file), path);
    EXPECT_EQ(fileSize(file), std::filesystem::file_size(path));
    EXPECT_EQ(finalFileSize(file), fileSize(file));
    EXPECT_EQ(handleCount(file), 1);

    LONGLONG start = 0, data = 0, end = 0;
    fits_get_hduaddrll(file, &start, &data, &end, &status);
    EXPECT_EQ(hduStart(file), start);
    EXPECT_EQ(dataStart(file), data);
    EXPECT_EQ(hduEnd(file), end);
    EXPECT_FALSE(isLastHdu(file));

    // A row holds 4 bytes for NUMBER and 8 for the count and offset of its list. Two rows make 24,
    // where the heap starts, and its three integers of 4 bytes add 12, so the data end after 36.
    EXPECT_EQ(rowLength(file), 12);
    EXPECT_EQ(storedRows(file), 2);
    ASSERT_EQ(columns(file).size(), 2);
    EXPECT_EQ(columns(file)[0].tnull, -9);
    EXPECT_EQ(columns(file)[1].tnull, noNull);
    EXPECT_EQ(columns(file)[1].tbcol, 4);
    EXPECT_GT(columns(file)[0].tdatatype, 0);
    EXPECT_LT(columns(file)[1].tdatatype, 0);
    EXPECT_EQ(heapStart(file), 24);
    EXPECT_EQ(bytesBehindRows(file), 12);
    EXPECT_TRUE(dataEnd(file) == data + 36);

    fits_movabs_hdu(file, 3, nullptr, &status);
    EXPECT_TRUE(isLastHdu(file));
    const int one = 1;
    // Row 2 lies behind the table's single row, so this write appends it.
    fits_write_col(file, TINT, 1, 2, 1, 1, const_cast<int*>(&one), &status);
    EXPECT_EQ(storedRows(file), 2);
    EXPECT_EQ(number("NAXIS2"), 1) << "only fits_set_hdustruc changes it";
}

TEST_F(CfitsioState, TablesAreLeftAsTheyAreWithoutLeaveToWrite) {
    // CFITSIO completes a table when another HDU becomes current, so the way there and back is
    // what may update the longest list in TFORM2.
    const auto formatAfterLeaving = [&] {
        fits_movabs_hdu(file, 3, nullptr, &status);
        fits_movabs_hdu(file, 2, nullptr, &status);
        return readKey(path, "LISTS", "TFORM2");
    };
    // Five numbers for row 2 make its list longer than the 2 that TFORM2 records.
    std::vector<int> list(5);
    fits_write_col(file, TINT, 2, 2, 1, 5, list.data(), &status);
    fits_set_hdustruc(file, &status);
    // What was written so far must reach the file before writing is switched off.
    fits_flush_buffer(file, 0, &status);
    cfitsiostate::keepFromWriting(file);
    EXPECT_FALSE(cfitsiostate::isWritable(file));
    EXPECT_EQ(formatAfterLeaving(), "1PJ(2)");
    cfitsiostate::letWriteAgain(file);
    EXPECT_TRUE(cfitsiostate::isWritable(file));
    fits_modify_comment(file, "TFORM2", "", &status);
    formatAfterLeaving();
    fits_flush_file(file, &status);
    EXPECT_EQ(readKey(path, "LISTS", "TFORM2"), "1PJ(5)");
}

TEST_F(CfitsioState, BlocksComeAndGoAtTheEndOfAnHdu) {
    const long long end = cfitsiostate::hduEnd(file), bytes = cfitsiostate::bytesBehindRows(file);
    cfitsiostate::addBlocks(file, 2, &status);
    EXPECT_EQ(cfitsiostate::hduEnd(file), end + 5760);
    // The two new blocks, 2 * 2880 bytes, have to be counted behind the rows while they are
    // removed; afterwards the true count returns.
    cfitsiostate::setBytesBehindRows(file, bytes + 5760);
    cfitsiostate::removeBlocks(file, 2, &status);
    cfitsiostate::setBytesBehindRows(file, bytes);
    EXPECT_EQ(cfitsiostate::hduEnd(file), end);
    fits_flush_file(file, &status);
    EXPECT_THAT(readColumn(path, "LISTS", "LIST"), testing::ElementsAre(1, 2, 3));
    // This table lies behind the blocks and was moved twice, so its value is checked too.
    EXPECT_THAT(readColumn(path, "LAST", "A"), testing::ElementsAre(7));
}

TEST_F(CfitsioState, ZerosFillTheLastBlock) {
    char bytes[] = "left";
    fits_movabs_hdu(file, 3, nullptr, &status);
    // The table has 2 bytes of data, so byte 100 lies in the rest of its block. The array's fifth
    // byte is its end mark and zero from the start.
    fits_write_ext(file, 100, 4, bytes, &status);
    cfitsiostate::fillLastBlock(file, &status);
    fits_read_ext(file, 100, 4, bytes, &status);
    EXPECT_THAT(bytes, testing::Each(0));
}
