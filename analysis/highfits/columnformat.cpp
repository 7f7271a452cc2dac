/*
 * Translates the TFORM codes of binary tables into types and sizes, and makes, resizes, reverses
 * and frees the column buffers that depend on them. ParseTForm and memorySize share one table of
 * formats. The buffer functions take type, repeat and rowsPerBuffer from the BintableInfo, so
 * these must be set before a buffer is made. Text columns hold a vector of separately allocated
 * strings, the others one flat block.
 */
#include "columnformat.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <limits>

#include "reports/messages.h"

namespace {

// The two sizes differ for J and V, which take 8 bytes in the buffers but 4 in the file.
struct Format {
    char letter;
    const char* description;
    int memorySize, fileSize;
    ValueType type;
};

constexpr Format formats[] = {
    {'X', "Array of BIT", 1, 1, valueBits},
    {'B', "Unsigned 1-byte INTEGER", 1, 1, valueByte},
    {'L', "LOGICAL", 1, 1, valueLogical},
    {'I', "2-byte INTEGER", 2, 2, valueShort},
    {'J', "4-byte INTEGER", 8, 4, valueInteger},
    {'U', "2-byte UNSIGNSD INTEGER", 2, 2, valueUnsignedShort},
    {'V', "4-byte UNSIGNED INTEGER", 8, 4, valueUnsigned},
    {'A', "ASCII character", 1, 1, valueText},
    {'E', "REAL", 4, 4, valueFloat},
    {'D', "DOUBLE PRECISION", 8, 8, valueDouble},
};

[[noreturn]] void endWithoutMemory() { PrgExit(exitMemory); }

// Each row gets its own zeroed string with room for the terminator. rowsPerBuffer must not be 0:
// calloc may then return null, which counts as a lack of memory here.
char** makeTexts(const BintableInfo& table, unsigned column, const char* routine) {
    auto** texts = static_cast<char**>(std::calloc(table.rowsPerBuffer, sizeof(char*)));
    if (!texts) {
        Error(routine,
              "attempt to allocate %d bytes for BINTABLE column #%u (char * vector) failed\n",
              int(table.rowsPerBuffer * sizeof(char*)), column + 1);
        endWithoutMemory();
    }
    for (unsigned row = 0; row < table.rowsPerBuffer; ++row) {
        texts[row] = static_cast<char*>(std::calloc(table.repeat[column] + std::size_t{1}, 1));
        if (texts[row]) continue;
        Error(routine, "attempt to allocate %d bytes for row #%u of string column failed\n",
              int(table.repeat[column] + 1), row);
        endWithoutMemory();
    }
    return texts;
}

}  // namespace

// "3J" gives an elemSize of 4, a repeat of 3 and 3 * 8 = 24 bytes per row; "8A" gives 9 bytes,
// terminator included. The outputs stay untouched when it returns null, and whatever follows the
// letter is ignored.
const char* ParseTForm(const char* tform, std::int32_t* bytesPerRow, ValueType* type,
                       std::int32_t* elemSize, std::uint32_t* repeat) {
    std::int32_t count = 1;
    const char* end = tform + std::strlen(tform);
    // Without digits, as in "E", the count stays 1 and letter points at the start. In an empty
    // format it points at the terminator, which matches no entry.
    const auto [letter, failure] = std::from_chars(tform, end, count);
    const auto* format = std::ranges::find(formats, *letter, &Format::letter);
    constexpr int widest = 8;
    // The limit keeps the count times the widest element within 32 bits.
    if (format == std::end(formats) || failure == std::errc::result_out_of_range || count < 0 ||
        count > std::numeric_limits<std::int32_t>::max() / widest)
        return nullptr;
    // From here on bits count as whole bytes: 12X gets a repeat of 2.
    if (format->type == valueBits) count = (count + 7) / 8;
    *type = format->type;
    *elemSize = format->fileSize;
    *repeat = count;
    *bytesPerRow = count * format->memorySize + (format->type == valueText ? 1 : 0);
    return format->description;
}

// The type must be in the table, as the search result is used unchecked.
int highfits::memorySize(ValueType type) {
    return std::ranges::find(formats, type, &Format::type)->memorySize;
}

std::size_t highfits::bufferSize(const BintableInfo& table, unsigned column) {
    return std::size_t{table.rowsPerBuffer} * table.repeat[column] * memorySize(table.type[column]);
}

void highfits::makeBuffer(BintableInfo& table, unsigned column, int fill, const char* routine) {
    if (table.type[column] == valueText) {
        table.data[column] = makeTexts(table, column, routine);
        return;
    }
    // One byte more: there must be a buffer for a column without elements too.
    const std::size_t size = bufferSize(table, column);
    table.data[column] = std::malloc(size + 1);
    if (!table.data[column]) {
        Error(routine, "attempt to allocate %d bytes for BINTABLE column #%u failed\n", int(size),
              column + 1);
        endWithoutMemory();
    }
    std::memset(table.data[column], fill, size);
}

void highfits::resizeBuffer(BintableInfo& table, unsigned column, std::size_t oldSize) {
    // The type is the new one by now. Only the block itself is freed, so the old buffer must not
    // hold texts; ChangeColumn turns such columns away.
    if (table.type[column] == valueText || !table.data[column]) {
        std::free(table.data[column]);
        return makeBuffer(table, column, 0, "ChangeColumn");
    }
    const std::size_t size = bufferSize(table, column);
    auto* resized = static_cast<char*>(std::realloc(table.data[column], size + 1));
    if (!resized) {
        Error("ChangeColumn", "attempt to re-allocate %d bytes for BINTABLE column #%u failed\n",
              int(size), column + 1);
        endWithoutMemory();
    }
    // 100 rows going from 1E to 1D grow from 400 to 800 bytes, and the last 400 are zeroed. The
    // old bytes are kept, not converted.
    if (size > oldSize) std::memset(resized + oldSize, 0, size - oldSize);
    table.data[column] = resized;
}

// Reversing twice restores the order, so one function serves both directions.
void highfits::reverseFields(BintableInfo& table, unsigned column, long rows) {
    auto* field = static_cast<unsigned char*>(table.data[column]);
    for (long row = 0; row < rows; ++row, field += table.repeat[column])
        std::reverse(field, field + table.repeat[column]);
}

// Needs the type and rowsPerBuffer the buffer was made with, or the rows' strings are missed.
void highfits::freeBuffer(BintableInfo& table, unsigned column) {
    if (table.type[column] == valueText && table.data[column])
        for (unsigned row = 0; row < table.rowsPerBuffer; ++row)
            std::free(static_cast<char**>(table.data[column])[row]);
    std::free(table.data[column]);
    table.data[column] = nullptr;
}
