/*
 * Exercises reading and writing table rows through bound variables, with nulls, units, bits,
 * lists, and rows and columns that come later. A typical test builds in.fits, clones it to
 * out.fits, binds variables through a router and walks the cursor, calling readRow before it uses
 * the variables and writeRow after it has set them. It then closes the file, so that pending
 * changes are on disk, and reads the result by its path. Tables behind the changed one are often
 * checked too, because growth has to push them back unharmed.
 */
#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <numeric>

#include "qorfits.h"
#include "readtable.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::_;
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

class Rows : public testing::Test {
protected:
    ScratchFolder folder;
    const std::string in = folder / "in.fits", out = folder / "out.fits";
    qorfits::FilePtr file = nullptr;

    // Closes what a failed assertion left open; after tests that closed the file it runs on a
    // closed handle.
    void TearDown() override { qorfits::close(file); }

    // The changes go to the copy with its tables, and the cursor's table is the named extension,
    // not the first one.
    void cloneTable(const std::vector<FitsTable>& tables, const std::string& extension) {
        writeFits(in, tables);
        qorfits::clone(in, out, &file, true);
        qorfits::move(file, extension);
    }
    /// ROW counts from 1, OTHER is three times that.
    static FitsTable numbered(int rows, const std::string& extension = "EVENTS") {
        FitsTable table(extension, {{"ROW", "1J"}, {"OTHER", "1J"}});
        for (int row = 1; row <= rows; ++row) table.row({row, 3 * row});
        return table;
    }
};

TEST_F(Rows, LoopChangesACopyInPlace) {
    cloneTable({FitsTable("EVENTS", {{"TIME", "1D", "s"}, {"PHA", "1J", "", -999}})
                    .row({100.5, 12})
                    .row({101.5, null})
                    .row({102.5, 14})},
               "EVENTS");
    qorfits::insertColAfter(file, "PI", "1I", "TIME");
    // Needed before the loop: the null of row 2 can be stored in an integer column only as its
    // TNULL value.
    qorfits::setTNull(file, "PI", -1);
    double time = 0;
    int pha = 0, pi = 0;
    // Starts at 7, neither of the values a flag takes, so a flag that is not set on reading would
    // be noticed.
    char nullPha = 7, nullPi = 0;
    qorfits::Router input(file), output(file);
    // Written in lower case on purpose of the match: column names are found regardless of case.
    input.connectScalar(qorfits::readOnly, "time", time);
    input.connectScalar(qorfits::readOnly, "PHA", pha, &nullPha);
    output.connectScalar(qorfits::writeOnly, "PI", pi, &nullPi);
    qorfits::forEachRow(file, [&] {
        // Row 1 gives 2 * 12 + 100 = 124 and row 3 gives 2 * 14 + 102 = 130. In row 2 the flag
        // overrides whatever is computed here.
        pi = 2 * pha + static_cast<int>(time);
        nullPi = nullPha;
        qorfits::writeRow(file);
    });
    EXPECT_EQ(pha, 14);
    qorfits::readRow(file);  // past the end nothing changes
    EXPECT_EQ(pha, 14);
    qorfits::close(file);
    EXPECT_THAT(columnNames(out, "EVENTS"), ElementsAre("TIME", "PI", "PHA"));
    EXPECT_THAT(readColumn(out, "EVENTS", "PI"), ElementsAre(124, -1, 130));
    EXPECT_THAT(readColumn(out, "EVENTS", "PHA"), ElementsAre(12, -999, 14));
    EXPECT_EQ(readKey(out, "EVENTS", "TNULL2"), "-1");
}

