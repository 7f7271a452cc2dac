/*
 * Tests tables from the making of their columns to the reading of their rows, and also images and
 * copies of HDUs. The fixture builds one table in memory, fills its buffers row by row and writes
 * three rows in two batches; its tests look at the buffers, or at the file through readColumn or
 * the functions under test. Columns are addressed by their position in the constructor, so a
 * column inserted there shifts the numbers in the tests. The other tests make files of their own.
 */
#include <cmath>
#include <cstring>

#include "fitstest.h"
#include "highfits/images.h"
#include "testing/captured.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// A table with one column of each kind that is both written and read.
struct TableTest : FitsTest {
    // The buffers get four rows: the tests look at index 3 as the last, and five rows are refused.
    TableTest() : header(NewBintableHeader(4, &table)) {
        // fillRow puts value - 100 into COUNT, so the file's row 1 holds exactly this null value.
        const std::int64_t null = -99;
        AddCard(&header, "EXTNAME", valueText, "TEST", "");
        AddColumn(&header, &table, "TIME", "", "1D", columnUnit, "s", "unit");
        AddColumn(&header, &table, "COUNT", "", "1J", columnNull, null);
        AddColumn(&header, &table, "CHANNEL", "", "1I", columnZero, 32768.0, "unsigned");
        AddColumn(&header, &table, "FLAGS", "", "16X", 0);
        AddColumn(&header, &table, "NAME", "", "8A", 0);
        AddColumn(&header, &table, "PAIR", "", "2E", 0);
        AddColumn(&header, &table, "GOOD", "", "1L", 0);
        EndBintableHeader(&header, &table);
    }
    ~TableTest() override { ReleaseBintable(&header, &table); }

    // T has to be the type of the buffer, not of the file: 64 bits for the J column, 16 for
    // CHANNEL and FLAGS, and char* for texts.
    template <typename T>
    T* data(int column) {
        return static_cast<T*>(table.data[column]);
    }

    // The row is an index into the buffers, not a row of the file. A value of 1 gives TIME 1,
    // COUNT -99, CHANNEL 40001 and PAIR 0.5 and 1.
    void fillRow(int row, double value) {
        data<double>(0)[row] = value;
        data<std::int64_t>(1)[row] = std::int64_t(value) - 100;
        data<std::uint16_t>(2)[row] = std::uint16_t(value + 40000);
        // Two different bytes, so that a wrong order shows.
        data<std::uint16_t>(3)[row] = 0x0102;
        std::strcpy(data<char*>(4)[row], "name");
        // The two elements of a row lie side by side: row 1 has indices 2 and 3.
        data<float>(5)[2 * row] = 0.5F;
        data<float>(5)[2 * row + 1] = float(value);
        data<char>(6)[row] = 1;
    }

    /// Rows 1, 2 and 3, in two batches.
    std::string write() {
        // The blank and the parentheses have to end up in the file's name, although CFITSIO's
        // extended file names give parentheses a meaning.
        const std::string path = folder / "table (1).fits";
        fitsfile* file = OpenWriteFitsFile(path.c_str());
        int status = 0;
        // A table can only be an extension, so an empty primary HDU comes first.
        fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
        EXPECT_EQ(FinishBintableHeader(file, &header, &table), 0);
        fillRow(0, 1);
        fillRow(1, 2);
        EXPECT_EQ(WriteFastBintable(file, &table, 2, 0), 2);
        // Each batch is taken from the start of the buffers, so the file's third row goes into
        // index 0.
        fillRow(0, 3);
        // Completing the table returns all three rows, not just the one of this batch.
        EXPECT_EQ(WriteFastBintable(file, &table, 1, 1), 3);
        EXPECT_EQ(CloseFitsFile(file), 0);
        return path;
    }

    // Members are initialized in the order of their declaration, so the table has to stand before
    // the header, whose initializer fills it.
    BintableInfo table;
    FitsHeader header;
};

}  // namespace

