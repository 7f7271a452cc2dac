#include "lists.h"

#include <algorithm>
#include <vector>

#include "cfitsiostate/cfitsiostate.h"

namespace fitscalls {
namespace {

/// For a type as CFITSIO has it, negative for lists. Bits stand in whole bytes.
cfitsiostate::Size bytesOf(long long count, int type) {
    constexpr int bitsPerByte = 8, digitsBehindWidth = 10;
    if (type == -TBIT) return (count + bitsPerByte - 1) / bitsPerByte;
    return static_cast<cfitsiostate::Size>(count) * (-type / digitsBehindWidth);
}

/// CFITSIO would follow a wild cell to the end of the disk. An empty list may begin anywhere, but
/// CFITSIO refuses that, too.
int requireWithin(fitsfile* table, int column, int type, long long size, int* status) {
    constexpr long long blockRows = 1 << 16;
    LONGLONG rows = 0;
    fits_get_num_rowsll(table, &rows, status);
    std::vector<LONGLONG> counts(std::min(rows, blockRows)), places(counts.size());
    for (long long first = 1; first <= rows && *status == 0; first += blockRows) {
        const long long part = std::min(rows - first + 1, blockRows);
        fits_read_descriptsll(table, column, first, part, counts.data(), places.data(), status);
        for (long long i = 0; i < part && *status == 0; ++i) {
            const bool isWithin =
                counts[i] >= 0 && places[i] >= 0 && places[i] + bytesOf(counts[i], type) <= size;
            if (counts[i] == 0 && !isWithin)
                fits_write_descript(table, column, first + i, 0, 0, status);
            else if (!isWithin)
                *status = BAD_HEAP_PTR;
        }
    }
    return *status;
}

/// With a gap before the lists it may be below 0.
long long sizeOfLists(const fitsfile* table) {
    return static_cast<long long>(cfitsiostate::mainDataSize(table)) +
           cfitsiostate::bytesBehindRows(table) - cfitsiostate::heapStart(table);
}

/// For a table whose lists take, or will take, that many bytes.
int requireWithin(fitsfile* table, long long size, int* status) {
    int columns = 0;
    fits_get_num_cols(table, &columns, status);  // returns to the table if need be
    for (int column = 1; column <= columns && *status == 0; ++column) {
        int type = 0;
        fits_get_coltypell(table, column, &type, nullptr, nullptr, status);
        if (type < 0) requireWithin(table, column, type, size, status);
    }
    return *status;
}

}  // namespace

int requireListsWithin(fitsfile* table, int* status) {
    int columns = 0;
    fits_get_num_cols(table, &columns, status);
    return *status ? *status : requireWithin(table, sizeOfLists(table), status);
}

int copyLists(fitsfile* from, fitsfile* copy, int* status) {
    int columns = 0;
    fits_get_num_cols(from, &columns, status);  // returns to the table if need be
    if (*status) return *status;
    const long long start = cfitsiostate::heapStart(from), size = sizeOfLists(from);
    if (requireWithin(copy, size, status) || size <= 0) return *status;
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