TEST_F(Rows, ColumnsAreReadAsAWhole) {
    writeFits(in, {FitsTable("EVENTS", {{"NUMBER", "1I", "", -9},
                                        {"REAL", "1E"},
                                        {"TEXT", "4A"},
                                        {"FLAG", "1L"},
                                        {"LIST", "2J"}})
                       .row({5, 0.5, "one", 1, std::vector<double>{1, 2}})
                       .row({null, null, "", 0, std::vector<double>{3, 4}})});
    qorfits::open(in, "EVENTS", &file);
    const double missing = std::nan("");
    // The same null becomes NaN in a double but stays the raw TNULL value -9 in an int, as the
    // next check shows.
    EXPECT_THAT(qorfits::readColumn<double>(file, "NUMBER"),
                ElementsAre(5, testing::NanSensitiveDoubleEq(missing)));
    EXPECT_THAT(qorfits::readColumn<int>(file, "NUMBER"), ElementsAre(5, -9));
    // The 0.5 is cut to 0, and the NaN takes the value given by ifNull.
    EXPECT_THAT(qorfits::readColumn<int>(file, "REAL", qorfits::ifNull(-1)), ElementsAre(0, -1));
    EXPECT_THAT(qorfits::readColumn<float>(file, "REAL"),
                ElementsAre(0.5, testing::NanSensitiveFloatEq(NAN)));
    EXPECT_THAT(qorfits::readColumn<std::string>(file, "TEXT"), ElementsAre("one", ""));
    EXPECT_THAT(qorfits::readColumn<bool>(file, "FLAG"), ElementsAre(true, false));
    // Reading whole columns must leave the cursor where it was.
    EXPECT_EQ(qorfits::currentRow(file), 1);
    // A whole number has no value for a missing one.
    EXPECT_THAT([&] { qorfits::readColumn<int>(file, "REAL"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("column REAL in row 2")));
    // Two numbers per cell do not fit one value per row, so the column is refused.
    EXPECT_THAT([&] { qorfits::readColumn<int>(file, "LIST"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("LIST")));
}

TEST_F(Rows, NullsGoBothWaysInEveryKindOfColumn) {
    cloneTable({FitsTable("EVENTS", {{"INT", "2J", "", -999}, {"REAL", "1E"}, {"TEXT", "4A"}})
                    .row({std::vector<double>{5, -999}, null, "one"})},
               "EVENTS");
    std::array<int, 2> numbers{};
    std::array<char, 2> nullNumbers{7, 7};
    double real = 0;
    std::string text;
    char nullReal = 7, nullText = 7;
    qorfits::Router router(file);
    router.connectFixedLengthArray(qorfits::readWrite, "INT", numbers.data(), nullNumbers.data(),
                                   2);
    router.connectScalar(qorfits::readWrite, "REAL", real, &nullReal);
    router.connectScalar(qorfits::readWrite, "TEXT", text, &nullText);
    qorfits::readRow(file);
    // The flag is set beside the value, and the buffer still shows the stored -999.
    EXPECT_THAT(numbers, ElementsAre(5, -999));
    EXPECT_THAT(nullNumbers, ElementsAre(0, 1));
    EXPECT_TRUE(std::isnan(real));
    EXPECT_EQ(nullReal, 1);
    EXPECT_EQ(nullText, 0);

    real = 2.5;
    // The flags decide on writing: the first number becomes -999 although the buffer holds
    // something else, and the second loses its null and is stored as 6.
    nullNumbers = {1, 0};
    nullReal = 0;
    // Text has no TNULL here; its null is stored as an empty string.
    nullText = 1;
    numbers[1] = 6;
    qorfits::writeRow(file);
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "EVENTS", "INT"), ElementsAre(-999, 6));
    EXPECT_THAT(readColumn(out, "EVENTS", "REAL"), ElementsAre(2.5));
    EXPECT_THAT(readTextColumn(out, "EVENTS", "TEXT"), ElementsAre(""));
}