TEST_F(FitsTest, TakesColumnFormatsApart) {
    // The bytes are those in memory, the size is an element's in the file. Bits are counted in
    // whole bytes, so 17X needs 3; 20A takes one more for the terminator; 1J takes 8 in memory and
    // 4 in the file. A missing number means one element.
    const struct {
        const char* tform;
        int bytes, type, size;
        unsigned repeat;
    } cases[] = {{"16X", 2, 0, 1, 2},    {"17X", 3, 0, 1, 3}, {"0X", 0, 0, 1, 0},
                 {"20A", 21, 12, 1, 20}, {"1J", 8, 8, 4, 1},  {"E", 4, 3, 4, 1},
                 {"9I", 18, 7, 2, 9}};
    for (const auto& [tform, bytes, type, size, repeat] : cases) {
        std::int32_t bytesRead = 0, sizeRead = 0;
        std::uint32_t repeatRead = 0;
        ValueType typeRead{};
        EXPECT_TRUE(ParseTForm(tform, &bytesRead, &typeRead, &sizeRead, &repeatRead)) << tform;
        EXPECT_THAT(std::vector<int>({bytesRead, typeRead, sizeRead, int(repeatRead)}),
                    ElementsAre(bytes, type, size, repeat))
            << tform;
    }
    std::int32_t number = 0;
    std::uint32_t repeat = 0;
    ValueType type{};
    // Besides formats that aren't supported, these are counts that are too large: the first
    // exceeds 32 bits, and 4294967295 fits, but not the bytes of that many doubles.
    for (const char* unknown : {"", "1K", "1PE(3)", "99999999999J", "4294967295D"})
        EXPECT_FALSE(ParseTForm(unknown, &number, &type, &number, &repeat)) << unknown;
}

TEST_F(TableTest, StartsWithIllegalValues) {
    // Nothing has been filled yet, so the last buffered row still shows what the buffers start
    // with.
    EXPECT_TRUE(std::isnan(data<double>(0)[3]));
    EXPECT_EQ(data<std::int64_t>(1)[3], -1);
    EXPECT_STREQ(data<char*>(4)[3], "");
    EXPECT_EQ(data<char>(6)[3], 0);
    // The width in the file, where COUNT takes 4 bytes although its buffer has 8 for each row.
    EXPECT_EQ(table.rowWidth, 8 + 4 + 2 + 2 + 8 + 8 + 1);
}

TEST_F(TableTest, WritesWhatOthersRead) {
    const std::string path = write();
    // Index 1 was written with the first batch and not filled again since.
    EXPECT_EQ(data<std::uint16_t>(3)[1], 0x0201);  // as it went to the file
    EXPECT_THAT(readColumn(path, "TEST", "TIME"), ElementsAre(1, 2, 3));
    EXPECT_THAT(readColumn(path, "TEST", "COUNT"), ElementsAre(-99, -98, -97));
    EXPECT_THAT(readColumn(path, "TEST", "CHANNEL"), ElementsAre(40001, 40002, 40003));
    EXPECT_THAT(readColumn(path, "TEST", "PAIR"), ElementsAre(0.5, 1, 0.5, 2, 0.5, 3));
    EXPECT_THAT(readTextColumn(path, "TEST", "NAME"), ElementsAre("name", "name", "name"));
    std::vector<double> flags(16);
    // The set bits are 8 and 1. Counted from the highest, bit 15, they come at 15 - 8 = 7 and 15 -
    // 1 = 14.
    flags[7] = flags[14] = 1;  // 0x0102, the highest bit first
    const std::vector<double> read = readColumn(path, "TEST", "FLAGS");
    // The column comes back as 16 numbers for each row, and these are the first row's.
    EXPECT_EQ(std::vector(read.begin(), read.begin() + 16), flags);
}

TEST_F(FitsTest, ValuesArriveAsTheyWereByEitherWay) {
    for (const auto writeRows : {WriteBintable, WriteFastBintable}) {
        const bool isFast = writeRows == WriteFastBintable;
        // Both rounds use the same path, so opening it for writing has to replace the first
        // round's file.
        const std::string path = folder / "table.fits";
        BintableInfo table;
        FitsHeader header = NewBintableHeader(2, &table);
        AddCard(&header, "EXTNAME", valueText, "TEST", "");
        AddColumn(&header, &table, "SHORT", "", "1I", columnZero, 32768.0, "unsigned");
        AddColumn(&header, &table, "LONG", "", "1J", columnZero, 2147483648.0, "unsigned");
        // Only one of them writes bytes.
        if (isFast) AddColumn(&header, &table, "BYTE", "", "1B", columnZero, 10.0, "shifted");
        EndBintableHeader(&header, &table);
        for (const int row : {0, 1}) {
            // The stored numbers are the value less its zero: 5 becomes -32763, and 65535 becomes
            // 32767, the largest that the column holds.
            static_cast<std::uint16_t*>(table.data[0])[row] = row ? 65535 : 5;
            // Here 4294967295 is stored as 2147483647, again the largest.
            static_cast<std::uint64_t*>(table.data[1])[row] = row ? 4294967295 : 5;
            // 15 is stored as 5 and 255 as 245.
            if (isFast) static_cast<unsigned char*>(table.data[2])[row] = row ? 255 : 15;
        }
        fitsfile* file = OpenWriteFitsFile(path.c_str());
        int status = 0;
        fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
        FinishBintableHeader(file, &header, &table);
        EXPECT_EQ(writeRows(file, &table, 2, 1), 2);
        EXPECT_EQ(CloseFitsFile(file), 0);
        ReleaseBintable(&header, &table);
        EXPECT_THAT(readColumn(path, "TEST", "SHORT"), ElementsAre(5, 65535));
        EXPECT_THAT(readColumn(path, "TEST", "LONG"), ElementsAre(5, 4294967295));
        if (isFast) {
            EXPECT_THAT(readColumn(path, "TEST", "BYTE"), ElementsAre(15, 255));
        }
    }
}

