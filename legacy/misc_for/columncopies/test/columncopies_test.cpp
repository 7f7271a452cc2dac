/*
 * Runs the copying and reading routines on small tables and checks what ends up in the files. A
 * copying test writes in.fits and out.fits, lets copy() call a routine twice with the same row
 * counters, and reads the output back from disk. The last test needs no output file and calls the
 * two cell readers directly. Where a single column fails, the test looks at the text written as
 * errors, since status is 0 either way.
 */
#include "columncopies/columncopies.h"

#include <algorithm>

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/fitsunit.h"
#include "testing/scratchfolder.h"

using std::string;
using testing::ElementsAre, testing::HasSubstr, testing::IsNan;

namespace {

using Copy = decltype(fimcol_);

class ColumnCopies : public testing::Test {
protected:
    /// Copies rows in two calls, and returns what was written as errors.
    string copy(Copy* routine, const std::vector<int>& columns, int first, int second) const {
        const FitsUnit input(folder / "in.fits[T]"), output(folder / "out.fits[T]", READWRITE);
        // Shared by both calls: the second goes on at the rows where the first has left them.
        int inputRow = 1, outputRow = 1, status = 0;
        const int count = static_cast<int>(columns.size()), binary = 2;
        testing::internal::CaptureStderr();
        for (const int rows : {first, second})
            routine(&input.number, &output.number, &inputRow, &outputRow, &count, &rows, "",
                    columns.data(), &binary, &status, 0);
        // Both rows must end one behind the last copied row, also when the second call copies 0
        // rows.
        EXPECT_EQ(std::tuple(inputRow, outputRow, status),
                  std::tuple(first + second + 1, first + second + 1, 0));
        return testing::internal::GetCapturedStderr();
    }
    std::vector<double> column(const string& name) const {
        return readColumn(folder / "out.fits", "T", name);
    }
    void write(const FitsTable& input, const FitsTable& output) const {
        writeFits(folder / "in.fits", {input});
        writeFits(folder / "out.fits", {output});
    }
    const ScratchFolder folder;
};

}  // namespace

TEST_F(ColumnCopies, StoredValuesStayAsTheyAre) {
    FitsTable input("T", {{"A", "3J"}, {"K", "1K"}, {"X", "12X"}, {"N", "4A"}, {"S", "1I"}});
    // S is scaled in the input but not in the output, so its stored values can't simply be taken
    // over.
    input.key("TSCAL5", 0.1);
    for (int i = 1; i <= 5; ++i)
        input.row({std::vector<double>{i * 1.0, i * 10.0, i * 100.0}, i,
                   std::vector<double>{1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}, "r" + std::to_string(i),
                   i});
    // The output starts with one row, so copying five overwrites that one and adds four.
    write(
        input,
        FitsTable("T",
                  {{"N", "4A"}, {"OLD", "1J"}, {"A", "3J"}, {"K", "1K"}, {"X", "12X"}, {"S", "1D"}})
            .row({"", 7, std::vector<double>{0, 0, 0}, 0, std::vector<double>(12, 0), 0}));
    // The list goes by output column: N comes from input column 4, OLD from none, then A, K, X and
    // S from 1, 2, 3 and 5.
    EXPECT_EQ(copy(fimcol_, {4, 0, 1, 2, 3, 5}, 3, 2), "");
    EXPECT_THAT(readTextColumn(folder / "out.fits", "T", "N"),
                ElementsAre("r1", "r2", "r3", "r4", "r5"));
    // A column without a source keeps its 7, and the added rows hold 0.
    EXPECT_THAT(column("OLD"), ElementsAre(7, 0, 0, 0, 0));
    EXPECT_EQ(column("A"), readColumn(folder / "in.fits", "T", "A"));
    EXPECT_EQ(column("X"), readColumn(folder / "in.fits", "T", "X"));
    EXPECT_THAT(column("K"), ElementsAre(1, 2, 3, 4, 5));
    // Row 3 is three times row 1 whether or not the scale was applied on writing; the check below
    // keeps a column of zeros from passing.
    EXPECT_NEAR(column("S")[2], column("S")[0] * 3, 1e-12);
    EXPECT_GT(column("S")[0], 0);
}

