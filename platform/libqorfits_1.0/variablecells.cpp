#include "variablecells.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "errors.h"

namespace qorfits {
namespace {

struct Descriptor {
    long long count = 0;
    long long offset = 0;  // from the start of the heap, bytes
};

/// Two big-endian integers of 4 or 8 bytes.
long long loadPart(const unsigned char* bytes, long long size) {
    uint64_t value = 0;
    for (long long i = 0; i < size; ++i) value = value << 8 | bytes[i];
    return static_cast<long long>(value);
}

void storePart(unsigned char* bytes, long long size, long long value) {
    for (long long i = size; i-- > 0; value >>= 8) bytes[i] = static_cast<unsigned char>(value);
}

Descriptor loadDescriptor(const unsigned char* bytes, long long size) {
    return {loadPart(bytes, size / 2), loadPart(bytes + size / 2, size / 2)};
}

void storeDescriptor(unsigned char* bytes, long long size, const Descriptor& descriptor) {
    storePart(bytes, size / 2, descriptor.count);
    storePart(bytes + size / 2, size / 2, descriptor.offset);
}

/// One cell's elements as the file stores them. It keeps its room from cell to cell.
unsigned char* scratch(long long size) {
    static std::vector<unsigned char> bytes;
    if (static_cast<long long>(bytes.size()) < size) bytes.resize(2 * size);
    return bytes.data();
}

/// CFITSIO's name for values that it takes without converting them.
int nativeType(char type) {
    switch (type) {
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

}  // namespace

void readVariableCell(const Link& link, fitsfile* table, const unsigned char* descriptor) {
    const auto [count, offset] = loadDescriptor(descriptor, link.elements);
    if (count < 0 || count > link.capacity)
        throw Misfit(std::to_string(count) + " elements don't fit into " +
                     std::to_string(link.capacity));
    if (count > 0) {
        int status = 0;
        const long long size = count * link.conversion.elementSize;
        unsigned char* bytes = scratch(size);
        fits_read_ext(table, table->Fptr->heapstart + offset, size, bytes, &status);
        if (status) {
            fits_clear_errmsg();
            throw Misfit("its elements can't be read");
        }
        link.conversion.read(link.conversion, bytes, link.values, link.nulls, count);
    }
    *link.count = count;
}

void writeVariableCell(const Link& link, fitsfile* table, long long row,
                       unsigned char* descriptor) {
    const long long count = *link.count;
    if (count < 0 || count > link.capacity)
        throw Misfit(std::to_string(count) + " elements don't fit into " +
                     std::to_string(link.capacity));
    Descriptor written;
    if (count > 0) {
        const int size = link.conversion.elementSize, column = link.column + 1;
        unsigned char* bytes = scratch(count * size);
        link.conversion.write(link.conversion, bytes, link.values, link.nulls, count);
        for (unsigned char* element = bytes; element != bytes + count * size; element += size)
            std::reverse(element, element + size);
        int status = 0;
        LONGLONG elements = 0, offset = 0;
        fits_set_tscale(table, column, 1, 0, &status);  // the conversion has scaled them
        fits_write_col(table, nativeType(link.type), column, row, 1, count, bytes, &status);
        fits_read_descriptll(table, column, row, &elements, &offset, &status);
        check(status, "writing row " + std::to_string(row));
        written = {elements, offset};
    }
    storeDescriptor(descriptor, link.elements, written);
}

}  // namespace qorfits