TEST_F(Rows, NullsGoBothWaysWithoutAFlag) {
    // ENERGY has 0 for its null and a scale of 0.5, so the null has to be recognised in the stored
    // number. NONE has no null value, but 2^40 is too large for the int it is read into.
    cloneTable({FitsTable("EVENTS", {{"PIXEL", "1I", "", -999},
                                     {"ENERGY", "1J", "", 0},
                                     {"GRADE", "1E"},
                                     {"FLAG", "1L"},
                                     {"NONE", "1K"}})
                    .key("TSCAL2", 0.5)
                    .row({null, null, null, null, 1LL << 40})
                    .row({12, 7, 3, 1, 5})},
               "EVENTS");
    int pixel = 0, grade = 0, flag = 0, none = 0;
    double energy = 0;
    qorfits::Router router(file);
    // The value of ifNull works in both directions: a null is read as -1, and a -1 is written as a
    // null.
    router.connectScalar(qorfits::readWrite, "PIXEL", pixel, qorfits::ifNull(-1));
    router.connectScalar(qorfits::readWrite, "ENERGY", energy);
    router.connectScalar(qorfits::readWrite, "GRADE", grade, qorfits::ifNull(-1));
    router.connectScalar(qorfits::readWrite, "FLAG", flag, qorfits::ifNull(-1));
    router.connectScalar(qorfits::readWrite, "NONE", none, qorfits::ifNull(-1));
    qorfits::readRow(file);
    // NONE is -1 here because its number does not fit, not because the cell is null.
    EXPECT_THAT((std::array{pixel, grade, flag, none}), Each(-1));
    EXPECT_TRUE(std::isnan(energy));
    qorfits::writeRow(file);
    qorfits::nextRow(file);
    qorfits::readRow(file);
    EXPECT_THAT((std::array{pixel, grade, flag, none}), ElementsAre(12, 3, 1, 5));
    EXPECT_EQ(energy, 7);
    pixel = grade = flag = none = -1;
    energy = std::nan("");
    qorfits::writeRow(file);
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "EVENTS", "PIXEL"), ElementsAre(-999, -999));
    // The stored null 0 stays 0 when scaled, so this column shows no -999 or NaN.
    EXPECT_THAT(readColumn(out, "EVENTS", "ENERGY"), ElementsAre(0, 0));
    EXPECT_THAT(readColumn(out, "EVENTS", "GRADE"), Each(testing::IsNan()));
    // Without a TNULL the -1 is stored as an ordinary number, in row 1 in place of 2^40.
    EXPECT_THAT(readColumn(out, "EVENTS", "NONE"), ElementsAre(-1, -1));
    qorfits::open(out, "EVENTS", &file);
    EXPECT_THAT(qorfits::readColumn<double>(file, "FLAG"), Each(testing::IsNan()));
}

TEST_F(Rows, UnitsAreConvertedWhereverTheFileWentMeanwhile) {
    // The scale of 10 applies before the unit: 590 is stored, which means 5900 eV and is read as
    // 5.9 keV. The null must be found before either factor.
    writeFits(in, {FitsTable("LINES", {{"ENERGY", "1J", "eV", -1}, {"WIDTH", "1D", "keV"}})
                       .key("TSCAL1", 10)
                       .row({5900, 0.5})
                       .row({null, 1}),
                   FitsTable("OTHER", {{"ENERGY", "1D", "eV"}}).row({7000})});
    qorfits::open(in, "LINES", &file);
    // A column that does not exist is passed over, and WIDTH is in keV already and keeps its
    // numbers.
    qorfits::convertColumns(file, {"ENERGY", "WIDTH", "ABSENT"}, "keV");
    // Looking for OTHER in between must not undo the conversion, so the second round expects the
    // same numbers.
    for (int visit = 0; visit < 2; ++visit) {
        EXPECT_THAT(qorfits::readColumn<double>(file, "ENERGY"),
                    ElementsAre(testing::DoubleNear(5.9, 1e-12), testing::IsNan()));
        EXPECT_THAT(qorfits::readColumn<double>(file, "WIDTH"), ElementsAre(0.5, 1));
        EXPECT_TRUE(qorfits::HDUExists(file, "OTHER"));
    }
    // The message names the unit of the file, although the column has been converted to keV
    // meanwhile.
    EXPECT_THAT([&] { qorfits::convertColumns(file, {"ENERGY"}, "s"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("ENERGY must be in s, not eV")));
    // The conversion belongs to LINES; a column of the same name elsewhere keeps its eV.
    qorfits::move(file, "OTHER");
    EXPECT_THAT(qorfits::readColumn<double>(file, "ENERGY"), ElementsAre(7000));
}

TEST_F(Rows, ANullNeedsAValueThatStandsForIt) {
    // NONE has no TNULL, 32768 is one more than a 16-bit integer holds, and -1 is below the range
    // of an unsigned byte. Writing a null must fail in these columns rather than store some other
    // number.
    cloneTable(
        {FitsTable("EVENTS", {{"NONE", "1J"}, {"WIDE", "1I", "", 32768}, {"LOW", "1B", "", -1}})
             .row({1, 1, 1})},
        "EVENTS");
    for (const char* column : {"NONE", "WIDE", "LOW"}) {
        int value = 0;
        char isNull = 1;
        qorfits::Router router(file);
        router.connectScalar(qorfits::writeOnly, column, value, &isNull);
        EXPECT_THAT([&] { qorfits::writeRow(file); }, ThrowsMessage<std::runtime_error>(AllOf(
                                                          HasSubstr(column), HasSubstr("TNULL"))));
    }
}

TEST_F(Rows, BitsAreCountedFromTheFirst) {
    cloneTable({FitsTable("EVENTS", {{"STATUS", "11X"}})
                    .row({std::vector<double>{1, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0}})},
               "EVENTS");
    std::array<char, 12> bits;
    // Eleven bits take two bytes. The twelfth slot keeps its 7, which shows that the spare bits of
    // the second byte are not copied.
    bits.fill(7);
    long long count = 12;
    qorfits::Router router(file);
    router.connectBit(qorfits::readWrite, "STATUS", bits.data(), count);
    // Connecting lowers the count from the room offered to the bits the column has.
    EXPECT_EQ(count, 11);
    qorfits::readRow(file);
    EXPECT_THAT(bits, ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 7));
    // The last bit of the column, the third in its second byte.
    bits[10] = 1;
    qorfits::writeRow(file);
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "EVENTS", "STATUS"), ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1));
}

