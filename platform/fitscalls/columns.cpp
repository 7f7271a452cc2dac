/*
 * Reads columns of FITS tables through CFITSIO into vectors, and helps with writing by rounding
 * values and creating tables. readColumn looks up the column, gets the row count, which also tests
 * that the file is whole, and passes both to readCells for one value per row; readCell takes
 * several values from a single row. Both ask valuesPerCell for the layout before readRun fetches
 * anything. The readers share the caller's status: if it is set on entry they return an empty
 * vector, and a failure midway can leave fill values, so check it before using a result.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "celltexts/celltexts.h"
#include "cfitsiostate/cfitsiostate.h"
#include "details.h"

namespace fitscalls {
namespace {

/// How many values a cell has; -1 for lists, each of which has its own length.
long long valuesPerCell(fitsfile* file, int column, int* status) {
    int type = 0, kind = 0;
    LONGLONG count = 0, width = 0;
    fits_get_coltypell(file, column, &type, &count, &width, status);
    fits_get_hdu_type(file, &kind, status);
    if (kind == ASCII_TBL) return 1;  // count is then the width of a text
    if (type < 0) return -1;
    // For texts CFITSIO counts characters, so 60 characters in texts of 12 make 5 values.
    return type == TSTRING && width > 0 ? count / width : count;
}

/// Values that follow each other in the table, from the first one of a cell on.
template <typename T>
std::vector<T> readRun(fitsfile* file, int column, long long row, long long count, const T& ifNull,
                       int* status) {
    std::vector<T> values(count);
    std::vector<char> isNull(count);
    int anyNull = 0;
    // Reading starts at the row's first value and runs on into the following rows, so with one
    // value per cell, count values are count rows.
    fits_read_colnull(file, typeCode<T>, column, row, 1, count, values.data(), isNull.data(),
                      &anyNull, status);
    for (long long i = 0; anyNull && i < count; ++i)
        if (isNull[i]) values[i] = ifNull;
    return values;
}

// Texts need their own version, as typeCode would fall through to TDOUBLE for them.
template <>
std::vector<std::string> readRun(fitsfile* file, int column, long long row, long long count,
                                 const std::string& ifNull, int* status) {
    return celltexts::read(file, column, row, 1, count, ifNull, status);
}

long long listLength(fitsfile* file, int column, long long row, int* status) {
    LONGLONG length = 0, offset = 0;
    fits_read_descriptll(file, column, row, &length, &offset, status);
    return length;
}

}  // namespace

int findColumn(fitsfile* file, const std::string& name) {
    const Quiet quiet;
    int column = 0, status = 0;
    if (name.empty()) return 0;
    fits_get_colnum(file, CASEINSEN, const_cast<char*>(name.c_str()), &column, &status);
    // With several matches CFITSIO still gives the first one, which is accepted. Other failures
    // become 0, which is no valid column, and don't reach the caller.
    return status == 0 || status == COL_NOT_UNIQUE ? column : 0;
}

bool holdsAllData(fitsfile* file) {
    return cfitsiostate::dataEnd(file) <=
           std::max(cfitsiostate::fileSize(file), cfitsiostate::finalFileSize(file));
}

// The heap's start counts from the start of the data, so it is compared with their length: for
// data from byte 2880 to 8640 it may be at most 5760, and it can't lie inside the main table.
bool isWhole(fitsfile* file) {
    const long long heap = cfitsiostate::heapStart(file);
    return holdsAllData(file) && heap >= cfitsiostate::mainDataSize(file) &&
           heap <= cfitsiostate::dataEnd(file) - cfitsiostate::dataStart(file);
}

bool isComplete(fitsfile* file) { return cfitsiostate::isWritable(file) || isWhole(file); }

// The result is 0 for an empty table and for a failure alike; only status tells them apart.
long long countRows(fitsfile* file, int* status) {
    LONGLONG rows = 0;
    if (fits_get_num_rowsll(file, &rows, status)) return 0;
    if (isComplete(file)) return rows;
    *status = END_OF_FILE;
    return 0;
}

template <typename T>
std::vector<T> readCells(fitsfile* file, int column, long long firstRow, long long count, T ifNull,
                         int* status) {
    if (*status || count <= 0) return {};
    const long long perCell = valuesPerCell(file, column, status);
    if (*status) return {};
    // One call reads all rows here. Other layouts need a call per row, since a single run would
    // also return the cells' further values.
    if (perCell == 1) return readRun<T>(file, column, firstRow, count, ifNull, status);
    std::vector<T> values(count, ifNull);
    for (long long i = 0; i < count && perCell != 0 && *status == 0; ++i) {
        // An empty list has no first value to read, so its row keeps ifNull. Cells of zero width
        // skip the loop altogether.
        if (perCell < 0 && listLength(file, column, firstRow + i, status) == 0) continue;
        const auto first = readRun<T>(file, column, firstRow + i, 1, ifNull, status);
        if (!first.empty()) values[i] = first.front();
    }
    return values;
}

template <typename T>
std::vector<T> readCell(fitsfile* file, int column, long long row, long long count, T ifNull,
                        int* status) {
    if (*status || count <= 0) return {};
    const long long perCell = valuesPerCell(file, column, status);
    const long long held = perCell < 0 ? listLength(file, column, row, status) : perCell;
    // Without this check the read would run on into the next row: asking for 5 values of a cell
    // with 3 would add 2 that belong to the row below.
    if (*status == 0 && held < count) *status = BAD_ELEM_NUM;
    if (*status) return {};
    return readRun<T>(file, column, row, count, ifNull, status);
}

template <typename T>
std::vector<T> readColumn(fitsfile* file, const std::string& name, T ifNull, int* status) {
    if (*status) return {};
    const int column = findColumn(file, name);
    // There is no return here because countRows passes the status on to CFITSIO, which then does
    // nothing, and readCells returns an empty vector.
    if (column == 0) *status = COL_NOT_FOUND;
    const long long rows = countRows(file, status);
    return readCells<T>(file, column, 1, rows, ifNull, status);
}

// The templates are defined only in this source file, so other files can link just the types
// listed here. A new type needs its own line.
template std::vector<std::string> readCells(fitsfile*, int, long long, long long, std::string,
                                            int*);
template std::vector<int> readCells(fitsfile*, int, long long, long long, int, int*);
template std::vector<long long> readCells(fitsfile*, int, long long, long long, long long, int*);
template std::vector<float> readCells(fitsfile*, int, long long, long long, float, int*);
template std::vector<double> readCells(fitsfile*, int, long long, long long, double, int*);

template std::vector<int> readCell(fitsfile*, int, long long, long long, int, int*);
template std::vector<long long> readCell(fitsfile*, int, long long, long long, long long, int*);
template std::vector<float> readCell(fitsfile*, int, long long, long long, float, int*);
template std::vector<double> readCell(fitsfile*, int, long long, long long, double, int*);

template std::vector<std::string> readColumn(fitsfile*, const std::string&, std::string, int*);
template std::vector<int> readColumn(fitsfile*, const std::string&, int, int*);
template std::vector<long long> readColumn(fitsfile*, const std::string&, long long, int*);
template std::vector<float> readColumn(fitsfile*, const std::string&, float, int*);
template std::vector<double> readColumn(fitsfile*, const std::string&, double, int*);

void requireUnpacked(fitsfile* table) {
    // A missing keyword counts as not packed.
    if (readKey<bool>(table, "ZTABLE").value_or(false))
        throw std::runtime_error(cfitsiostate::fileName(table) +
                                 std::string(" is packed; funpack unpacks it"));
}

// Rounds in place, so the caller's values change. CFITSIO cuts off decimals when it stores
// floating numbers unscaled as integers: 2.7 would become 2, but is 3 after this. Halves go away
// from zero, so -2.5 becomes -3.
template <typename T>
void roundForWriting(fitsfile* file, std::span<T> values, int column) {
    int settled = 0, status = 0;
    fits_get_img_type(file, &settled, &status);  // also reads a header that has just been written
    // An image is the second column of a table that CFITSIO keeps for it.
    const tcolumn& target = cfitsiostate::columns(file)[column > 0 ? column - 1 : 1];
    // The type is negative for columns of lists, whose values are cut in the same way.
    const int type = std::abs(target.tdatatype);
    // With a scale or an offset CFITSIO rounds by itself after converting. Rounding before that
    // would lose digits: at a scale of 0.1, 2.7 is stored as 27, but 3 would be stored as 30.
    const bool isCut = (type == TBYTE || type == TSHORT || type == TLONG || type == TLONGLONG) &&
                       target.tscale == 1 && target.tzero == 0;
    if (isCut)
        std::ranges::transform(values, values.begin(), [](T value) { return std::round(value); });
}

template void roundForWriting(fitsfile*, std::span<float>, int);
template void roundForWriting(fitsfile*, std::span<double>, int);

int appendTable(fitsfile* file, const std::string& name, long long rows,
                const std::vector<Column>& columns, int* status) {
    std::vector<char*> names, formats, units;
    // The pointers lead into the caller's strings, so the loop must take a reference; those into a
    // copy would dangle by the time the table is created.
    for (const Column& column : columns) {
        names.push_back(const_cast<char*>(column.name.c_str()));
        formats.push_back(const_cast<char*>(column.format.c_str()));
        units.push_back(const_cast<char*>(column.unit.c_str()));
    }
    return fits_create_tbl(file, BINARY_TBL, rows, static_cast<int>(columns.size()), names.data(),
                           formats.data(), units.data(), name.c_str(), status);
}

}  // namespace fitscalls
