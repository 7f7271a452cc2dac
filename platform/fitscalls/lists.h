/// Cells of variable length, which lie behind a table's rows.
#pragma once

#include <fitsio.h>

#include <cstdint>
#include <cstring>

namespace fitscalls {

/// What a row holds of a list.
struct ListCell {
    long long count = 0;
    long long offset = 0;  ///< from where the lists begin, bytes
};
/// Bytes of such a cell in format P, whose numbers are unsigned, and in format Q.
constexpr int narrowCell = 8, wideCell = 16;

inline ListCell readListCell(const unsigned char* bytes, long long size) {
    if (size == narrowCell) {
        std::uint32_t words[2];
        std::memcpy(words, bytes, sizeof words);
        return {__builtin_bswap32(words[0]), __builtin_bswap32(words[1])};
    }
    std::uint64_t words[2];
    std::memcpy(words, bytes, sizeof words);
    return {static_cast<long long>(__builtin_bswap64(words[0])),
            static_cast<long long>(__builtin_bswap64(words[1]))};
}

/// For a table whose rows were copied as bytes from another, all or some of them: brings the lists
/// of these rows after them. The copy must be the last HDU of its file, and have none yet. Fails
/// with BAD_HEAP_PTR, before it writes, where a cell points beyond the lists that there are.
int copyLists(fitsfile* from, fitsfile* copy, int* status);

/// Must precede the deletion of rows, as CFITSIO crashes where a cell points beyond the lists that
/// there are. Fails with BAD_HEAP_PTR then. The table must be open for writing.
int requireListsWithin(fitsfile* table, int* status);

/// Bytes that the lists of a table take, with what none of them uses any more.
long long sizeOfLists(fitsfile* table, int* status);

/// Gives the lists of a table the format Q in place of P where they may come to take so many bytes:
/// from 2 GB on, other programs read wrong numbers from format P.
int makeRoomForLists(fitsfile* table, long long size, int* status);

}  // namespace fitscalls
