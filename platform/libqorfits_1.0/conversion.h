/// Conversions between the bytes of a table cell and the caller's variables. One is chosen for each
/// binding, so that a row costs a call a cell and nothing else.
#pragma once

#include <optional>
#include <stdexcept>

#include "qorfits.h"

namespace qorfits {

/// How a column stores its cells.
struct CellFormat {
    char type = 0;           ///< the letter of TFORM; of a variable-length column, its elements'
    long long elements = 1;  ///< in a fixed-length cell; an X column counts its bytes
    int elementSize = 1;     ///< bytes
    double scale = 1;        ///< value = stored * scale + zero
    double zero = 0;
    std::optional<long long> null;  ///< the stored value that stands for null
};

/// A value that its target can't hold. Whoever knows column and row adds them.
struct Misfit : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Holds any 64-bit value plus any offset.
__extension__ typedef __int128 Wide;

struct Conversion {
    using Read = void (*)(const Conversion&, const unsigned char* cell, void* values, char* nulls,
                          long long count);
    using Write = void (*)(const Conversion&, unsigned char* cell, const void* values,
                           const char* nulls, long long count);
    Read read = nullptr;
    Write write = nullptr;
    double scale = 1, zero = 0;
    Wide offset = 0;  ///< a whole-number zero, added to stored integers without rounding
    bool hasNull = false;
    long long null = 0;
    NullMark nulls;
    int elementSize = 1;
};

/// Throws a Misfit when the column can't be bound to such a variable.
Conversion chooseConversion(const CellFormat& format, ValueType type, const NullMark& nulls);

/// Between the bytes of a bit column and one 0 or 1 for each of its first count bits.
void unpackBits(const unsigned char* cell, char* bits, long long count);
void packBits(unsigned char* cell, const char* bits, long long count);

}  // namespace qorfits
