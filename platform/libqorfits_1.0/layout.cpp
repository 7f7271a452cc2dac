/*
 * Translates CFITSIO's description of a binary table's columns into a TableLayout, which says
 * where each cell lies in a row and how its elements are stored. readLayout walks the columns in
 * their order and describe converts each of them.
 */
#include "layout.h"

#include <cctype>

#include "cfitsiostate/cfitsiostate.h"
#include "text/text.h"

namespace qorfits {
namespace {

/// The letter behind the repeat count of a TFORM such as "16A" or "1PJ(30)".
const char* typeLetter(const char* form) {
    while (*form == ' ' || std::isdigit(static_cast<unsigned char>(*form))) ++form;
    // For "1PJ(30)" this points to the P, and the letter of the elements follows it.
    return form;
}

/// What an element of the type takes, bytes. A complex number counts as two elements.
int elementSize(char type) {
    switch (type) {
        case 'I':
            return 2;
        case 'J':
        case 'E':
        case 'C':
            return 4;
        case 'K':
        case 'D':
        case 'M':
            return 8;
        // Bits come here too, packed into bytes.
        default:
            return 1;
    }
}

// end is where the next column starts, or the row's length. Thus "12X" has a size of 2 bytes and 2
// elements, while repeat is 12.
ColumnLayout describe(const tcolumn& column, long long end) {
    ColumnLayout result;
    result.name = column.ttype;
    result.offset = column.tbcol;
    result.size = end - column.tbcol;
    result.repeat = column.trepeat;
    result.variable = column.tdatatype < 0;
    const char* letter = typeLetter(column.tform);
    CellFormat& format = result.format;
    // A variable-length column has its element type one letter further on, and the bool serves as
    // that index.
    format.type = static_cast<char>(std::toupper(letter[result.variable]));
    // A text element is a whole string: "16A8" holds two of 8 bytes. The width may be 0, hence the
    // test before the division.
    format.elementSize =
        format.type == 'A' ? static_cast<int>(column.twidth) : elementSize(format.type);
    format.elements = format.elementSize > 0 ? result.size / format.elementSize : 0;
    format.scale = column.tscale;
    format.zero = column.tzero;
    if (column.tnull != cfitsiostate::noNull) format.null = column.tnull;
    return result;
}

}  // namespace

int TableLayout::find(const std::string& column) const {
    int similar = -1;
    for (int i = 0; i < static_cast<int>(columns.size()); ++i) {
        if (columns[i].name == column) return i;
        // Only the first such name is kept, and the search goes on for an exact one.
        if (similar < 0 && text::isEqualNoCase(columns[i].name, column)) similar = i;
    }
    return similar;
}

TableLayout readLayout(fitsfile* table) {
    TableLayout layout;
    layout.rowLength = cfitsiostate::rowLength(table);
    const std::span<const tcolumn> columns = cfitsiostate::columns(table);
    for (size_t i = 0; i < columns.size(); ++i)
        layout.columns.push_back(
            describe(columns[i], i + 1 < columns.size() ? columns[i + 1].tbcol : layout.rowLength));
    return layout;
}

}  // namespace qorfits
