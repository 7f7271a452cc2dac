/*
 * Checks, widens and copies the variable-length lists of binary tables, whose cells in the rows
 * hold only a count and an offset into the heap behind them. Both the check and the widening find
 * the cells through listColumns and go through the rows in blocks, on the raw bytes. A copy needs
 * its rows, with the cells of the source, before copyLists brings the heap over. Functions pass
 * CFITSIO's status on and stop once it isn't 0.
 */
#include "lists.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <limits>
#include <string>
#include <vector>

#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls.h"

namespace fitscalls {
namespace {

// Bounds the memory for rows: of 3000 bytes each, 349 are read at a time. A row longer than this
// still goes through alone.
constexpr long long blockBytes = 1 << 20;

/// For a type as CFITSIO has it, negative for lists. Bits stand in whole bytes.
cfitsiostate::Size bytesOf(long long count, int type) {
    // CFITSIO's type codes have the width in front of their last digit: three doubles, type -82,
    // take 3 * 8 = 24 bytes. Nine bits round up to 2 bytes.
    constexpr int bitsPerByte = 8, digitsBehindWidth = 10;
    if (type == -TBIT) return (count + bitsPerByte - 1) / bitsPerByte;
    return static_cast<cfitsiostate::Size>(count) * (-type / digitsBehindWidth);
}

struct ListColumn {
    int number, type;
    long offset;  ///< in a row
    int size;     ///< of a cell there
};

// In the order of the columns, on which widenRows relies to go through a row from front to back.
// The offsets are those of the current structure, so they go stale when cells widen.
std::vector<ListColumn> listColumns(const fitsfile* table) {
    std::vector<ListColumn> lists;
    int number = 0;
    for (const tcolumn& column : cfitsiostate::columns(table)) {
        ++number;
        const bool isNarrow = std::strchr(column.tform, 'P');
        if (column.tdatatype < 0)
            lists.push_back({number, column.tdatatype, static_cast<long>(column.tbcol),
                             isNarrow ? narrowCell : wideCell});
    }
    return lists;
}

/// For a table whose lists take, or will take, that many bytes. CFITSIO would follow a wild cell to
/// the end of the disk. An empty list may begin anywhere, but CFITSIO refuses that, too.
int requireWithin(fitsfile* table, long long size, int* status) {
    int columns = 0;
    fits_get_num_cols(table, &columns, status);  // returns to the table if need be
    if (*status) return *status;
    const std::vector<ListColumn> lists = listColumns(table);
    // Must come before the division by the row's width, which is 0 in a table without columns.
    if (lists.empty()) return *status;
    const long long width = cfitsiostate::rowLength(table), rows = cfitsiostate::storedRows(table),
                    blockRows = std::max(blockBytes / width, 1LL);
    std::vector<unsigned char> bytes(std::min(blockRows, rows) * width);
    for (long long first = 1; first <= rows && *status == 0; first += blockRows) {
        const long long part = std::min(blockRows, rows - first + 1);
        fits_read_tblbytes(table, first, 1, part * width, bytes.data(), status);
        for (long long row = 0; row < part && *status == 0; ++row)
            for (const ListColumn& list : lists) {
                const ListCell cell = readListCell(&bytes[row * width + list.offset], list.size);
                if (cell.count >= 0 && cell.offset >= 0 &&
                    cell.offset + bytesOf(cell.count, list.type) <= size)
                    continue;
                // Only an empty list gets past this: with a heap of 100 bytes, count 0 at offset
                // 5000 becomes 0 at 0, written into the table itself, while count 3 there is an
                // error.
                if (cell.count != 0) return *status = BAD_HEAP_PTR;
                fits_write_descript(table, list.number, first + row, 0, 0, status);
            }
    }
    return *status;
}

/// Each row ends in as many unused bytes as its lists need.
int widenRows(fitsfile* table, const std::vector<ListColumn>& narrow, int* status) {
    const long long width = cfitsiostate::rowLength(table), rows = cfitsiostate::storedRows(table),
                    blockRows = std::max(blockBytes / width, 1LL);
    std::vector<unsigned char> old(blockRows * width), bytes(old.size());
    for (long long first = 1; first <= rows && *status == 0; first += blockRows) {
        const long long size = std::min(blockRows, rows - first + 1) * width;
        fits_read_tblbytes(table, first, 1, size, old.data(), status);
        std::ranges::fill(bytes, 0);
        for (long long row = 0; row < size; row += width) {
            const unsigned char *from = &old[row], *const start = from;
            unsigned char* to = &bytes[row];
            // The numbers are big-endian, so each half of a cell gets its new zero bytes in front.
            // In a row of a 4-byte integer and one narrow cell, 12 bytes grown to 20, the integer
            // stays at 0, the count goes from 4 to 8 and the offset from 8 to 16.
            for (const ListColumn& list : narrow) {
                to = std::copy(from, start + list.offset, to);
                from = start + list.offset;
                for (int number = 0; number < 2; ++number, from += narrowCell / 2) {
                    to += (wideCell - narrowCell) / 2;
                    to = std::copy_n(from, narrowCell / 2, to);
                }
            }
            std::copy(from, start + width - std::ssize(narrow) * (wideCell - narrowCell), to);
        }
        fits_write_tblbytes(table, first, 1, size, bytes.data(), status);
    }
    return *status;
}

}  // namespace

int requireListsWithin(fitsfile* table, int* status) {
    return requireWithin(table, sizeOfLists(table, status), status);
}

long long sizeOfLists(fitsfile* table, int* status) {
    int columns = 0;
    fits_get_num_cols(table, &columns, status);  // returns to the table if need be
    return *status ? 0 : cfitsiostate::heapSize(table);
}

// Does nothing while 32-bit offsets can reach the whole size. Otherwise the rows are changed first
// and then the header, so that both tell of wide cells when CFITSIO reads the structure again.
int makeRoomForLists(fitsfile* table, long long size, int* status) {
    int columns = 0;
    fits_get_num_cols(table, &columns, status);
    if (*status || size <= std::numeric_limits<std::int32_t>::max()) return *status;
    std::vector<ListColumn> narrow = listColumns(table);
    std::erase_if(narrow, [](const ListColumn& list) { return list.size == wideCell; });
    if (narrow.empty()) return *status;
    // A column that doesn't stay has CFITSIO move all that lies behind the rows.
    const std::string last = std::to_string(columns + 1);
    // Two narrow lists need 16 more bytes in a row, hence "16B". As the column goes in last, the
    // offsets collected before stay right.
    std::string name = "ROOM",
                format = std::to_string(narrow.size() * (wideCell - narrowCell)) + "B";
    fits_insert_col(table, columns + 1, name.data(), format.data(), status);
    if (*status || widenRows(table, narrow, status)) return *status;
    // "1PE(20)" becomes "1QE(20)"; the comment "&" has CFITSIO keep the old one.
    for (const ListColumn& list : narrow) {
        const std::string key = "TFORM" + std::to_string(list.number);
        std::string value = readKey<std::string>(table, key).value_or("");
        std::ranges::replace(value, 'P', 'Q');
        fits_modify_key_str(table, key.c_str(), value.c_str(), "&", status);
    }
    for (const char* key : {"TTYPE", "TFORM"}) fits_delete_key(table, (key + last).c_str(), status);
    // The extra column leaves the header, but its bytes stay in the row's length, where the wider
    // cells now use them.
    fits_modify_key_lng(table, "TFIELDS", columns, "&", status);
    return fits_set_hdustruc(table, status);
}

int copyLists(fitsfile* from, fitsfile* copy, int* status) {
    const long long size = sizeOfLists(from, status);
    if (*status) return *status;
    const long long start = cfitsiostate::heapStart(from);
    // Also checks the cells when the heap is empty, since one with a count above 0 would then
    // point at nothing.
    if (requireWithin(copy, size, status) || size == 0) return *status;
    // The heap goes over whole and in its old order, so the offsets in the copied rows hold
    // without a change. CFITSIO must know its size before the bytes are written and the heap is
    // compressed.
    fits_modify_key_lng(copy, "PCOUNT", size, "&", status);
    fits_set_hdustruc(copy, status);
    const long long target = cfitsiostate::heapStart(copy);
    std::vector<char> bytes(std::min(size, 1LL << 20));
    for (long long done = 0; done < size && *status == 0; done += std::ssize(bytes)) {
        const long long part = std::min(size - done, std::ssize(bytes) + 0LL);
        fits_read_ext(from, start + done, part, bytes.data(), status);
        fits_write_ext(copy, target + done, part, bytes.data(), status);
    }
    return fits_compress_heap(copy, status);  // without the lists of rows that were left out
}

}  // namespace fitscalls
