/*
 * Works out how a caller's variable is served by a table column, and moves the cells that aren't
 * plain fixed-length values. makeLink takes the bit path or the value path; these settle the kind,
 * the number of elements and the conversion, or throw a Misfit, and makeLink adds the addresses
 * that both need. A Link points into the layout it was made from, so it can't outlive that. Row by
 * row, readCell and writeCell then hand bits and variable-length cells to the two functions at the
 * end.
 */
#include "bindings.h"

#include "variablecells.h"

namespace qorfits {
namespace {

// The repeat of an 'X' column counts bits, that of a 'B' column bytes, so 16X and 2B both give 16
// elements.
Link bitLink(const Binding& binding, const ColumnLayout& column) {
    if ((column.format.type != 'X' && column.format.type != 'B') || column.variable)
        throw Misfit("it holds no bits");
    Link link;
    link.kind = Link::Kind::bits;
    link.elements = column.format.type == 'X' ? column.repeat : 8 * column.repeat;
    if (link.elements > binding.capacity) tooLong(link.elements, binding.capacity);
    return link;
}

Link valueLink(const Binding& binding, const ColumnLayout& column) {
    Link link;
    CellFormat format = column.format;
    // A lone variable without a count has no way to tell that a cell was empty, so such cells are
    // refused below.
    const bool single = binding.capacity == 1 && !binding.count;
    if (column.variable) {
        if (!binding.count) throw Misfit("its cells vary in length");
        if (std::string("BIJKED").find(format.type) == std::string::npos)
            throw Misfit("its cells vary in length and hold no numbers");
        // elements stays 0 here, since the length differs from row to row.
        link.kind = Link::Kind::variable;
    } else {
        // One text takes the whole field, also where TFORM divides it.
        if (single && format.type == 'A') {
            format.elementSize = static_cast<int>(column.size);
            format.elements = 1;
        }
        if (format.elements > binding.capacity) tooLong(format.elements, binding.capacity);
        if (single && format.elements == 0) throw Misfit("its cells are empty");
        link.elements = format.elements;
    }
    // Must follow the changes to format above, because the conversion keeps a copy of elementSize.
    link.conversion = chooseConversion(format, binding.type, binding.nulls);
    return link;
}

}  // namespace

void tooLong(long long elements, long long room) {
    throw Misfit(std::to_string(elements) + " elements don't fit into " + std::to_string(room));
}

Link makeLink(const Binding& binding, const TableLayout& layout, int index) {
    const ColumnLayout& column = layout.columns[index];
    Link link = binding.bits ? bitLink(binding, column) : valueLink(binding, column);
    link.column = &column;
    link.index = index;
    link.offset = column.offset;
    link.values = binding.values;
    link.capacity = binding.capacity;
    link.count = binding.count;
    link.nulls = binding.nulls.flags;
    return link;
}

void readBitsOrList(const Link& link, Heap& heap, const unsigned char* cell) {
    if (link.kind == Link::Kind::variable) return readVariableCell(link, heap, cell);
    unpackBits(cell, static_cast<char*>(link.values), link.elements);
    // One flag stands for the whole cell, as bits have no null.
    if (link.nulls) *link.nulls = 0;
}

void writeBitsOrList(const Link& link, Heap& heap, unsigned char* cell) {
    if (link.kind == Link::Kind::variable) return writeVariableCell(link, heap, cell);
    if (link.nulls && *link.nulls) throw Misfit("bits can't be null");
    packBits(cell, static_cast<const char*>(link.values), link.elements);
}

}  // namespace qorfits