TEST_F(ColumnCopies, RealsAreRoundedToWholeNumbers) {
    // Cutting off the decimals would give 0 and -1 instead of 1 and -2.
    write(FitsTable("T", {{"A", "1D"}}).row({0.9}).row({-1.6}), FitsTable("T", {{"A", "1J"}}));
    EXPECT_EQ(copy(fimcol_, {1}, 1, 1), "");
    EXPECT_THAT(column("A"), ElementsAre(1, -2));
}

TEST_F(ColumnCopies, ListsAreCopiedWhole) {
    std::vector<double> longList(3000);
    for (int i = 0; i < 3000; ++i) longList[i] = i;
    // P has the same type in both tables, while E must be converted from float to double. The
    // empty lists in row 2 must stay empty.
    write(FitsTable("T", {{"P", "1PJ"}, {"E", "1PE"}})
              .row({longList, std::vector<double>{1.5}})
              .row({std::vector<double>{}, std::vector<double>{}})
              .row({std::vector<double>{8, 9}, std::vector<double>{2.5, 3.5}}),
          FitsTable("T", {{"P", "1PJ"}, {"E", "1PD"}}));
    // The second routine writes over the rows that the first one filled, so the table must still
    // have 3 rows.
    for (Copy* routine : {fimcol_, fnmcol_}) {
        EXPECT_EQ(copy(routine, {1, 2}, 2, 1), "");
        EXPECT_EQ(countRows(folder / "out.fits", "T"), 3);
        const FitsUnit unit(folder / "out.fits[T]");
        const long lengths[] = {3000, 0, 2};
        for (int row = 1; row <= 3; ++row) {
            // Starts at -1, so that a length left unset can't pass for the empty list of row 2.
            long length = -1, offset = 0;
            int status = 0;
            fits_read_descript(unit.file(), 1, row, &length, &offset, &status);
            EXPECT_EQ(length, lengths[row - 1]);
        }
        double last = 0;
        int status = 0;
        // Element 3000 of row 1, the end of the long list; the read after it takes element 2 of
        // row 3.
        fits_read_col(unit.file(), TDOUBLE, 1, 1, 3000, 1, nullptr, &last, nullptr, &status);
        EXPECT_EQ(last, 2999);
        fits_read_col(unit.file(), TDOUBLE, 2, 3, 2, 1, nullptr, &last, nullptr, &status);
        EXPECT_EQ(last, 3.5);
        EXPECT_EQ(status, 0);
    }
}

TEST_F(ColumnCopies, NullsBecomeThoseOfTheOutput) {
    std::vector<double> cell(500, 3), many(70000, 6);
    // Two nulls far apart in one cell, so replacing just the first one would be noticed.
    cell[0] = cell[449] = -9;
    many[0] = -9;
    write(FitsTable("T", {{"A", "500J", "", -9}, {"B", "1J", "", -9}, {"C", "70000J", "", -9}})
              .row({cell, -9, many})
              .row({std::vector<double>(500, 4), 1, std::vector<double>(70000, 2)}),
          FitsTable("T", {{"A", "500J", "", -99}, {"B", "1E"}, {"C", "70000J"}}));
    // 314 is the library's NO_NULL. It is about C, an integer column whose output names no null
    // value; A has -99, and B can hold NaN.
    EXPECT_THAT(copy(fnmcol_, {1, 2, 3}, 2, 0), HasSubstr("Error Status Returned :  314"));
    const std::vector<double> copied = column("A");
    EXPECT_EQ(std::ranges::count(copied, -99), 2);
    EXPECT_EQ(std::pair(copied[0], copied[449]), std::pair(-99.0, -99.0));
    EXPECT_THAT(column("B"), ElementsAre(IsNan(), 1));
    // C is copied in spite of the error: its null stays the plain number -9, and the second row
    // arrives too.
    const std::vector<double> kept = column("C");
    EXPECT_EQ(std::tuple(kept[0], kept[1], kept.back()), std::tuple(-9, 6, 2));
}