TEST_F(Rows, LongCellsAreRefusedBeforeAByteIsCopied) {
    cloneTable({FitsTable("EVENTS", {{"FIXED", "3J"}, {"LIST", "1PJ"}, {"BITS", "16X"}})
                    .row({std::vector<double>{1, 2, 3}, std::vector<double>{1, 2, 3}, 1})},
               "EVENTS");
    std::array<int, 3> values{};
    std::array<char, 8> bits{};
    long long count = 0, bitCount = 8;
    qorfits::Router router(file);
    // The open file is the copy, yet the message has to name the in.fits it came from.
    const auto names = [](const char* column) {
        return ThrowsMessage<std::runtime_error>(AllOf(HasSubstr(column), HasSubstr("in.fits")));
    };
    EXPECT_THAT(
        [&] { router.connectFixedLengthArray(qorfits::readOnly, "FIXED", &values[0], nullptr, 2); },
        names("FIXED"));
    EXPECT_THAT([&] { router.connectScalar(qorfits::readOnly, "FIXED", values[0]); },
                names("FIXED"));
    EXPECT_THAT([&] { router.connectBit(qorfits::readOnly, "BITS", bits.data(), bitCount); },
                names("BITS"));
    EXPECT_THAT([&] { router.connectBits(qorfits::readOnly, "BITS", bits); }, names("BITS"));
    // The length of a list is known only row by row, so connecting succeeds and the row with three
    // numbers fails on reading.
    router.connectVariableLengthArray(qorfits::readOnly, "LIST", &values[0], count, nullptr, 2);
    EXPECT_THAT([&] { qorfits::readRow(file); }, names("LIST in row 1"));
    // Not even the two numbers that would have fitted are copied.
    EXPECT_THAT(values, Each(0));
}

