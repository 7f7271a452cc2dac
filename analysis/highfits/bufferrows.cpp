/*
 * Copies, marks and drops rows in the buffers of a table, without touching its file. RowCp and
 * RowIllegal place a row as if each had one element, while CopyRows counts all elements of a row,
 * so the two ways reach different bytes where a column repeats. The marker that RowIllegal writes
 * into floats is the one that ElimIllegalFRows looks for.
 */
#include <algorithm>
#include <bit>
#include <cstring>

#include "bintable.h"
#include "columnformat.h"
#include "reports/messages.h"
#include "reports/reports.h"

namespace {

constexpr std::uint32_t illegalFloat = 0x7F80;
// Two words of 32 bits, which together fill the 8 bytes of a double.
constexpr std::uint32_t illegalDouble[] = {0x7FF0, 1};

/// The place of an element, as far as elements of that size stand before it.
char* elementAt(const BintableInfo& table, unsigned column, std::size_t index, std::size_t size) {
    return static_cast<char*>(table.data[column]) + index * size;
}

void copyText(const BintableInfo& table, unsigned column, unsigned toRow, unsigned fromRow) {
    auto** texts = static_cast<char**>(table.data[column]);
    std::strncpy(texts[toRow], texts[fromRow], table.repeat[column]);
    // strncpy writes no ending zero when the text fills all repeat letters.
    texts[toRow][table.repeat[column]] = '\0';
}

bool isCopied(ValueType type) { return type != valueUnsignedShort && type != valueUnsigned; }

}  // namespace

void RowCp(BintableInfo* table, unsigned toRow, unsigned fromRow) {
    // Beyond saving work, this keeps memcpy and strncpy from getting the same bytes as source and
    // target, which they don't allow.
    if (toRow == fromRow) return;
    for (unsigned column = 0; column < table->nCols; ++column) {
        const ValueType type = table->type[column];
        if (!isCopied(type)) {
            Error("RowCp", "Type of column #%u unknown", column);
        } else if (type == valueText) {
            copyText(*table, column, toRow, fromRow);
        } else {
            // Of bits, a field of 16 is one element.
            const std::size_t size =
                type == valueBits ? table->repeat[column] : highfits::memorySize(type);
            std::memcpy(elementAt(*table, column, toRow, size),
                        elementAt(*table, column, fromRow, size), size);
        }
    }
}

int CopyRows(BintableInfo* table, unsigned toRow, unsigned fromRow) {
    if (toRow == fromRow) return 0;
    // Columns are checked and copied in one pass, so after a failure those before the bad one
    // already hold the new row.
    return reports::statusOf("CopyRows", [&] {
        for (unsigned column = 0; column < table->nCols; ++column) {
            const ValueType type = table->type[column];
            const unsigned repeat = table->repeat[column];
            if (!isCopied(type))
                throw reports::Failure().line("CopyRows: Datatype of column #%u unknown.\n",
                                              column);
            // For bits, repeat counts bytes: fields of 8, 16 and 32 bits pass.
            if (type == valueBits && repeat != 1 && repeat != 2 && repeat != 4)
                throw reports::Failure().line("CopyRows: Multeplicity of column #%u not handled.\n",
                                              column);
            if (type == valueText) {
                copyText(*table, column, toRow, fromRow);
                continue;
            }
            const std::size_t size = std::size_t{repeat} * highfits::memorySize(type);
            std::memcpy(elementAt(*table, column, toRow, size),
                        elementAt(*table, column, fromRow, size), size);
        }
    });
}

// Columns of texts and bits have no marker and keep what they hold.
void RowIllegal(BintableInfo* table, unsigned row) {
    for (unsigned column = 0; column < table->nCols; ++column) {
        const ValueType type = table->type[column];
        // The size of the marker also gives the place of the row, so its type must be as wide as
        // an element in the buffer. A plain -1 for a 64-bit column would land at half the
        // distance.
        const auto mark = [&](const auto& marker) {
            std::memcpy(elementAt(*table, column, row, sizeof marker), &marker, sizeof marker);
        };
        if (type == valueFloat || type == valueFixedFloat)
            mark(illegalFloat);
        else if (type == valueDouble)
            mark(illegalDouble);
        else if (type == valueShort)
            mark(std::int16_t{-1});
        else if (type == valueInteger)
            mark(std::int64_t{-1});
        else if (type == valueLogical)
            mark(char{0});
        else if (!isCopied(type))
            Error("RowIllegal", "Type of column #%u unknown", column);
    }
}

// Bits are compared, not numbers, so other NaNs stay. The kept values hold their order, and what
// stands behind the first *countOut is unspecified.
void ElimIllegalFRows(float* values, unsigned count, unsigned* countOut) {
    *countOut = static_cast<unsigned>(
        std::remove_if(
            values, values + count,
            [](float value) { return std::bit_cast<std::uint32_t>(value) == illegalFloat; }) -
        values);
}
