/*
 * Sends values through a single FITS table cell and checks what comes back. Each test builds a
 * OneCell for a column format, writes a variable through one Router and reads it through another,
 * often as a different type, so the conversions of both directions show in the result. Values that
 * the column or the variable can't hold must throw, with the column, the row and the file in the
 * message.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <cstring>

#include "qorfits.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::NanSensitiveDoubleEq;
using testing::ThrowsMessage;

namespace {

/// A table for one cell, which variables of all types write and read.
class OneCell {
public:
    explicit OneCell(const std::string& format) : OneCell(FitsTable("CELL", {{"VALUE", format}})) {}
    OneCell(const std::string& format, double scale, double zero)
        : OneCell(FitsTable("CELL", {{"VALUE", format}}).key("TSCAL1", scale).key("TZERO1", zero)) {
    }
    ~OneCell() { qorfits::close(file); }

    template <typename T>
    void write(T value) {
        qorfits::Router router(file);
        router.connectScalar(qorfits::writeOnly, "VALUE", value);
        qorfits::writeRow(file);
    }
    template <typename T>
    T read() {
        T value{};
        qorfits::Router router(file);
        router.connectScalar(qorfits::readOnly, "VALUE", value);
        qorfits::readRow(file);
        return value;
    }

private:
    // Both public constructors end here. The table is written to cell.fits and then cloned, so
    // that write works on the copy; move must come last, as write and read use the extension where
    // the handle stands.
    explicit OneCell(const FitsTable& table) {
        writeFits(path, {table});
        qorfits::clone(path, folder / "copy.fits", &file, false);
        qorfits::move(file, "CELL");
    }

    // The order of these members matters, since path is built from folder.
    ScratchFolder folder;
    std::string path = folder / "cell.fits";
    qorfits::FilePtr file = nullptr;
};

}  // namespace

// With TSCAL 0.5 the value 1.4 becomes 1.4 / 0.5 = 2.8, is stored as 3 and read as 1.5. With the
// offset alone, 40000.6 - 32768 = 7232.6 is stored as 7233 and read as 40001.
TEST(Conversion, RealsBecomeWhatCfitsioMakesOfThem) {
    const struct {
        const char *what, *format;
        double scale, zero, written, read;
    } cases[] = {
        {"an unscaled integer column cuts off", "1J", 1, 0, 2.9, 2},
        {"towards zero", "1J", 1, 0, -2.9, -2},
        {"a scaled one rounds", "1J", 0.5, 0, 1.4, 1.5},
        {"also below zero", "1J", 0.5, 0, -1.4, -1.5},
        {"and with an offset alone", "1I", 1, 32768, 40000.6, 40001},
        {"reals keep their fraction", "1D", 1, 0, 0.1, 0.1},
        {"scaled ones too", "1D", 2, 1, 0.1, 0.1},
        {"a NaN stays one", "1E", 1, 0, NAN, NAN},
    };
    for (const auto& [what, format, scale, zero, written, read] : cases) {
        OneCell cell(format, scale, zero);
        cell.write(written);
        EXPECT_THAT(cell.read<double>(), NanSensitiveDoubleEq(read)) << what;
    }
}

TEST(Conversion, WholeOffsetsLoseNoDigit) {
    // Unsigned 64-bit integers are stored less 2^63, which no double could subtract exactly.
    OneCell cell("1W");
    // 9007199254740993 is 2^53 + 1, the first whole number that a double can't hold, and the last
    // value is 2^64 - 1, the largest of its type.
    for (const unsigned long long value : {0ULL, 9007199254740993ULL, 18446744073709551615ULL}) {
        cell.write(value);
        EXPECT_EQ(cell.read<unsigned long long>(), value);
    }
}

TEST(Conversion, BytesKeepTheirBits) {
    OneCell cell("1B");
    cell.write<char>(-1);
    EXPECT_EQ(cell.read<int>(), 255);
    EXPECT_EQ(cell.read<char>(), -1);
}

TEST(Conversion, LogicalsAreZeroAndOne) {
    OneCell cell("1L");
    cell.write(5);
    EXPECT_EQ(cell.read<int>(), 1);
    cell.write(0);
    EXPECT_EQ(cell.read<double>(), 0);
}

TEST(Conversion, NothingIsCutToFit) {
    // Gives back a task instead of writing at once, because ThrowsMessage has to make the call
    // itself to catch the exception.
    const auto write = [](const char* format, double zero, auto value) {
        return [=] { OneCell(format, 1, zero).write(value); };
    };
    const auto outsideIn = [](const char* file) {
        return ThrowsMessage<std::runtime_error>(
            testing::AllOf(HasSubstr("column VALUE in row 1"), HasSubstr(file)));
    };
    const auto outside = outsideIn("copy.fits[CELL]");
    EXPECT_THAT(write("1I", 0, 32768), outside);
    // The offset 32768 makes the column run from 0 to 65535, so -1 is just below its range.
    EXPECT_THAT(write("1I", 32768, -1), outside);
    EXPECT_THAT(write("1B", 0, -1), outside);
    EXPECT_THAT(write("1J", 0, 3e9), outside);
    EXPECT_THAT(write("1J", 0, NAN), outside);
    EXPECT_THAT(write("1E", 0, 1e300), outside);
    EXPECT_THAT(write("1K", 0, 0x1p63), outside);
    EXPECT_THAT(write("3A", 0, std::string("four")), outside);
    // The column holds 40000 well, but a short ends at 32767, so here the reading fails. Its
    // message names the file that was cloned, whereas a failed write names the copy.
    EXPECT_THAT(
        [] {
            OneCell cell("1J");
            cell.write(40000);
            cell.read<short>();
        },
        outsideIn("cell.fits[CELL]"));
}

TEST(Conversion, TextsArePaddedAndTrimmed) {
    OneCell cell("8A");
    cell.write(std::string(" ab c"));
    EXPECT_EQ(cell.read<std::string>(), " ab c");
}