TEST_F(Rows, AppendedRowsMayHoldListsAndHaveTablesBehindThem) {
    qorfits::create(out, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    qorfits::addEmptyTbl(file, "BEHIND");
    qorfits::insertColAfter(file, "MARK", "1J", "");
    int mark = 42;
    // Stays bound while EVENTS is filled, and must not take part in writes to that table.
    qorfits::Router behind(file);
    behind.connectScalar(qorfits::writeOnly, "MARK", mark);
    qorfits::writeRow(file);

    qorfits::move(file, "EVENTS");
    qorfits::insertColAfter(file, "ROW", "1J", "");
    qorfits::insertColAfter(file, "LIST", "1PI(3)", "");
    int row = 0;
    std::array<int, 3> list{};
    long long count = 0;
    qorfits::Router router(file);
    router.connectScalar(qorfits::writeOnly, "ROW", row);
    router.connectVariableLengthArray(qorfits::writeOnly, "LIST", list.data(), count, nullptr, 3);
    // row is both the counter and the bound variable, so it has to be set before writeRow.
    for (row = 1; row <= 1000; ++row, qorfits::nextRow(file)) {
        // Lengths go 1, 2, 3, 0 and so on. The buffer is filled with three numbers regardless, and
        // those beyond count must not be stored.
        count = row % 4;
        list = {row, -row, 2 * row};
        qorfits::writeRow(file);
        // Keywords and CFITSIO itself see every row so far.
        if (row == 300) {
            EXPECT_EQ(qorfits::getKeyValLLong(file, "NAXIS2"), 300);
        }
        // Adds a header card while rows are still being appended, after which writing has to go
        // on.
        if (row == 500) qorfits::writeKeyValLLong(file, "HALF", row, "");
        if (row == 700) {
            int status = 0;
            long rows = 0;
            fits_get_num_rows(qorfits::cfitsio(file), &rows, &status);
            EXPECT_EQ(rows, 700);
        }
    }
    qorfits::close(file);

    std::vector<double> lists;
    // Row 7 has 7 % 4 = 3 numbers, 7, -7 and 14, and row 8 has none.
    for (int i = 1; i <= 1000; ++i)
        for (int j = 0; j < i % 4; ++j) lists.push_back(j == 0 ? i : j == 1 ? -i : 2 * i);
    std::vector<double> numbers(1000);
    std::iota(numbers.begin(), numbers.end(), 1);
    EXPECT_EQ(readColumn(out, "EVENTS", "ROW"), numbers);
    EXPECT_EQ(readColumn(out, "EVENTS", "LIST"), lists);
    EXPECT_THAT(readColumn(out, "BEHIND", "MARK"), ElementsAre(42));
}

TEST_F(Rows, RewrittenListsMayGrowAndShrink) {
    cloneTable({FitsTable("EVENTS", {{"LIST", "1PE"}})
                    .row({std::vector<double>{1, 2, 3}})
                    .row({std::vector<double>{4, 5}})
                    .row({std::vector<double>{6}}),
                numbered(2, "BEHIND")},
               "EVENTS");
    std::array<double, 4> list{};
    std::array<char, 4> nulls{};
    long long count = 0;
    qorfits::Router router(file);
    router.connectVariableLengthArray(qorfits::readWrite, "LIST", list.data(), count, nulls.data(),
                                      4);
    const long long counts[] = {0, 4, 1};
    for (; qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        // Reading has just set count and the flags, so both are changed after readRow and before
        // writeRow.
        count = counts[qorfits::currentRow(file) - 1];
        // Turns the 6 of row 3 into a null, which a real column stores as NaN.
        nulls[0] = qorfits::currentRow(file) == 3;
        qorfits::writeRow(file);
    }
    // Row 1 was emptied in the loop and has to read back with no numbers.
    qorfits::firstRow(file);
    qorfits::readRow(file);
    EXPECT_EQ(count, 0);
    list = {7, 8};
    nulls = {};
    count = 2;
    // lastRow and nextRow together lead to one past the end, where writeRow appends row 4.
    qorfits::lastRow(file);
    qorfits::nextRow(file);
    qorfits::writeRow(file);
    // To ask for the size closes the gaps that the rewritten lists have left.
    EXPECT_EQ(qorfits::getKeyValLLong(file, "NAXIS2"), 4);
    qorfits::readRow(file);
    EXPECT_THAT(list, ElementsAre(7, 8, _, _));
    qorfits::close(file);
    const std::vector<double> stored = readColumn(out, "EVENTS", "LIST");
    // The lengths are 0, 4, 1 and 2. Row 2 grew from 4, 5 to four numbers with what the buffer
    // still held: the 3 from row 1 and a zero.
    ASSERT_EQ(stored.size(), 7);
    EXPECT_EQ(stored[6], 8);
    EXPECT_THAT(std::vector<double>(stored.begin(), stored.begin() + 4), ElementsAre(4, 5, 3, 0));
    EXPECT_TRUE(std::isnan(stored[4]));
    EXPECT_THAT(readColumn(out, "BEHIND", "ROW"), ElementsAre(1, 2));
}

TEST_F(Rows, ListsStayWithTheirRowsWhenColumnsCome) {
    cloneTable({FitsTable("EVENTS", {{"LIST", "1PI"}})
                    .key("TZERO1", 32768)
                    .row({std::vector<double>{40000, 1}})
                    .row({std::vector<double>{2}}),
                numbered(2, "BEHIND")},
               "EVENTS");
    // Rows grow from 8 to 3008 bytes, so the heap behind them moves while the descriptors must
    // still find their lists.
    qorfits::insertColBefore(file, "NEW", "3000B", "LIST");
    std::array<int, 3> list{};
    long long count = 0;
    qorfits::Router router(file);
    router.connectVariableLengthArray(qorfits::readWrite, "LIST", list.data(), count);
    for (; qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        // Appends a number behind those read; row 1 then fills the three slots. With TZERO 32768
        // the 65535 is stored as 32767, the largest 16-bit integer.
        list[count++] = 65535;
        qorfits::writeRow(file);
    }
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "EVENTS", "LIST"), ElementsAre(40000, 1, 65535, 2, 65535));
    EXPECT_THAT(readColumn(out, "BEHIND", "OTHER"), ElementsAre(3, 6));
}

