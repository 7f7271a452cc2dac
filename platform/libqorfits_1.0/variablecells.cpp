/*
 * Moves the elements of variable-length cells between a link's arrays and the heap, going by the
 * count and offset in the row's descriptor. Reading decodes the descriptor, checks it against
 * capacity and heap, and then converts; writing places the elements in the heap first and stores
 * the new descriptor last. A separate scan reads just the descriptors, in chunks of rows, to find
 * the longest cell of each variable column.
 */
#include "variablecells.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <limits>
#include <vector>

#include "cfitsiostate/cfitsiostate.h"
#include "errors.h"
#include "fitscalls/lists.h"

namespace qorfits {
using fitscalls::ListCell, fitscalls::readListCell;

namespace {

void store(unsigned char* bytes, long long size, const ListCell& cell) {
    if (size == fitscalls::narrowCell) {
        // Other programs read them as signed.
        constexpr long long most = std::numeric_limits<int32_t>::max();
        if (cell.count > most || cell.offset > most)
            throw Misfit("the lists of this table have outgrown the format P; Q has room for more");
        // FITS keeps numbers big-endian, count before offset.
        const uint32_t words[] = {__builtin_bswap32(static_cast<uint32_t>(cell.count)),
                                  __builtin_bswap32(static_cast<uint32_t>(cell.offset))};
        std::memcpy(bytes, words, sizeof words);
    } else {
        const uint64_t words[] = {__builtin_bswap64(cell.count), __builtin_bswap64(cell.offset)};
        std::memcpy(bytes, words, sizeof words);
    }
}

void checkCount(long long count, const Link& link) {
    if (count < 0 || count > link.capacity)
        throw Misfit(std::to_string(count) + " elements don't fit into " +
                     std::to_string(link.capacity));
}

// Dividing the room left avoids the overflow that count times size could bring. With a heap of 100
// bytes, offset 92 and elements of 8 bytes, one element fits. The offset is checked first, so the
// difference can't be negative.
bool liesWithin(const Heap& heap, const ListCell& cell, int elementSize) {
    return cell.offset >= 0 && cell.offset <= heap.size() &&
           cell.count <= (heap.size() - cell.offset) / elementSize;
}

}  // namespace

void readVariableCell(const Link& link, Heap& heap, const unsigned char* descriptor) {
    const ListCell cell = readListCell(descriptor, link.column->size);
    checkCount(cell.count, link);
    // The offset of an empty cell is not looked at.
    if (cell.count > 0) {
        const int size = link.conversion.elementSize;
        if (!liesWithin(heap, cell, size)) throw Misfit("its elements lie outside the table");
        link.conversion.read(link.conversion, heap.read(link.index, cell.offset, cell.count * size),
                             link.values, link.nulls, cell.count);
    }
    *link.count = cell.count;
}

void writeVariableCell(const Link& link, Heap& heap, unsigned char* descriptor) {
    const long long count = *link.count;
    checkCount(count, link);
    ListCell cell;
    if (count > 0) {
        const int size = link.conversion.elementSize;
        const auto convert = [&](unsigned char* bytes) {
            link.conversion.write(link.conversion, bytes, link.values, link.nulls, count);
        };
        const ListCell old = readListCell(descriptor, link.column->size);
        // Elements go back to their old place if they fit. The descriptor then records just the
        // new count: after 10 elements shrink to 6, a later 8 go to the heap's end.
        if (old.count >= count && liesWithin(heap, old, size)) {
            static std::vector<unsigned char> bytes;  // serves one cell after the other
            bytes.resize(count * size);
            convert(bytes.data());
            heap.rewrite(old.offset, bytes.data(), count * size);
            cell = {count, old.offset};
        } else {
            // The size must be taken before appending, as the new elements begin there.
            cell = {count, heap.size()};
            convert(heap.append(count * size));
        }
    }
    store(descriptor, link.column->size, cell);
}

std::vector<long long> longestCells(fitsfile* table, const std::string& where) {
    const TableLayout layout = readLayout(table);
    std::vector<long long> longest(layout.columns.size());
    constexpr long long chunkBytes = 512 * 1024;
    const long long rows = cfitsiostate::storedRows(table), length = layout.rowLength;
    // Rows of 1000 bytes give chunks of 524. A chunk has at least one row, however long; the + 1
    // keeps the upper limit from falling below the lower in an empty table.
    const long long chunk = std::clamp(chunkBytes / std::max(1LL, length), 1LL, rows + 1);
    std::vector<unsigned char> bytes(chunk * length);
    for (long long begin = 0; begin < rows; begin += chunk) {
        const long long count = std::min(chunk, rows - begin);
        int status = 0;
        // CFITSIO counts rows and bytes from 1, and the read runs on across row ends.
        fits_read_tblbytes(table, begin + 1, 1, count * length, bytes.data(), &status);
        check(status, "looking through the lists of " + where);
        for (size_t i = 0; i < longest.size(); ++i) {
            const ColumnLayout& column = layout.columns[i];
            if (!column.variable) continue;
            const unsigned char* cell = bytes.data() + column.offset;
            for (long long row = 0; row < count; ++row, cell += length)
                longest[i] = std::max(longest[i], readListCell(cell, column.size).count);
        }
    }
    return longest;
}

}  // namespace qorfits
