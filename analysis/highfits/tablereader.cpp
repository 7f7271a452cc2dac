/*
 * Reads a binary table in blocks of rows and hands out its cells as numbers, flags or text. The
 * constructor checks that the file holds all rows, then sets up the column buffers from the header
 * in memory. After that, find gives a column's index, read fills the buffers, and the other
 * functions take cells from them. Their column must be one that find returned for that kind, and
 * their row counts from 0 within the block last read, below the number that read returned.
 */
#include "tablereader.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls/fitscalls.h"
#include "reports/reports.h"

namespace highfits {

namespace {

template <typename T>
double elementOf(const void* data, std::size_t index) {
    return static_cast<double>(static_cast<const T*>(data)[index]);
}

/// Throws when the header promises more rows than the file has.
fitsfile* complete(fitsfile* file) {
    int status = 0;
    fitscalls::countRows(file, &status);
    // Only this status throws; after other failures the constructor goes on.
    if (status != END_OF_FILE) return file;
    throw reports::Failure()
        .line("the table '%s' is cut short\n",
              fitscalls::readKey<std::string>(file, "EXTNAME").value_or("").c_str())
        .line("in '%s' file.\n", cfitsiostate::fileName(file));
}

/// Lets the header say that scaled columns hold doubles, so that their buffers do: whole numbers
/// have fractions then, or are too large for their own type.
void widenScaled(fitsfile* file, FitsHeader& header) {
    int number = 0;
    for (const tcolumn& column : cfitsiostate::columns(file)) {
        const std::string format = "TFORM" + std::to_string(++number);
        // A column of "10I" with a TSCAL of 0.1 becomes "10D". Only the header in memory changes,
        // not the file.
        if (column.tscale != 1 || column.tzero != 0)
            SetSVal(&header, format.c_str(), (std::to_string(column.trepeat) + "D").c_str());
    }
}

bool isNumber(ValueType type) {
    return type != valueBits && type != valueText && type != valueLogical;
}

}  // namespace

TableReader::TableReader(fitsfile* file, int rowsAtOnce)
    : file_(complete(file)), header_(RetrieveFitsHeader(file)) {
    if (header_.type != BINARY_TBL) return;
    // Has to come before GetBintableStructure, which sets up the table from this header.
    widenScaled(file, header_);
    GetBintableStructure(&header_, &table_, rowsAtOnce, 0, nullptr);
}

int TableReader::find(const char* name, Case letterCase, Kind kind) const {
    const int column =
        letterCase == Case::matters ? ColNameMatch(name, &table_) : GetColNameIndx(&table_, name);
    // A column without elements counts as missing, as does one of the wrong kind below.
    if (column < 0 || repeat(column) == 0) return -1;
    const ValueType type = table_.type[column];
    // The repeat count of a bit column is in bytes here. Wider ones don't fit, since flags returns
    // 16 bits.
    constexpr unsigned flagBytes = 2;
    const bool fits = kind == Kind::text ? type == valueText
                      : kind == Kind::number
                          ? isNumber(type)
                          : isNumber(type) || (type == valueBits && repeat(column) <= flagBytes);
    return fits ? column : -1;
}

long TableReader::read(long firstRow) {
    firstRow_ = firstRow;
    // Goes in as the number of rows wanted, a full buffer. An empty table and a failure both give
    // 0.
    rowsRead_ = table_.rowsPerBuffer;
    if (rowCount() == 0 || ReadBintable(file_, &table_, 0, nullptr, firstRow, &rowsRead_))
        rowsRead_ = 0;
    return rowsRead_;
}

double TableReader::number(int column, long row, unsigned element) const {
    const void* data = table_.data[column];
    // With 3 elements per cell, element 1 of row 2 is at 2 * 3 + 1 = 7.
    const std::size_t index = std::size_t(row) * repeat(column) + element;
    switch (table_.type[column]) {
        case valueByte:
            return elementOf<unsigned char>(data, index);
        case valueFloat:
            return elementOf<float>(data, index);
        case valueDouble:
            return elementOf<double>(data, index);
        case valueShort:
            return elementOf<std::int16_t>(data, index);
        // What is left is read as 64-bit integers; a double rounds those beyond 2^53.
        default:
            return elementOf<std::int64_t>(data, index);
    }
}

int TableReader::whole(int column, long row, unsigned element) const {
    const double value = number(column, row, element);
    // NaN is no place, count or flag.
    if (std::isnan(value)) return std::numeric_limits<int>::min();
    // The fraction is cut off: 2.9 gives 2 and -2.9 gives -2. 1e12 gives the greatest int, as
    // converting it without the clamp would be undefined.
    return static_cast<int>(std::clamp<double>(value, std::numeric_limits<int>::min(),
                                               std::numeric_limits<int>::max()));
}

unsigned short TableReader::flags(int column, long row) const {
    if (table_.type[column] != valueBits) return static_cast<unsigned short>(whole(column, row));
    const auto* field =
        static_cast<const unsigned char*>(table_.data[column]) + std::size_t(row) * repeat(column);
    // The first byte is the low one: bytes 1 and 2 give 1 + 512 = 513.
    return static_cast<unsigned short>(field[0] + (repeat(column) > 1 ? field[1] << 8 : 0));
}

std::string TableReader::text(int column, long row) const {
    const std::string cell = static_cast<char* const*>(table_.data[column])[row];
    // For a blank cell npos + 1 wraps to 0, which leaves an empty text.
    return cell.substr(0, cell.find_last_not_of(' ') + 1);
}

}  // namespace highfits