TEST_F(Rows, AGapBeforeTheHeapStaysWhenColumnsCome) {
    // The last two of three rows become the gap.
    writeFits(in, {FitsTable("EVENTS", {{"LIST", "1PI"}})
                       .key("GAP", 24)
                       .row({std::vector<double>{5, 6}})
                       .row({std::vector<double>{}})
                       .row({std::vector<double>{}})});
    // Turns three rows of 8 bytes into one row and a gap of 16. The heap stays at byte 24, and
    // PCOUNT grows from the 4 bytes of its numbers to 20, with the gap included.
    std::string text = readText(in);
    const std::pair<std::string, std::string> changes[] = {
        {"GAP     =", "THEAP   ="},
        {"NAXIS2  =                    3", "NAXIS2  =                    1"},
        {"PCOUNT  =                    4", "PCOUNT  =                   20"}};
    // Old and new texts are equally long, so the header cards and the data behind them keep their
    // places.
    for (const auto& [old, changed] : changes) {
        ASSERT_NE(text.find(old), std::string::npos) << old;
        text.replace(text.find(old), old.size(), changed);
    }
    writeText(in, text);
    qorfits::clone(in + "[EVENTS]", out, &file, true);
    qorfits::insertColAfter(file, "NEW", "3000B", "");
    qorfits::close(file);
    // One row of 3008 bytes plus the gap of 16.
    EXPECT_EQ(readKey(out, "EVENTS", "THEAP"), "3024");
    EXPECT_THAT(readColumn(out, "EVENTS", "LIST"), ElementsAre(5, 6));

    // New rows take the gap's place.
    const std::string longer = folder / "longer.fits";
    qorfits::clone(out + "[EVENTS]", longer, &file, true);
    std::array<int, 2> list{7, 8};
    long long count = 2;
    qorfits::Router router(file);
    router.connectVariableLengthArray(qorfits::writeOnly, "LIST", list.data(), count);
    // The cursor starts at row 1, so nextRow comes before writeRow and leads past the end both
    // times.
    for (int row = 0; row < 2; ++row) {
        qorfits::nextRow(file);
        qorfits::writeRow(file);
    }
    qorfits::close(file);
    EXPECT_THAT(readColumn(longer, "EVENTS", "LIST"), ElementsAre(5, 6, 7, 8, 7, 8));
}

TEST_F(Rows, ColumnsAndKeywordsComeAtAnyTime) {
    cloneTable({numbered(500), numbered(3, "BEHIND")}, "EVENTS");
    int row = 0, added = 0;
    qorfits::Router router(file);
    router.connectScalar(qorfits::readWrite, "ROW", row);
    // Half the rows are changed before the columns come, so pending changes have to survive the
    // move to a wider row.
    for (; qorfits::currentRow(file) <= 250; qorfits::nextRow(file)) {
        qorfits::readRow(file);
        row = -row;
        qorfits::writeRow(file);
    }
    qorfits::insertColBefore(file, "ADDED", "1I", "");
    qorfits::setTUnit(file, "ADDED", "chan");
    qorfits::insertColAfter(file, "LAST", "1D", "OTHER");
    EXPECT_TRUE(qorfits::haveColumn(file, "LAST"));
    EXPECT_EQ(qorfits::columnUnits(file, "ADDED"), "chan");
    // These take 40000 bytes at 80 per card, so the data behind the header has to be moved.
    for (int i = 0; i < 500; ++i)
        qorfits::writeKeyComment(file, "more than the header has room for");
    router.connectScalar(qorfits::writeOnly, "ADDED", added);
    // Neither the new columns nor the comments may move the cursor.
    EXPECT_EQ(qorfits::currentRow(file), 251);
    for (; qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        // ROW has been shifted behind ADDED, and its earlier binding must still find it.
        EXPECT_EQ(row, qorfits::currentRow(file));
        // Taken before the sign changes, or the remainder would be negative.
        added = row % 100;
        row = -row;
        qorfits::writeRow(file);
    }
    qorfits::close(file);

    EXPECT_THAT(columnNames(out, "EVENTS"), ElementsAre("ADDED", "ROW", "OTHER", "LAST"));
    std::vector<double> rows, others, addeds;
    for (int i = 1; i <= 500; ++i) {
        rows.push_back(-i);
        others.push_back(3 * i);
        addeds.push_back(i > 250 ? i % 100 : 0);
    }
    EXPECT_EQ(readColumn(out, "EVENTS", "ROW"), rows);
    EXPECT_EQ(readColumn(out, "EVENTS", "OTHER"), others);
    EXPECT_EQ(readColumn(out, "EVENTS", "ADDED"), addeds);
    EXPECT_THAT(readColumn(out, "EVENTS", "LAST"), Each(0));
    EXPECT_THAT(readColumn(out, "BEHIND", "OTHER"), ElementsAre(3, 6, 9));
}