TEST_F(FitsTest, OfSeveralTextsInACellTheFirstCounts) {
    const std::string path = folder / "table.fits";
    // 8A4 means cells of 8 letters that hold texts of 4, so each row has two of them.
    writeFits(path, {FitsTable(),
                     FitsTable("TEST", {{"NAMES", "8A4"}}).row({"one two "}).row({"six ten "})});
    fitsfile* file = OpenFitsFile((path + "[TEST]").c_str(), READONLY);
    FitsHeader header = RetrieveFitsHeader(file);
    BintableInfo table;
    GetBintableStructure(&header, &table, -1, 0, nullptr);
    long rows = 2;
    EXPECT_EQ(ReadBintable(file, &table, 0, nullptr, 1, &rows), 0);
    EXPECT_STREQ(static_cast<char**>(table.data[0])[0], "one");
    // If texts were read one after the other, the first row's "two" would stand here.
    EXPECT_STREQ(static_cast<char**>(table.data[0])[1], "six");
    ReleaseBintable(&header, &table);
    CloseFitsFile(file);
}

TEST_F(TableTest, ReadsItsRowsBack) {
    const std::string path = write();
    fitsfile* file = OpenFitsFile((path + "[TEST]").c_str(), READONLY);
    FitsHeader storedHeader = RetrieveFitsHeader(file);
    BintableInfo stored;
    GetBintableStructure(&storedHeader, &stored, -1, 0, nullptr);
    // The -1 gave the buffers room for the whole table.
    EXPECT_EQ(stored.rowsPerBuffer, 3U);
    // Asks for more than there is: from row 2 on, three rows leave two.
    long rows = 5;
    EXPECT_EQ(ReadBintable(file, &stored, 0, nullptr, 2, &rows), 0);
    EXPECT_EQ(rows, 2);
    int name = 0, channel = 0;
    // Finds NAME although the case differs, while ColNameMatch, asked the same below, insists on
    // it.
    EXPECT_EQ(ColIndices(&stored, 2, "name", &name, "CHANNEL", &channel), 0);
    EXPECT_EQ(ColNameMatch("name", &stored), -1);
    EXPECT_STREQ(static_cast<char**>(stored.data[name])[1], "name");
    // Index 1 is the file's row 3, because the block started at row 2.
    EXPECT_EQ(static_cast<std::uint16_t*>(stored.data[channel])[1], 40003);
    // The bytes that writing had turned are back in the program's order.
    EXPECT_EQ(static_cast<std::uint16_t*>(stored.data[3])[0], 0x0102);
    EXPECT_EQ(static_cast<std::int64_t*>(stored.data[1])[0], -98);
    EXPECT_EQ(static_cast<char*>(stored.data[6])[1], 1);
    // The count is set again, since the call before left 2 in it.
    EXPECT_EQ(ReadBintableWithNULL(file, &stored, 0, nullptr, 1, &(rows = 1)), 0);
    EXPECT_EQ(static_cast<std::int64_t*>(stored.data[1])[0], -1);  // it holds the null value
    // Row 4 lies behind the last, which is no failure of CFITSIO but a result of its own, with the
    // count at 0.
    EXPECT_EQ(ReadBintable(file, &stored, 0, nullptr, 4, &rows), -1);
    EXPECT_EQ(rows, 0);
    ReleaseBintable(&storedHeader, &stored);
    CloseFitsFile(file);
}

TEST_F(TableTest, RefusesMoreRowsThanItsBuffersHold) {
    // The file can be null because the rows are counted before it is used.
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(WriteFastBintable(nullptr, &table, 5, 0), -1); }),
                HasSubstr("WriteFastBintable: The buffers do not hold 5 rows"));
}

TEST_F(TableTest, ChangesAColumn) {
    fillRow(0, 7);
    // The values follow in the order unit, scale, zero, each with its comment, whatever the order
    // of the cards will be.
    ChangeColumn(0, &header, &table, "PHASE", "turned", "2E", columnUnit | columnScale | columnZero,
                 "deg", "angle", 0.1, "scale", 5.0, "zero");
    // Two floats take the same 8 bytes as the double that they replace.
    EXPECT_EQ(table.rowWidth, 8 + 4 + 2 + 2 + 8 + 8 + 1);
    EXPECT_EQ(table.tscal[0], 0.1);
    std::vector<std::string> order;
    // The filter also lets NAXIS1 through, which isn't a card of the column but shows where its
    // cards lie.
    for (const FitsCard* card = header.first; card; card = card->next)
        if (std::string_view(card->keyword).ends_with("1")) order.emplace_back(card->keyword);
    EXPECT_THAT(order, ElementsAre("NAXIS1", "TTYPE1", "TUNIT1", "TZERO1", "TSCAL1", "TFORM1"));
    EXPECT_STREQ(GetSVal(&header, "TFORM1"), "2E");
    ChangeColumn(0, &header, &table, "TIME", "again", "1D", 0);
    EXPECT_EQ(data<double>(0)[0], 7) << "a column has new cards, not new rows";
}

