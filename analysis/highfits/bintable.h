/// Binary tables: the columns that go with a header in memory, and buffers for their rows.
///
/// A table is written in batches: build it with NewBintableHeader, AddColumn, EndBintableHeader and
/// FinishBintableHeader, then fill the buffers and write them as often as needed. To read one, take
/// its header with RetrieveFitsHeader and its columns with GetBintableStructure.
///
/// Columns are indexed from 0, rows of a file from 1, rows of a buffer from 0.
#pragma once

#include <fitsio.h>

#include <cstdint>

#include "valuetype.h"

struct FitsHeader;

#pragma GCC visibility push(default)
extern "C" {

enum { MAX_COLUMNS = 110 };

/// It owns its buffers: release it with ReleaseBintable.
struct BintableInfo {
    std::uint32_t nCols;
    std::int64_t nRows;
    std::uint32_t rowsWritten;           ///< the next write goes behind them
    std::uint32_t rowsPerBuffer;         ///< 0: no buffers
    std::int32_t rowWidth;               ///< bytes of a row in the file
    std::int32_t elemSize[MAX_COLUMNS];  ///< bytes of an element in the file
    std::uint32_t repeat[MAX_COLUMNS];   ///< elements, or bytes of bits, in a row
    double tzero[MAX_COLUMNS];
    double tscal[MAX_COLUMNS];
    char name[MAX_COLUMNS][25];
    char tform[MAX_COLUMNS][25];
    ValueType type[MAX_COLUMNS];
    /// Rows of texts are char*, with room for repeat letters and the ending zero. Others follow
    /// each other: J as 64-bit integers, the bytes of a bit field last one first, the rest as in
    /// the file. Null for a column that isn't read.
    void* data[MAX_COLUMNS];
};

/// Takes a TFORM apart and returns what its letter means, or null if the layer doesn't know it.
const char* ParseTForm(const char* tform, std::int32_t* bytesPerRow, ValueType* type,
                       std::int32_t* elemSize, std::uint32_t* repeat);

/// Optional cards of a new column. Their values follow behind the flags in this order.
enum ColumnFlags {
    columnUnit = 0x01,     ///< unit, comment
    columnMinimum = 0x04,  ///< TLMIN: a double, or a 64-bit integer for columns I and J
    columnMaximum = 0x08,  ///< TLMAX: the same
    columnScale = 0x10,    ///< TSCAL: a double, comment
    columnNull = 0x20,     ///< TNULL: a 64-bit integer
    columnZero = 0x40      ///< TZERO: a double, comment
};
void AddColumn(FitsHeader* header, BintableInfo* table, const char* name, const char* comment,
               const char* tform, int flags, ...);
/// Redefines a column, but for one of texts. Its buffer keeps what it holds. Here TLMIN and TLMAX
/// are always 64-bit integers.
void ChangeColumn(unsigned column, FitsHeader* header, BintableInfo* table, const char* name,
                  const char* comment, const char* tform, int flags, ...);

/// Negative rowsPerBuffer: room for the whole table. No selection means all columns.
void GetBintableStructure(const FitsHeader* header, BintableInfo* table, long rowsPerBuffer,
                          unsigned nSelected, const int* selected);

/// Reads *nRows rows, or as many as there are and as the buffers hold, which it sets. Returns 0, or
/// -1 behind the last row.
int ReadBintable(fitsfile* file, BintableInfo* table, unsigned nSelected, const int* selected,
                 long firstRow, long* nRows);
/// The same with markers for nulls: -1, or the highest unsigned value.
int ReadBintableWithNULL(fitsfile* file, BintableInfo* table, unsigned nSelected,
                         const int* selected, long firstRow, long* nRows);

// Writers return the rows written, or with complete, which sets NAXIS2, those of the whole table;
// -1 for a failure.

/// One element a row. Knows E, D, I, J, L and A.
long WriteBintable(fitsfile* file, BintableInfo* table, long nRows, int complete);
/// All elements, as one block. Reverses the bytes of bit fields in their buffers.
long WriteFastBintable(fitsfile* file, BintableInfo* table, long nRows, int complete);
/// All nRows of the table, from the first on.
long WriteWholeBintable(fitsfile* file, BintableInfo* table);

// They return -1 for a missing column.
int ColNameMatch(const char* name, const BintableInfo* table);
int GetColNameIndx(const BintableInfo* table, const char* name);  ///< whatever the case of letters
/// Pairs of const char* and int*. Returns 0, or -1 at the first that is missing.
int ColIndices(const BintableInfo* table, int count, ...);

/// Either may be null.
int ReleaseBintable(FitsHeader* header, BintableInfo* table);

// --- Rows in the buffers ---

/// One element of each column.
void RowCp(BintableInfo* table, unsigned toRow, unsigned fromRow);
/// All elements. Returns 1 for a column that it can't copy.
int CopyRows(BintableInfo* table, unsigned toRow, unsigned fromRow);
/// Marks one element of each column as illegal.
void RowIllegal(BintableInfo* table, unsigned row);
/// Moves the values that aren't so marked to the front.
void ElimIllegalFRows(float* values, unsigned count, unsigned* countOut);
}
#pragma GCC visibility pop
