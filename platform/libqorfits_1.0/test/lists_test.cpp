/*
 * Checks how lists of variable length get into FITS tables and out again. A buffer and its count
 * are bound to a column through a router, the cursor picks a row, and writeRow or readRow carries
 * the numbers across. Results are compared through the open file, after closing it, or through
 * CFITSIO. Broken descriptors, a second CFITSIO handle and a table behind the growing one are
 * covered too.
 */
#include <gmock/gmock.h>

#include <array>
#include <filesystem>
#include <limits>
#include <numeric>
#include <random>

#include "qorfits.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

using Values = std::vector<double>;

// The router works on this array and count directly, so a List must stay in place while it is
// bound. Callers of set keep to 20 numbers, the room there is.
struct List {
    std::array<int, 20> values{};
    long long count = 0;

    void connect(qorfits::Router& row, int mode, const std::string& column) {
        row.connectVariableLengthArray(mode, column, values.data(), count, nullptr,
                                       static_cast<long long>(values.size()));
    }
    void set(const Values& wanted) {
        std::copy(wanted.begin(), wanted.end(), values.begin());
        count = static_cast<long long>(wanted.size());
    }
    Values get() const { return Values(values.begin(), values.begin() + count); }
};

}  // namespace

class Lists : public testing::Test {
protected:
    ScratchFolder folder;
    const std::string in = folder / "in.fits", out = folder / "out.fits";
    qorfits::FilePtr file = nullptr;

    // Also runs after tests that closed the file themselves, so close has to accept a handle that
    // is closed already.
    void TearDown() override { qorfits::close(file); }
};

