#include "variablecells.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace qorfits {
namespace {

struct Descriptor {
    long long count = 0;
    long long offset = 0;  // from the start of the heap, bytes
};

/// A big-endian integer.
long long load(const unsigned char* bytes, long long size) {
    uint64_t value = 0;
    for (long long i = 0; i < size; ++i) value = value << 8 | bytes[i];
    return static_cast<long long>(value);
}

void store(unsigned char* bytes, long long size, long long value) {
    for (long long i = size; i-- > 0; value >>= 8) bytes[i] = static_cast<unsigned char>(value);
}

/// One cell's elements as the file stores them. The memory serves one cell after the other.
unsigned char* elementBytes(long long size) {
    static std::vector<unsigned char> bytes;
    if (static_cast<long long>(bytes.size()) < size) bytes.resize(size);
    return bytes.data();
}

/// The type that CFITSIO stores in the column without converting it.
int storedType(char letter) {
    switch (letter) {
        case 'I':
            return TSHORT;
        case 'J':
            return TINT;
        case 'K':
            return TLONGLONG;
        case 'E':
            return TFLOAT;
        case 'D':
            return TDOUBLE;
        default:
            return TBYTE;
    }
}

void checkCount(long long count, const Link& link) {
    if (count < 0 || count > link.capacity)
        throw Misfit(std::to_string(count) + " elements don't fit into " +
                     std::to_string(link.capacity));
}

void checkCfitsio(int status, const std::string& task) {
    if (status == 0) return;
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    throw Misfit("its elements can't be " + task + ": " + text);
}

}  // namespace

void readVariableCell(const Link& link, fitsfile* table, const unsigned char* descriptor) {
    const long long part = link.column->size / 2;
    const Descriptor cell{load(descriptor, part), load(descriptor + part, part)};
    checkCount(cell.count, link);
    if (cell.count > 0) {
        const long long size = cell.count * link.conversion.elementSize;
        const FITSfile& state = *table->Fptr;
        if (cell.offset < 0 || cell.offset + size > state.heapsize)
            throw Misfit("its elements lie outside the table");
        unsigned char* bytes = elementBytes(size);
        int status = 0;
        fits_read_ext(table, state.heapstart + cell.offset, size, bytes, &status);
        checkCfitsio(status, "read");
        link.conversion.read(link.conversion, bytes, link.values, link.nulls, cell.count);
    }
    *link.count = cell.count;
}

void writeVariableCell(const Link& link, fitsfile* table, long long row,
                       unsigned char* descriptor) {
    const long long count = *link.count;
    checkCount(count, link);
    LONGLONG length = 0, offset = 0;
    if (count > 0) {
        const int size = link.conversion.elementSize, column = link.index + 1;
        unsigned char* bytes = elementBytes(count * size);
        link.conversion.write(link.conversion, bytes, link.values, link.nulls, count);
        // CFITSIO takes numbers in the machine's own order.
        for (unsigned char* element = bytes; element != bytes + count * size; element += size)
            std::reverse(element, element + size);
        int status = 0;
        fits_set_tscale(table, column, 1, 0, &status);  // they are scaled already
        fits_write_col(table, storedType(link.column->format.type), column, row, 1, count, bytes,
                       &status);
        fits_read_descriptll(table, column, row, &length, &offset, &status);
        checkCfitsio(status, "written");
    }
    const long long part = link.column->size / 2;
    store(descriptor, part, length);
    store(descriptor + part, part, offset);
}

}  // namespace qorfits