TEST_F(Rows, ANewTableCanBeReadFromItsStart) {
    constexpr int count = 70000;  // a little more than the window holds
    qorfits::create(out, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    qorfits::insertColAfter(file, "ROW", "1K", "");
    int row = 0;
    qorfits::Router router(file);
    router.connectScalar(qorfits::readWrite, "ROW", row);
    for (row = 1; row <= count; ++row, qorfits::nextRow(file)) qorfits::writeRow(file);
    // The file is not closed in between, so the first rows have to come back from where they were
    // put when the later ones were written.
    for (qorfits::firstRow(file); qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        ASSERT_EQ(row, qorfits::currentRow(file));
    }
}

TEST_F(Rows, EarlierRowsMayBeRewrittenInTheLoop) {
    // More rows than the window holds, and every size of step back, near and far.
    constexpr int count = 150000;
    qorfits::create(out, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    qorfits::insertColAfter(file, "ROW", "1J", "");
    qorfits::insertColAfter(file, "SEEN", "1J", "");
    int row = 0, seen = 0;
    qorfits::Router router(file);
    router.connectScalar(qorfits::readWrite, "ROW", row);
    router.connectScalar(qorfits::readWrite, "SEEN", seen);
    for (row = 1; row <= count; ++row, qorfits::nextRow(file)) qorfits::writeRow(file);
    for (qorfits::firstRow(file); qorfits::readOK(file); qorfits::nextRow(file)) {
        const long long current = qorfits::currentRow(file);
        qorfits::readRow(file);
        ASSERT_EQ(row, current);
        if (current % 1000 != 0) continue;
        // From row 1000 this goes to 500, from 150000 to 75000.
        qorfits::gotoRow(file, current - current / 2);
        // Needed before the write: both columns are bound, and without it ROW would receive the
        // number of the later row.
        qorfits::readRow(file);
        ++seen;
        qorfits::writeRow(file);
        // Without the way back, nextRow would go on from the earlier row.
        qorfits::gotoRow(file, current);
    }
    qorfits::close(file);
    const std::vector<double> marks = readColumn(out, "EVENTS", "SEEN");
    // Multiples of 500 up to 75000 were visited once each and hold 1; the others hold 0.
    for (int i = 1; i <= count; ++i) ASSERT_EQ(marks[i - 1], i % 500 == 0 && i <= count / 2) << i;
}

TEST_F(Rows, LongTablesTakeANewColumn) {
    constexpr int count = 200000;  // more than are moved at a time
    cloneTable({numbered(count)}, "EVENTS");
    // The column goes between the two others, so every row is taken apart and widened from 8 to 12
    // bytes.
    qorfits::insertColAfter(file, "ADDED", "1J", "ROW");
    qorfits::close(file);
    std::vector<double> numbers(count);
    std::iota(numbers.begin(), numbers.end(), 1);
    EXPECT_EQ(readColumn(out, "EVENTS", "ROW"), numbers);
}

TEST_F(Rows, BindingsServeAgainWhenTheirTableIsCurrent) {
    cloneTable({numbered(2, "ONE"), numbered(3, "TWO")}, "ONE");
    int one = 0, two = 0;
    qorfits::Router router(file);
    router.connectScalar(qorfits::readOnly, "ROW", one);
    qorfits::move(file, "TWO");
    router.connectScalar(qorfits::readOnly, "OTHER", two);
    qorfits::lastRow(file);
    qorfits::readRow(file);
    // The binding to table ONE rests while TWO is current, so its variable is not touched.
    EXPECT_EQ(one, 0);
    EXPECT_EQ(two, 9);
    qorfits::move(file, "ONE");
    // Changing the table puts the cursor on its first row.
    EXPECT_EQ(qorfits::currentRow(file), 1);
    qorfits::nextRow(file);
    qorfits::readRow(file);
    EXPECT_EQ(one, 2);
    EXPECT_EQ(two, 9);
    // After this, reading row 1 changes nothing, and the variable keeps the 2 of row 2.
    router.clearConnections();
    qorfits::firstRow(file);
    qorfits::readRow(file);
    EXPECT_EQ(one, 2);
}

TEST_F(Rows, WideRowsKeepWhatIsNotBound) {
    // BULK puts 80000 bytes between FIRST and the bound columns. What is not bound must survive
    // when A is written.
    FitsTable table("GRID", {{"FIRST", "1J"}, {"BULK", "20000J"}, {"A", "1J"}, {"B", "2J"}});
    for (int row = 1; row <= 3; ++row)
        table.row({row, std::vector<double>(20000, row), row, std::vector<double>(2, row)});
    cloneTable({table}, "GRID");
    int a = 0;
    std::array<int, 2> b{};
    qorfits::Router router(file);
    router.connectScalar(qorfits::readWrite, "A", a);
    router.connectFixedLengthArray(qorfits::readOnly, "B", b.data(), nullptr, 2);
    for (; qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        EXPECT_THAT(b, Each(a));
        a *= 10;
        qorfits::writeRow(file);
    }
    // The loop has ended one past the last row, so this appends row 4, whose unbound cells have to
    // be zero.
    a = 40;
    qorfits::writeRow(file);
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "GRID", "A"), ElementsAre(10, 20, 30, 40));
    EXPECT_THAT(readColumn(out, "GRID", "FIRST"), ElementsAre(1, 2, 3, 0));
    std::vector<double> bulk = readColumn(out, "GRID", "BULK");
    // 20000 times 1 + 2 + 3; the appended row adds nothing.
    EXPECT_EQ(std::accumulate(bulk.begin(), bulk.end(), 0.0), 20000 * 6);
}