TEST_F(Lists, CellsAreFoundWhereverTheyLie) {
    constexpr int rows = 20000;  // whose lists are longer than what is held of them at a time
    std::array<std::vector<Values>, 2> expected{std::vector<Values>(rows),
                                                std::vector<Values>(rows)};
    std::mt19937 random;
    List list;
    qorfits::create(out, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    qorfits::insertColAfter(file, "ONE", "1PI", "");
    qorfits::insertColAfter(file, "TWO", "1QJ", "");
    const auto write = [&](long long row, int column) {
        Values& values = expected[column][row - 1];
        // Lengths run from 0 to 19, so empty lists occur. The numbers start at 9999 at most and
        // end at 10017 at most, which fits the 16-bit columns.
        values.resize(random() % 20);
        std::iota(values.begin(), values.end(), random() % 10000);
        list.set(values);
        qorfits::gotoRow(file, row);
        qorfits::writeRow(file);
    };
    // One column behind the other, then some rows anywhere.
    for (const int column : {0, 1, 0}) {
        qorfits::Router router(file);
        list.connect(router, qorfits::writeOnly, column ? "TWO" : "ONE");
        // Taken before the pass writes: TWO's last list is still empty in the first two passes,
        // which go through the rows in order. Once it has numbers, row merely counts steps of 1 to
        // 10 and the rows written are drawn at random.
        const bool again = !expected[1].back().empty();
        for (long long row = 1; row <= rows; row += again ? 1 + random() % 10 : 1)
            write(again ? 1 + random() % rows : row, column);
    }
    // Called on the file as it was written and again after reopening, so that rows not yet settled
    // on disk are compared as well as stored ones.
    const auto check = [&] {
        List one, two;
        qorfits::Router router(file);
        one.connect(router, qorfits::readOnly, "ONE");
        two.connect(router, qorfits::readOnly, "TWO");
        for (qorfits::firstRow(file); qorfits::readOK(file); qorfits::nextRow(file)) {
            const long long row = qorfits::currentRow(file);
            qorfits::readRow(file);
            ASSERT_EQ(one.get(), expected[0][row - 1]) << row;
            ASSERT_EQ(two.get(), expected[1][row - 1]) << row;
        }
    };
    check();
    qorfits::close(file);
    qorfits::open(out, "EVENTS", &file);
    check();
    for (const int column : {0, 1}) {
        Values all;
        for (const Values& values : expected[column])
            all.insert(all.end(), values.begin(), values.end());
        EXPECT_EQ(readColumn(out, "EVENTS", column ? "TWO" : "ONE"), all);
    }
    const auto files = std::filesystem::directory_iterator(folder.path());
    EXPECT_EQ(std::distance(begin(files), end(files)), 1) << "no temporary file stays";
}

TEST_F(Lists, DamagedCellsAreNamed) {
    // The heap holds 8 bytes, two lists of one 4-byte number, so three numbers at offset 4 would
    // end at byte 16. A count of 2^62 times 4 bytes wraps to 0 in 64 bits, and the greatest offset
    // overflows once a length is added: plain sums would let both pass.
    const struct {
        const char* format;
        long long count, offset;
    } cases[] = {
        {"1PJ", 3, 1000000},
        {"1PJ", 3, 4},
        {"1PJ", 4000000000, 0},
        {"1QJ", -1, 0},
        {"1QJ", 3, -8},
        {"1QJ", 1LL << 62, 0},
        {"1QJ", 3, std::numeric_limits<long long>::max()},
    };
    for (const auto& [format, count, offset] : cases) {
        writeFits(in, {FitsTable("EVENTS", {{"LIST", format}}).row({Values{1}}).row({Values{2}})});
        fitsfile* fits = nullptr;
        int status = 0;
        fits_open_table(&fits, in.c_str(), READWRITE, &status);
        // Replaces the descriptor of row 2 and leaves the heap alone.
        fits_write_descript(fits, 1, 2, count, offset, &status);
        fits_close_file(fits, &status);
        ASSERT_EQ(status, 0);
        qorfits::open(in, "EVENTS", &file);
        std::vector<int> values(3);
        long long number = 0;
        qorfits::Router router(file);
        router.connectVariableLengthArray(qorfits::readOnly, "LIST", values.data(), number);
        qorfits::readRow(file);
        // The intact first row must still be read; its single number leaves the other slots at
        // zero.
        EXPECT_THAT(values, ElementsAre(1, 0, 0));
        qorfits::nextRow(file);
        EXPECT_THAT([&] { qorfits::readRow(file); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("column LIST in row 2")))
            << format << " " << count << " " << offset;
        qorfits::close(file);
    }
}

TEST_F(Lists, TheHeaderTellsTheirLengthsAndChecksums) {
    // ONE announces longer lists than it has, the others announce no length, and the DATASUM does
    // not fit the data, so closing has to bring the header up to date.
    writeFits(in, {FitsTable("EVENTS", {{"ONE", "1PI(99)"}, {"TWO", "PE"}, {"THREE", "1QB"}})
                       .key("DATASUM", "0")
                       .row({Values{1}, Values{1, 2}, Values{}}),
                   FitsTable("BEHIND", {{"ROW", "1J"}}).row({1})});
    qorfits::clone(in + "[EVENTS]", out, &file, true);
    List list;
    qorfits::Router router(file);
    list.connect(router, qorfits::writeOnly, "THREE");
    list.set({1, 2, 3, 4});
    qorfits::writeRow(file);
    qorfits::nextRow(file);
    list.set({5, 6, 7});
    qorfits::writeRow(file);
    qorfits::close(file);
    EXPECT_EQ(readKey(out, "EVENTS", "TFORM1"), "1PI(1)");
    EXPECT_EQ(readKey(out, "EVENTS", "TFORM2"), "PE(2)");
    EXPECT_EQ(readKey(out, "EVENTS", "TFORM3"), "1QB(4)");
    EXPECT_THAT(readColumn(out, "EVENTS", "THREE"), ElementsAre(1, 2, 3, 4, 5, 6, 7));
    EXPECT_THAT(readColumn(out, "EVENTS", "TWO"), ElementsAre(1, 2));
    EXPECT_EQ(countRows(out, "BEHIND"), 1);

    fitsfile* fits = nullptr;
    int status = 0, data = 0, all = 0;
    fits_open_table(&fits, out.c_str(), READONLY, &status);
    // CFITSIO reports 1 for a matching sum, 0 for a missing one and -1 for a wrong one.
    fits_verify_chksum(fits, &data, &all, &status);
    fits_close_file(fits, &status);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(data, 1);
    EXPECT_EQ(all, 1);
}

TEST_F(Lists, CfitsioMayHoldTheFileWhileTheyAreWritten) {
    writeFits(in, {FitsTable("EVENTS", {{"ROW", "1J"}, {"LIST", "1PJ"}}).row({1, Values{1, 1}}),
                   FitsTable("BEHIND", {{"ROW", "1J"}}).row({42})});
    qorfits::clone(in + "[EVENTS]", out, &file, true);
    List list;
    qorfits::Router router(file);
    list.connect(router, qorfits::writeOnly, "LIST");
    Values expected{1, 1};
    fitsfile* reader = nullptr;
    int status = 0;
    for (int row = 2; row <= 3000; ++row) {
        qorfits::nextRow(file);
        // This makes row % 7 copies of the row number: row 10 gets three tens, row 14 an empty
        // list.
        list.set(Values(row % 7, row));
        expected.insert(expected.end(), row % 7, row);
        qorfits::writeRow(file);
        // The second handle shares the open file with the first, and closing it at row 2000 must
        // leave the first one working.
        if (row == 1000) fits_reopen_file(qorfits::cfitsio(file), &reader, &status);
        if (row == 2000) fits_close_file(reader, &status);
    }
    qorfits::close(file);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(readColumn(out, "EVENTS", "LIST"), expected);
    EXPECT_THAT(readColumn(out, "BEHIND", "ROW"), ElementsAre(42));
}
