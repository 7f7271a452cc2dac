/*
 * Reads blocks of table rows through CFITSIO into the buffers of a BintableInfo, one column after
 * the other. Both entry points run the same loop and differ only in the values that stand for
 * undefined cells. The loop first settles how many rows the table has, clips the request to them
 * and to the buffers, and then lets each column's type choose the CFITSIO call. That call's name
 * comes back with the data, so that a failure is reported under it.
 */
#include <algorithm>
#include <limits>

#include "columnformat.h"
#include "fitsfailure.h"
#include "reports/messages.h"

using highfits::reportFitsFailure;

namespace {

/// What stands for undefined values; 0 means that CFITSIO doesn't look for them.
struct NullValues {
    unsigned char byte = 0;
    short whole16 = 0;
    unsigned short unsigned16 = 0;
    long whole = 0;
    unsigned long unsignedWhole = 0;
    float real = 0;
    double number = 0;
};

// A cell that really holds one of these values can't be told from an undefined one, such as a byte
// of 255.
constexpr NullValues markers{.byte = 255,
                             .whole16 = -1,
                             .unsigned16 = 65535,
                             .whole = -1,
                             .unsignedWhole = std::numeric_limits<unsigned long>::max(),
                             .real = -1,
                             .number = -1};

struct Rows {
    fitsfile* file;
    long first, count;
};

/// The first text of each row's cell, which may hold several.
void readTexts(const Rows& rows, int column, char** texts, int* status) {
    // CFITSIO takes this text through a pointer to non-const, hence an array instead of a literal.
    char blank[] = " ";
    int anyNull = 0;
    long letters = 0, width = 0;
    fits_get_coltype(rows.file, column, nullptr, &letters, &width, status);
    // CFITSIO counts texts, not rows. In a column of format 8A4 a cell has 8 letters in texts of
    // 4, so one call for two rows would return both texts of the first row. Such cells are read
    // row by row, each from its first text.
    if (letters == width)
        fits_read_col_str(rows.file, column, rows.first, 1, rows.count, blank, texts, &anyNull,
                          status);
    else
        for (long row = 0; row < rows.count; ++row)
            fits_read_col_str(rows.file, column, rows.first + row, 1, 1, blank, &texts[row],
                              &anyNull, status);
}

/// Returns the name of the function that it called, null for a type that isn't read.
const char* readColumn(const Rows& rows, BintableInfo& table, unsigned column,
                       const NullValues& nulls, int* status) {
    fitsfile* file = rows.file;
    // CFITSIO counts columns from 1, the arrays in the table from 0.
    const int number = int(column) + 1;
    // Elements, not rows: three rows of a 2E column ask for six. Texts don't use this count.
    const LONGLONG first = rows.first, count = LONGLONG{rows.count} * table.repeat[column];
    void* data = table.data[column];
    int anyNull = 0;
    switch (table.type[column]) {
        case valueBits:
        case valueByte:
            fits_read_col_byt(file, number, first, 1, count, nulls.byte,
                              static_cast<unsigned char*>(data), &anyNull, status);
            // Bit fields lie in the file with the highest byte first; this turns them in the
            // buffer, so that 0x0102 reads as that number again.
            if (table.type[column] == valueBits) highfits::reverseFields(table, column, rows.count);
            return "ffgcvb";
        case valueFloat:
            fits_read_col_flt(file, number, first, 1, count, nulls.real, static_cast<float*>(data),
                              &anyNull, status);
            return "ffgcve";
        case valueDouble:
            fits_read_col_dbl(file, number, first, 1, count, nulls.number,
                              static_cast<double*>(data), &anyNull, status);
            return "ffgcvd";
        case valueShort:
            // The call has to match the type of the buffer's elements: 40000 fits an unsigned
            // short, but not a short.
            if (highfits::isUnsigned(table, column)) {
                fits_read_col_usht(file, number, first, 1, count, nulls.unsigned16,
                                   static_cast<unsigned short*>(data), &anyNull, status);
                return "ffgcvui";
            }
            fits_read_col_sht(file, number, first, 1, count, nulls.whole16,
                              static_cast<short*>(data), &anyNull, status);
            return "ffgcvi";
        case valueInteger:
            if (highfits::isUnsigned(table, column)) {
                fits_read_col_ulng(file, number, first, 1, count, nulls.unsignedWhole,
                                   static_cast<unsigned long*>(data), &anyNull, status);
                return "ffgcvuj";
            }
            // The buffer's elements are long, although a J column stores only four bytes for each.
            fits_read_col_lng(file, number, first, 1, count, nulls.whole, static_cast<long*>(data),
                              &anyNull, status);
            return "ffgcvj";
        case valueLogical:
            // Logical cells have no marker in NullValues, so both entry points read them alike.
            fits_read_col_log(file, number, first, 1, count, 0, static_cast<char*>(data), &anyNull,
                              status);
            return "ffgcl";
        case valueText:
            readTexts(rows, number, static_cast<char**>(data), status);
            return "ffgcvs";
        default:
            return nullptr;
    }
}

void readRowCount(fitsfile* file, BintableInfo& table) {
    // A count that is already known is kept. An empty table looks like an unknown count, so its
    // NAXIS2 is read again at each call.
    if (table.nRows != 0) return;
    int status = 0;
    long rows = 0;
    fits_read_key_lng(file, "NAXIS2", &rows, nullptr, &status);
    reportFitsFailure("ReadBintable", "\"ffgkyj\"", status);
    table.nRows = rows;
}

// On entry *nRows is the number of rows wanted, on return the number that was read. Of three rows,
// a request for five from row 2 leaves two. Without a selection the columns are taken in order, up
// to nSelected or, if that is 0, all of them.
int readTable(fitsfile* file, BintableInfo& table, unsigned nSelected, const int* selected,
              long firstRow, long* nRows, const NullValues& nulls) {
    readRowCount(file, table);
    // Rows count from 1, so firstRow equal to nRows still reads the last row.
    if (firstRow > table.nRows) {
        *nRows = 0;
        return -1;
    }
    *nRows = std::min({*nRows, long(table.nRows) - firstRow + 1, long(table.rowsPerBuffer)});
    const unsigned count = nSelected ? nSelected : table.nCols;
    for (unsigned i = 0; i < count; ++i) {
        const unsigned column = nSelected && selected ? unsigned(selected[i]) : i;
        // Columns without a buffer are passed over, and so are those without elements, such as 0X.
        if (!table.data[column] || table.repeat[column] == 0) continue;
        // CFITSIO's functions do nothing when the status is already nonzero, so each column starts
        // with its own 0.
        int status = 0;
        const char* function = readColumn({file, firstRow, *nRows}, table, column, nulls, &status);
        if (!function) {
            Error("ReadBintable", "Unknown tag field detected");
            PrgExit(exitMiscellaneous);
        }
        reportFitsFailure("ReadBintable", function, status);
    }
    return 0;
}

}  // namespace

// Undefined integers arrive as the number that marks them in the file, for example -99 where TNULL
// is -99.
int ReadBintable(fitsfile* file, BintableInfo* table, unsigned nSelected, const int* selected,
                 long firstRow, long* nRows) {
    return readTable(file, *table, nSelected, selected, firstRow, nRows, {});
}

// The same cell arrives as -1 here.
int ReadBintableWithNULL(fitsfile* file, BintableInfo* table, unsigned nSelected,
                         const int* selected, long firstRow, long* nRows) {
    return readTable(file, *table, nSelected, selected, firstRow, nRows, markers);
}