TEST_F(Rows, EmptiedTablesGrowAgain) {
    cloneTable({numbered(300), numbered(2, "BEHIND")}, "EVENTS");
    int row = 5;
    qorfits::Router router(file);
    router.connectScalar(qorfits::writeOnly, "ROW", row);
    // The cursor stands on row 300 when the rows vanish, and the next write must still land in row
    // 1.
    qorfits::lastRow(file);
    qorfits::removeAllRows(file);
    EXPECT_FALSE(qorfits::readOK(file));
    qorfits::writeRow(file);
    qorfits::close(file);
    EXPECT_THAT(readColumn(out, "EVENTS", "ROW"), ElementsAre(5));
    // The unbound cell is zero and shows nothing of the removed rows.
    EXPECT_THAT(readColumn(out, "EVENTS", "OTHER"), ElementsAre(0));
    EXPECT_THAT(readColumn(out, "BEHIND", "ROW"), ElementsAre(1, 2));
}

TEST_F(Rows, TheCursorStaysOnTheTable) {
    writeFits(in, {numbered(3), FitsTable("EMPTY", {{"ROW", "1J"}})});
    qorfits::open(in, "EVENTS", &file);
    // gotoRow refuses row 4 of three in this file, while nextRow below may reach it.
    EXPECT_THAT([&] { qorfits::gotoRow(file, 4); },
                ThrowsMessage<std::runtime_error>(HasSubstr("no row 4 in " + in + "[EVENTS]")));
    qorfits::lastRow(file);
    EXPECT_TRUE(qorfits::atLastRow(file));
    qorfits::nextRow(file);
    qorfits::nextRow(file);
    // The second nextRow stays one past the end instead of going further.
    EXPECT_EQ(qorfits::currentRow(file), 4);
    EXPECT_FALSE(qorfits::readOK(file));
    qorfits::move(file, "EMPTY");
    qorfits::lastRow(file);
    EXPECT_FALSE(qorfits::readOK(file));
    // HDU 1 is the primary one and no table, so there are no rows to read.
    qorfits::move(file, 1);
    EXPECT_FALSE(qorfits::readOK(file));
    EXPECT_EQ(qorfits::numRows(file), 0);
}
