/*
 * Writes the rows in a BintableInfo's buffers to a FITS table, behind those already written. One
 * way hands each column to CFITSIO; the other builds whole rows in the file's byte order in one
 * block and writes that with a single call. Both refuse more rows than the buffers hold, and both
 * end in the same step, which advances rowsWritten and, when the table is complete, updates
 * NAXIS2. rowsWritten is thus what carries the position from one batch to the next.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <memory>
#include <new>

#include "columnformat.h"
#include "fitsfailure.h"
#include "layername.h"
#include "reports/messages.h"
#include "vmqmisc/bytes.h"

using highfits::reportFitsFailure;

namespace {

/// Returns the name of the function that it called, null for a type that it doesn't write.
const char* writeColumn(fitsfile* file, const BintableInfo& table, unsigned column, long rows,
                        int* status) {
    // Rows count from 1 in the file: after two written rows the next batch starts at row 3.
    const LONGLONG first = LONGLONG{table.rowsWritten} + 1;
    const int number = int(column) + 1;
    void* data = table.data[column];
    switch (table.type[column]) {
        case valueFloat:
            fits_write_col_flt(file, number, first, 1, rows, static_cast<float*>(data), status);
            return "ffpcle";
        case valueDouble:
            fits_write_col_dbl(file, number, first, 1, rows, static_cast<double*>(data), status);
            return "ffpcld";
        case valueShort:
            // The call has to match the type of the buffer's elements: taken as a short, 40000
            // would become -25536.
            if (highfits::isUnsigned(table, column)) {
                fits_write_col_usht(file, number, first, 1, rows,
                                    static_cast<unsigned short*>(data), status);
                return "ffpclui";
            }
            fits_write_col_sht(file, number, first, 1, rows, static_cast<short*>(data), status);
            return "ffpcli";
        case valueInteger:
            if (highfits::isUnsigned(table, column)) {
                fits_write_col_ulng(file, number, first, 1, rows, static_cast<unsigned long*>(data),
                                    status);
                return "ffpcluj";
            }
            fits_write_col_lng(file, number, first, 1, rows, static_cast<long*>(data), status);
            return "ffpclj";
        case valueLogical:
            fits_write_col_log(file, number, first, 1, rows, static_cast<char*>(data), status);
            return "ffpcll";
        case valueText:
            fits_write_col_str(file, number, first, 1, rows, static_cast<char**>(data), status);
            return "ffpcls";
        // Bytes and bit fields end here too; tables with such columns need WriteFastBintable.
        default:
            return nullptr;
    }
}

/// Whether the buffers hold that many rows of every column.
bool areBuffered(const BintableInfo& table, long rows, const char* routine) {
    const bool isComplete =
        std::all_of(table.data, table.data + table.nCols, [](void* buffer) { return buffer; });
    // No rows are fine even without buffers, so a caller can complete a table without adding to
    // it. Negative counts are refused.
    if (rows == 0 || (isComplete && rows > 0 && rows <= long(table.rowsPerBuffer))) return true;
    Error(routine, "The buffers do not hold %ld rows of all columns", rows);
    return false;
}

// Returns the rows of this batch, but the total once the table is complete: batches of 2 and 1
// rows return 2 and then 3.
long finishWriting(fitsfile* file, BintableInfo& table, long rows, bool isComplete) {
    table.rowsWritten += static_cast<std::uint32_t>(rows);
    if (!isComplete) return rows;
    int status = 0;
    // As a comment, "&" tells CFITSIO to keep the one that the keyword has.
    fits_modify_key_lng(file, "NAXIS2", table.rowsWritten, "&", &status);
    reportFitsFailure("CompleteBintable", "ffmkyj", status);
    table.nRows = table.rowsWritten;
    return table.rowsWritten;
}

/// The integer that a file's column stores; only its low bits count.
std::int64_t stored(double value, double zero, double scale) {
    // FITS defines a cell's value as zero + scale * stored, solved here for the stored number:
    // 40001 with a zero of 32768 gives 7233.
    const double scaled = (value - zero) / scale;
    constexpr double limit = 9e18;
    // Converting a double that doesn't fit the integer is undefined in C++, so the limit stays
    // below 2^63, about 9.22e18. NaN fails the comparison as well and becomes 0.
    return std::abs(scaled) < limit ? static_cast<std::int64_t>(scaled) : 0;
}

// T is the type in the buffer, which can be wider than the cell: a J column has 64 bits in memory
// and four bytes in the file. The buffer is read without gaps, while place also has to jump over
// the other columns.
template <typename T, typename Put>
void putNumbers(const BintableInfo& table, unsigned column, long rows, unsigned char* place,
                Put put) {
    const auto* value = static_cast<const T*>(table.data[column]);
    // The bytes from the end of one row's cell to the start of the next row's. In rows of 33
    // bytes, a 2E column takes 8 and skips 25.
    const std::size_t skipped =
        table.rowWidth - std::size_t{table.repeat[column]} * table.elemSize[column];
    for (long row = 0; row < rows; ++row, place += skipped)
        for (unsigned i = 0; i < table.repeat[column]; ++i, place += table.elemSize[column])
            put(*value++, place);
}

// Copies exactly repeat bytes of each text, whatever follows its terminator included, so each
// text's memory has to be at least that long. A text that fills its cell goes to the file without
// a terminator.
void putTexts(const BintableInfo& table, unsigned column, long rows, unsigned char* place) {
    auto* const* texts = static_cast<char* const*>(table.data[column]);
    for (long row = 0; row < rows; ++row, place += table.rowWidth)
        std::memcpy(place, texts[row], table.repeat[column]);
}

/// Puts a column's cells where they belong in the rows; place is the first one's.
void putColumn(BintableInfo& table, unsigned column, long rows, unsigned char* place) {
    // A scale of 0 counts as 1, since the values are divided by it.
    const double zero = table.tzero[column], scale = table.tscal[column] ? table.tscal[column] : 1;
    // Serves signed and unsigned columns, because only the low 16 bits matter: 5 with a zero of
    // 32768 gives -32763, which is stored as 0x8005.
    const auto putShort = [&](auto value, unsigned char* at) {
        PutHalfWord(static_cast<std::uint32_t>(stored(value, zero, scale)), at);
    };
    // The buffer's integers have 64 bits, of which a double can't represent all; those that fit a
    // 32-bit column are exact. 4294967295 with a zero of 2147483648 gives 2147483647.
    const auto putWord = [&](auto value, unsigned char* at) {
        PutWord(static_cast<std::uint32_t>(stored(double(value), zero, scale)), at);
    };
    const auto putByte = [&](unsigned char value, unsigned char* at) {
        *at = static_cast<unsigned char>(stored(value, zero, scale));
    };
    switch (table.type[column]) {
        case valueBits:
            // This turns the bytes in the caller's own buffer, not in a copy: a flag word 0x0102
            // reads 0x0201 afterwards. The buffer has to be filled again before the same rows are
            // written once more.
            highfits::reverseFields(table, column, rows);
            [[fallthrough]];
        case valueByte:
            return putNumbers<unsigned char>(table, column, rows, place, putByte);
        case valueLogical:
            // FITS stores logical values as these letters.
            return putNumbers<char>(table, column, rows, place,
                                    [](char value, unsigned char* at) { *at = value ? 'T' : 'F'; });
        case valueFloat:
            return putNumbers<float>(
                table, column, rows, place, [&](float value, unsigned char* at) {
                    // Zero and scale are applied in double precision, and only the result is
                    // narrowed.
                    PutWord(
                        std::bit_cast<std::uint32_t>(static_cast<float>((value - zero) / scale)),
                        at);
                });
        case valueDouble:
            return putNumbers<double>(table, column, rows, place,
                                      [&](double value, unsigned char* at) {
                                          // The place comes first here, unlike in PutWord.
                                          PutDoubleWord(at, (value - zero) / scale);
                                      });
        case valueShort:
            if (highfits::isUnsigned(table, column))
                return putNumbers<std::uint16_t>(table, column, rows, place, putShort);
            return putNumbers<std::int16_t>(table, column, rows, place, putShort);
        case valueInteger:
            if (highfits::isUnsigned(table, column))
                return putNumbers<std::uint64_t>(table, column, rows, place, putWord);
            return putNumbers<std::int64_t>(table, column, rows, place, putWord);
        case valueText:
            return putTexts(table, column, rows, place);
        default:
            Error("WriteFastBintable", "Unkown tag field detected");
            PrgExit(exitMiscellaneous);
    }
}

}  // namespace

// Returns -1 when the buffers don't hold the rows, otherwise what finishWriting returns.
long WriteBintable(fitsfile* file, BintableInfo* table, long nRows, int complete) {
    if (!areBuffered(*table, nRows, "WriteBintable")) return -1;
    for (unsigned column = 0; column < table->nCols && nRows > 0; ++column) {
        int status = 0;
        const char* function = writeColumn(file, *table, column, nRows, &status);
        if (!function) {
            Error("WriteBintable", "Unkown tag field detected");
            PrgExit(exitMiscellaneous);
        }
        reportFitsFailure("WriteBintable", function, status);
    }
    // If no row was written, now or before, NAXIS2 and nRows stay as they are; WriteFastBintable
    // updates them even then.
    return finishWriting(file, *table, nRows, complete && table->rowsWritten + nRows > 0);
}

long WriteFastBintable(fitsfile* file, BintableInfo* table, long nRows, int complete) {
    if (!areBuffered(*table, nRows, "WriteFastBintable")) return -1;
    const std::size_t size = std::size_t(nRows) * table->rowWidth;
    // Without exceptions, so that a failure can be reported and returned as -1. The bytes start
    // undefined; the cells of all columns have to add up to rowWidth to fill them.
    const std::unique_ptr<unsigned char[]> block(new (std::nothrow) unsigned char[size]);
    if (!block) {
        Error("WriteFastBintable",
              "Failed to allocate %4.1lf Mb for data vector in file \"%s\" line #%d",
              double(size) / (1 << 20), highfits::layerName.file, highfits::layerName.tableLine);
        return -1;
    }
    // The place of the current column's cell in the first row. With columns 1D, 1J and 1I it goes
    // from 0 to 8 to 12.
    unsigned char* place = block.get();
    for (unsigned column = 0; column < table->nCols && nRows > 0; ++column) {
        putColumn(*table, column, nRows, place);
        place += std::size_t{table->repeat[column]} * table->elemSize[column];
    }
    int status = 0;
    // CFITSIO copies these bytes unconverted, which is why byte order and scaling are settled
    // before.
    fits_write_tblbytes(file, LONGLONG{table->rowsWritten} + 1, 1, LONGLONG(size), block.get(),
                        &status);
    reportFitsFailure("WriteFastBintable", "ffptbb", status);
    return finishWriting(file, *table, nRows, complete != 0);
}

// Starts again at row 1, over whatever rows are there. All nRows rows have to be in the buffers,
// or nothing is written and -1 comes back.
long WriteWholeBintable(fitsfile* file, BintableInfo* table) {
    table->rowsWritten = 0;
    return WriteFastBintable(file, table, long(table->nRows), 1);
}
