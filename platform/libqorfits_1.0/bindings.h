/// How variables hang on columns.
#pragma once

#include <string>
#include <vector>

#include "conversion.h"
#include "layout.h"
#include "qorfits.h"

namespace qorfits {

class Heap;

/// What a caller asked for. It stays when columns move or another HDU becomes current.
struct Binding {
    int hdu = 0;
    int mode = readOnly;
    std::string column;
    ValueType type = ValueType::int8;
    void* values = nullptr;
    long long capacity = 0;
    long long* count = nullptr;
    NullMark nulls = {};
    bool bits = false;
};

/// The bindings of one router.
struct BindingList {
    QorFitsFile* file = nullptr;  ///< null once that is closed
    std::vector<Binding> bindings;
};

/// A binding worked out for a table as it is now.
struct Link {
    enum class Kind { fixed, bits, variable };
    Kind kind = Kind::fixed;
    Conversion conversion;
    const ColumnLayout* column = nullptr;
    int index = 0;           ///< of the column
    long long offset = 0;    ///< of the cell from the first byte held of its row
    long long elements = 0;  ///< in a fixed-length cell; bits count singly
    void* values = nullptr;
    long long capacity = 0;
    long long* count = nullptr;
    char* nulls = nullptr;
};

/// Throws a Misfit when the column can't serve the binding.
Link makeLink(const Binding& binding, const TableLayout& layout, int column);

[[noreturn]] void tooLong(long long elements, long long room);
void readBitsOrList(const Link& link, Heap& heap, const unsigned char* cell);
void writeBitsOrList(const Link& link, Heap& heap, unsigned char* cell);

// cell is the column's place in the row's bytes. Both throw a Misfit.

inline void readCell(const Link& link, Heap& heap, const unsigned char* cell) {
    if (link.kind != Link::Kind::fixed) return readBitsOrList(link, heap, cell);
    link.conversion.read(link.conversion, cell, link.values, link.nulls, link.elements);
    if (link.count) *link.count = link.elements;
}

inline void writeCell(const Link& link, Heap& heap, unsigned char* cell) {
    if (link.kind != Link::Kind::fixed) return writeBitsOrList(link, heap, cell);
    const long long count = link.count ? *link.count : link.elements;
    if (count < 0 || count > link.elements) tooLong(count, link.elements);
    link.conversion.write(link.conversion, cell, link.values, link.nulls, count);
}

}  // namespace qorfits