/// The rows are too long to be copied together.
TEST_F(ColumnCopies, NullsNeedntFit) {
    std::vector<double> one(70000, 6), two(70000, 2);
    // -99999 lies outside the 16 bits of the output columns, so it can't be carried over as a
    // number.
    one[0] = -99999;
    write(FitsTable("T", {{"A", "70000J", "", -99999}}).row({one}).row({two}),
          FitsTable("T", {{"KNOWN", "70000I", "", -99}, {"UNKNOWN", "70000I"}}));
    // One input column may feed several output columns.
    EXPECT_THAT(copy(fnmcol_, {1, 1}, 2, 0), HasSubstr("Error Status Returned :  314"));
    // With a null value of its own, the output gets -99; without one, the number ends at the
    // lowest that 16 bits hold, -32768.
    for (const auto& [name, first] : {std::pair("KNOWN", -99), std::pair("UNKNOWN", -32768)}) {
        const std::vector<double> copied = column(name);
        EXPECT_EQ(std::tuple(copied[0], copied[1], copied.back()), std::tuple(first, 6, 2)) << name;
    }
}

TEST_F(ColumnCopies, UndefinedComplexNumbersStayUndefined) {
    const std::vector<double> undefined{NAN, NAN}, number{1, 2};
    write(FitsTable("T", {{"Z", "1C"}}).row({undefined}).row({number}),
          FitsTable("T", {{"Z", "1M"}}));
    EXPECT_EQ(copy(fnmcol_, {1}, 2, 0), "");
    EXPECT_THAT(column("Z"), ElementsAre(IsNan(), 1)) << "the real parts";
}

TEST_F(ColumnCopies, AsciiTablesGetANullText) {
    write(FitsTable("T", {{"A", "1J", "", -9}}).row({-9}).row({5}), FitsTable("T", {{"A", "1J"}}));
    // Each cell is as wide as its format. In I6, "NaN" is filled up with three blanks before the 5
    // set to the right; I2 and I1 have no room for "NaN" and get "*".
    const struct {
        string format, null, cells;
    } cases[] = {{"I6", "NaN", "NaN        5"}, {"I2", "*", "*  5"}, {"I1", "*", "*5"}};
    for (auto [format, nullText, cells] : cases) {
        fitsfile* file = nullptr;
        int status = 0;
        char name[] = "A", *names[] = {name}, *formats[] = {format.data()};
        // The "!" lets the library replace the binary output table with an ASCII one that has no
        // rows yet.
        fits_create_file(&file, ("!" + (folder / "out.fits")).c_str(), &status);
        fits_create_tbl(file, ASCII_TBL, 0, 1, names, formats, nullptr, "T", &status);
        fits_close_file(file, &status);
        ASSERT_EQ(status, 0);
        EXPECT_EQ(copy(fnmcol_, {1}, 2, 0), "") << format;
        EXPECT_EQ(readKey(folder / "out.fits", "T", "TNULL1"), nullText);
        EXPECT_THAT(readText(folder / "out.fits"), HasSubstr(cells));
        // The null cell reads back as 0 here.
        EXPECT_THAT(column("A"), ElementsAre(0, 5)) << format;
    }
}

TEST_F(ColumnCopies, VectorsOfACell) {
    std::vector<double> cell(1000);
    for (int i = 0; i < 1000; ++i) cell[i] = i + 1;
    // Element 401 is null, which lies in the second of the chunks of 360 that fgetdval_ reads.
    cell[400] = -9;
    writeFits(folder / "in.fits", {FitsTable("T", {{"A", "1000J", "", -9}}).row({cell})});
    const FitsUnit unit(folder / "in.fits[T]");
    const int column = 1, row = 1, places[] = {2, 3}, axes[] = {10, 5}, two = 2, all = 1000;
    double values[10] = {}, sum = 0;
    int status = 0, count = 0;
    xfvv_(&unit.number, &column, &row, places, axes, &two, values, &status);
    // Places 2, 3 in axes 10, 5 begin at element 2 + 2 * 10 = 22. Nine elements are left on the
    // first axis, so the tenth value stays 0.
    EXPECT_THAT(values, ElementsAre(22, 23, 24, 25, 26, 27, 28, 29, 30, 0));
    fgetdval_(&unit.number, &column, &all, &row, nullptr, &sum, &count, &status);
    // 1 to 1000 add up to 500500, less the 401 that the null took the place of.
    EXPECT_EQ(std::tuple(sum, count, status), std::tuple(500500.0 - 401, 999, 0));
    // The table has a single row, so reading row 2 must fail.
    const int missing = 2;
    testing::internal::CaptureStderr();
    xfvv_(&unit.number, &column, &missing, places, axes, &two, values, &status);
    EXPECT_NE(status, 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("** XFVV ERROR1.0.0"));
}