TEST_F(TableTest, CopiesAndMarksRows) {
    fillRow(0, 1);
    fillRow(1, 2);
    // The target comes first: row 1 is copied over row 0, with both elements of PAIR.
    EXPECT_EQ(CopyRows(&table, 0, 1), 0);
    EXPECT_EQ(data<double>(0)[0], 2);
    EXPECT_THAT(std::vector(data<float>(5), data<float>(5) + 4), ElementsAre(0.5, 2, 0.5, 2));
    data<float>(5)[2] = 9;
    // Counts elements and not rows. In PAIR, element 2 is the first of row 1, so the 9 goes to
    // element 0, and element 1 keeps its 2.
    RowCp(&table, 0, 2);  // one element of each column
    EXPECT_EQ(data<float>(5)[0], 9);
    EXPECT_EQ(data<float>(5)[1], 2);
    RowIllegal(&table, 1);
    EXPECT_EQ(data<std::int64_t>(1)[1], -1);
    unsigned left = 0;
    // The first three elements of PAIR are now 9, an illegal one and 9. The second 9 moves up into
    // the gap, and two are left.
    ElimIllegalFRows(data<float>(5), 3, &left);
    EXPECT_EQ(left, 2U);
    EXPECT_EQ(data<float>(5)[1], 9);
}

TEST_F(FitsTest, ImagesAreIndexedByTheCallersNumbers) {
    const std::string path = folder / "image.fits";
    writeFits(path, {FitsTable::image("", {{1, 2, 3}, {4, 5, 6}})});
    fitsfile* file = OpenFitsFile(path.c_str(), READONLY);
    // Columns 1 to 3 and rows 1 to 2, and the image is indexed by just these numbers, the row
    // first.
    void** image = ReadImage(file, valueDouble, 0, 1, 3, 1, 2);
    EXPECT_EQ(static_cast<double*>(image[1])[3], 3);
    EXPECT_EQ(static_cast<double*>(image[2])[1], 4);
    // Takes the same type and bounds as the reading did.
    EXPECT_EQ(ReleaseImage(image, valueDouble, 1, 3, 1, 2), 0);
    // Pixels can't be texts, so there is no image.
    EXPECT_EQ(ReadImage(file, valueText, 0, 1, 3, 1, 2), nullptr);
    CloseFitsFile(file);
}

TEST_F(FitsTest, CopiesHdusAndRenewsTheirChecksums) {
    const std::string path = folder / "table.fits", copy = folder / "copy.fits";
    writeFits(path, {FitsTable(), FitsTable("ONE", {{"A", "1J"}}).row({1}),
                     FitsTable("TWO", {{"A", "1J"}})});
    fitsfile *in = OpenFitsFile(path.c_str(), READONLY), *out = OpenWriteFitsFile(copy.c_str());
    // HDUs count from 1, the primary one, so ONE is the second.
    EXPECT_EQ(CopyHdu(in, out, 1), 0);
    EXPECT_EQ(CopyHdu(in, out, 2), 0);
    EXPECT_EQ(CopyHdu(in, out, 3), 0);
    // The input has three HDUs; a missing one is told by a result of 1.
    EXPECT_EQ(CopyHdu(in, out, 9), 1);
    BintableInfo table;
    // A table without columns and rows has to get its checksum like the others.
    FitsHeader header = NewBintableHeader(0, &table);
    AddCard(&header, "EXTNAME", valueText, "EMPTY", "");
    EndBintableHeader(&header, &table);
    EXPECT_EQ(FinishBintableHeader(out, &header, &table), 0);
    ReleaseBintable(&header, &table);
    EXPECT_EQ(ChecksumCalc(out), 0);
    EXPECT_EQ(CloseFitsFile(out), 0);
    CloseFitsFile(in);
    EXPECT_THAT(readColumn(copy, "ONE", "A"), ElementsAre(1));
    for (const char* extension : {"ONE", "TWO", "EMPTY"})
        EXPECT_TRUE(readKey(copy, extension, "CHECKSUM")) << extension;
    // A file that doesn't exist gives null instead of ending the program.
    EXPECT_EQ(OpenFitsFile((folder / "none.fits").c_str(), READONLY), nullptr);
}
