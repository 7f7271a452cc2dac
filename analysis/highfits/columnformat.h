#pragma once

#include "bintable.h"

namespace highfits {

/// Bytes of an element in the buffers.
int memorySize(ValueType type);
/// Whether the buffer of a column of whole numbers holds unsigned ones.
inline bool isUnsigned(const BintableInfo& table, unsigned column) {
    const double middle = table.type[column] == valueShort ? 32768 : 2147483648;
    return table.tscal[column] == 1 && table.tzero[column] == middle;
}

/// Gives a column a buffer for the table's rowsPerBuffer rows, each byte set to fill. Ends the
/// program in the routine's name when there is no memory.
void makeBuffer(BintableInfo& table, unsigned column, int fill, const char* routine);
/// Bytes of a column's buffer, unless its cells are texts.
std::size_t bufferSize(const BintableInfo& table, unsigned column);
/// Fits the buffer of oldSize bytes to the column's new type and keeps what it holds, unless the
/// cells become texts.
void resizeBuffer(BintableInfo& table, unsigned column, std::size_t oldSize);
/// Between a file's order of a bit field's bytes and that of the buffers.
void reverseFields(BintableInfo& table, unsigned column, long rows);
void freeBuffer(BintableInfo& table, unsigned column);

}  // namespace highfits
