/*
 * Keeps the columns of a binary table in step between the header's cards and the BintableInfo.
 * AddColumn and ChangeColumn write both, while GetBintableStructure fills the table from the
 * header. All three go through setFormat, which sets type, sizes and neutral scaling, so it must
 * run before widths, buffers or real scaling are worked out. Flags tell which optional arguments
 * follow, and these are read in one fixed order. ReleaseBintable frees buffers and cards at the
 * end.
 */
#include <algorithm>
#include <cstdarg>
#include <string>
#include <utility>

#include "cards.h"
#include "cfaces/cfaces.h"
#include "columnformat.h"
#include "layername.h"
#include "reports/messages.h"
#include "text/text.h"

namespace {

// Columns count from 0 in the code and from 1 in the keywords: column 0 gives TTYPE1.
std::string numbered(const char* name, unsigned column) {
    return name + std::to_string(column + 1);
}

/// Takes the column's type from its format and returns the comment for that.
std::string setFormat(BintableInfo& table, unsigned column, const char* tform,
                      const char* routine) {
    std::int32_t bytesPerRow = 0;
    const char* description = ParseTForm(tform, &bytesPerRow, &table.type[column],
                                         &table.elemSize[column], &table.repeat[column]);
    // An unsupported format ends the program, so callers need no check of their own.
    if (!description) {
        Error(routine, "Column format `%s' is not supported", tform);
        PrgExit(exitMiscellaneous);
    }
    cfaces::toTerminated(tform, table.tform[column], sizeof table.tform[column]);
    // The scaling goes back to neutral with each new format. Callers set the real values
    // afterwards, or they would be lost here.
    table.tzero[column] = 0;
    table.tscal[column] = 1;
    return "data format of the field: " + std::string(description);
}

// Bytes in the file, not in the buffers: 3J counts 4 * 3 = 12 here, though it takes 24 in memory.
std::int32_t columnWidth(const BintableInfo& table, unsigned column) {
    return table.elemSize[column] * static_cast<std::int32_t>(table.repeat[column]);
}

bool isInteger(ValueType type) { return type == valueShort || type == valueInteger; }

// The list is passed by pointer, so that what is read here is also used up for the caller, which
// goes on with the next argument.
void addLimit(FitsHeader* header, const BintableInfo& table, unsigned column, const char* name,
              const char* comment, va_list* values) {
    const std::string card = numbered(name, column), text = comment + std::to_string(column + 1);
    const ValueType type = table.type[column];
    if (isInteger(type)) {
        // Callers must pass a real std::int64_t, since a plain int is not widened in a variable
        // argument list.
        const std::int64_t limit = va_arg(*values, std::int64_t);
        AddCard(header, card.c_str(), valueInteger, &limit, text.c_str());
    } else if (type == valueFloat || type == valueDouble) {
        // A float arrives as a double in a variable argument list, so it is read as one and then
        // narrowed for the card.
        const auto limit = static_cast<float>(va_arg(*values, double));
        AddCard(header, card.c_str(), valueFloat, &limit, text.c_str());
    } else {
        Error("AddColumn", "wrong type for %s", name);
    }
}

/// A scale or a zero point, which it also returns.
double addScaling(FitsHeader* header, const std::string& card, va_list* values) {
    // Two statements fix the order of reading; as arguments of one call, the two could be read in
    // either order.
    const double value = va_arg(*values, double);
    const char* comment = va_arg(*values, const char*);
    AddCard(header, card.c_str(), valueFixedDouble, &value, comment);
    return value;
}

// The order of these tests is the order in which callers must pass the arguments: unit and its
// comment, minimum, maximum, scale and its comment, null, zero point and its comment. Moving a
// test changes what existing calls mean.
void addOptionalCards(FitsHeader* header, BintableInfo& table, unsigned column, int flags,
                      va_list* values) {
    if (flags & columnUnit) {
        const char* unit = va_arg(*values, const char*);
        const char* comment = va_arg(*values, const char*);
        AddCard(header, numbered("TUNIT", column).c_str(), valueText, unit, comment);
    }
    if (flags & columnMinimum)
        addLimit(header, table, column, "TLMIN", "minimum legal value for parameter ", values);
    if (flags & columnMaximum)
        addLimit(header, table, column, "TLMAX", "maximum legal value for parameter ", values);
    if (flags & columnScale)
        table.tscal[column] = addScaling(header, numbered("TSCAL", column), values);
    if (flags & columnNull) {
        if (isInteger(table.type[column]))
            addLimit(header, table, column, "TNULL", "illegal value for column ", values);
        else
            Error("AddColumn", "wrong type for TNULL");
    }
    if (flags & columnZero)
        table.tzero[column] = addScaling(header, numbered("TZERO", column), values);
}

/// Puts cards behind one another, or all behind the same one.
class Inserter {
public:
    Inserter(FitsHeader* header, unsigned column)
        : header_(header), column_(column), place_(numbered("TTYPE", column)) {}

    // The place stays, so each later card lands in front of the earlier ones added this way.
    void add(const char* name, ValueType type, const void* value, const char* comment) {
        InsertCard(header_, place_.c_str(), numbered(name, column_).c_str(), type, value, comment);
    }
    // The new card becomes the place for the next one, which keeps the cards in the order of the
    // calls.
    void addAndStepOn(const char* name, ValueType type, const void* value, const char* comment) {
        add(name, type, value, comment);
        place_ = numbered(name, column_);
    }

private:
    FitsHeader* header_;
    unsigned column_;
    std::string place_;
};

// Reads its arguments in the same order as addOptionalCards, but takes limits as std::int64_t
// whatever the column's type. With every flag set for column 2, TTYPE3 is followed by TUNIT3,
// TLMIN3, TLMAX3, TZERO3, TNULL3 and TSCAL3: the last three all go right behind TLMAX3 and so end
// up reversed.
void insertOptionalCards(FitsHeader* header, BintableInfo& table, unsigned column, int flags,
                         va_list* values) {
    Inserter cards(header, column);
    if (flags & columnUnit) {
        const char* unit = va_arg(*values, const char*);
        const char* comment = va_arg(*values, const char*);
        cards.addAndStepOn("TUNIT", valueText, unit, comment);
    }
    const struct {
        int flag;
        const char *name, *comment;
    } limits[] = {{columnMinimum, "TLMIN", "minimum legal value for parameter "},
                  {columnMaximum, "TLMAX", "maximum legal value for parameter "}};
    for (const auto& [flag, name, comment] : limits) {
        if (!(flags & flag)) continue;
        const std::int64_t limit = va_arg(*values, std::int64_t);
        cards.addAndStepOn(name, valueInteger, &limit, numbered(comment, column).c_str());
    }
    // The reference writes the table's own entry, and the card is then made from that same value.
    const auto addScale = [&](const char* name, double& scaling) {
        scaling = va_arg(*values, double);
        cards.add(name, valueFixedDouble, &scaling, va_arg(*values, const char*));
    };
    if (flags & columnScale) addScale("TSCAL", table.tscal[column]);
    if (flags & columnNull) {
        const std::int64_t null = va_arg(*values, std::int64_t);
        cards.add("TNULL", valueInteger, &null,
                  numbered("illegal value for column ", column).c_str());
    }
    if (flags & columnZero) addScale("TZERO", table.tzero[column]);
}

// Looks first, because GetDVal would report a missing card, and these cards are optional.
double scalingIn(const FitsHeader& header, const std::string& keyword, double ordinary) {
    return highfits::findCard(header, keyword.c_str()) ? GetDVal(&header, keyword.c_str())
                                                       : ordinary;
}

/// Without a buffer.
void readColumn(const FitsHeader& header, BintableInfo& table, unsigned column) {
    const char* name = highfits::textOf(header, numbered("TTYPE", column).c_str());
    cfaces::toTerminated(name ? name : "", table.name[column], sizeof table.name[column]);
    const char* tform = highfits::textOf(header, numbered("TFORM", column).c_str());
    // A missing TFORM becomes an empty format, which is not supported and so ends the program. A
    // missing TTYPE only leaves the name empty.
    setFormat(table, column, tform ? tform : "", "GetBintableStructure");
    table.tzero[column] = scalingIn(header, numbered("TZERO", column), 0);
    table.tscal[column] = scalingIn(header, numbered("TSCAL", column), 1);
    table.rowWidth += columnWidth(table, column);
}

}  // namespace

void AddColumn(FitsHeader* header, BintableInfo* table, const char* name, const char* comment,
               const char* tform, int flags, ...) {
    if (table->nCols == MAX_COLUMNS) {
        Error("AddColumn", "Too many columns - increase MAX_COLUMNS in header file to %s",
              highfits::layerName.file);
        PrgExit(exitLimit);
    }
    // The column counts from here on, and its index is the old number of columns.
    const unsigned column = table->nCols++;
    // AddCard replaces a card of the same keyword, so one left over for this column number does
    // not stay as a duplicate.
    AddCard(header, numbered("TTYPE", column).c_str(), valueText, name, comment);
    cfaces::toTerminated(name, table->name[column], sizeof table->name[column]);
    const std::string description = setFormat(*table, column, tform, "AddColumn");
    AddCard(header, numbered("TFORM", column).c_str(), valueText, tform, description.c_str());
    table->rowWidth += columnWidth(*table, column);
    constexpr int allBits = 0xFF;  // an illegal value, or NaN
    // The type and repeat from setFormat are needed here. Without rows per buffer the column is
    // only described, and text columns ignore the fill byte.
    if (table->rowsPerBuffer > 0)
        highfits::makeBuffer(*table, column, table->type[column] == valueLogical ? 0 : allBits,
                             "AddColumn");
    va_list values;
    va_start(values, flags);
    addOptionalCards(header, *table, column, flags, &values);
    va_end(values);
}

void ChangeColumn(unsigned column, FitsHeader* header, BintableInfo* table, const char* name,
                  const char* comment, const char* tform, int flags, ...) {
    if (column >= table->nCols) return Error("ChangeColumn", "Column #%u does not exist", column);
    // The resizing below can free or stretch only a flat block, not a vector of strings.
    if (table->type[column] == valueText) {
        Error("ChangeColumn", "Sorry - string column cannot be changed\n");
        PrgExit(exitMiscellaneous);
    }
    // The old width must come off before setFormat overwrites the sizes. Going from 1E to 1D takes
    // 4 bytes off and adds 8 further down.
    table->rowWidth -= columnWidth(*table, column);
    const std::string nameCard = numbered("TTYPE", column), formCard = numbered("TFORM", column);
    SetSVal(header, nameCard.c_str(), name);
    SetComment(header, nameCard.c_str(), comment);
    cfaces::toTerminated(name, table->name[column], sizeof table->name[column]);
    // Taken now for the same reason: afterwards the old size could no longer be worked out.
    const std::size_t oldSize = highfits::bufferSize(*table, column);
    const std::string description = setFormat(*table, column, tform, "ChangeColumn");
    SetSVal(header, formCard.c_str(), tform);
    SetComment(header, formCard.c_str(), description.c_str());
    table->rowWidth += columnWidth(*table, column);
    if (table->rowsPerBuffer > 0) highfits::resizeBuffer(*table, column, oldSize);

    // The old cards go before new ones are inserted, so that limits or scaling of the former type
    // do not linger. Looking first avoids DeleteCard's message for a missing card.
    for (const char* optional : {"TUNIT", "TLMIN", "TLMAX", "TSCAL", "TNULL", "TZERO"})
        if (const std::string card = numbered(optional, column);
            highfits::findCard(*header, card.c_str()))
            DeleteCard(header, card.c_str());
    va_list values;
    va_start(values, flags);
    insertOptionalCards(header, *table, column, flags, &values);
    va_end(values);
}

// Overwrites the table without freeing anything, so one that still has buffers must go through
// ReleaseBintable first. A negative rowsPerBuffer means all rows of the table, and 0 means no
// buffers.
void GetBintableStructure(const FitsHeader* header, BintableInfo* table, long rowsPerBuffer,
                          unsigned nSelected, const int* selected) {
    if (header->type != BINARY_TBL) {
        Error("GetBintableStructure", "not a Bintable FITS header");
        PrgExit(exitIllegalCondition);
    }
    *table = {};
    const std::int64_t columns = GetJVal(header, "TFIELDS");
    table->nRows = GetJVal(header, "NAXIS2");
    table->rowsPerBuffer =
        static_cast<std::uint32_t>(rowsPerBuffer < 0 ? table->nRows : rowsPerBuffer);
    if (columns > MAX_COLUMNS) {
        Error("GetBintableStructure", "too many columns in Bintable");
        PrgExit(exitLimit);
    }
    for (table->nCols = 0; table->nCols < columns; ++table->nCols) {
        const unsigned column = table->nCols;
        readColumn(*header, *table, column);
        // An empty selection means every column. The selected numbers count from 0, unlike those
        // in the keywords; columns left out are still described and add to rowWidth, but get no
        // buffer.
        const bool isSelected = nSelected == 0 || std::find(selected, selected + nSelected,
                                                            int(column)) != selected + nSelected;
        if (isSelected && table->rowsPerBuffer > 0)
            highfits::makeBuffer(*table, column, 0, "GetBintableStructure");
    }
}

// Here case matters, unlike in GetColNameIndx, and the two take their arguments in opposite order.
// Both return the first match, or -1.
int ColNameMatch(const char* name, const BintableInfo* table) {
    for (unsigned column = 0; column < table->nCols; ++column)
        if (std::string_view(table->name[column]) == name) return int(column);
    return -1;
}

int GetColNameIndx(const BintableInfo* table, const char* name) {
    for (unsigned column = 0; column < table->nCols; ++column)
        if (text::isEqualNoCase(table->name[column], name)) return int(column);
    return -1;
}

// The count is that of pairs, each a name and an int pointer. The first missing name gets -1 and
// ends the search, so the indices behind it are not written.
int ColIndices(const BintableInfo* table, int count, ...) {
    va_list pairs;
    va_start(pairs, count);
    int result = 0;
    for (int i = 0; i < count && result == 0; ++i) {
        const char* name = va_arg(pairs, const char*);
        int* index = va_arg(pairs, int*);
        *index = GetColNameIndx(table, name);
        // Setting the result instead of returning lets every path reach va_end.
        if (*index >= 0) continue;
        Error("ColIndices", "Could not find \"%s\" column - this is fatal", name);
        result = -1;
    }
    va_end(pairs);
    return result;
}

// Either pointer may be null. The buffers go before the table is cleared, since freeBuffer needs
// its types and row count; the clearing leaves nothing for a second call to free.
int ReleaseBintable(FitsHeader* header, BintableInfo* table) {
    if (table) {
        for (unsigned column = 0; column < table->nCols; ++column)
            highfits::freeBuffer(*table, column);
        *table = {};
    }
    if (header) {
        // std::exchange steps to the next card before the old one is deleted, so no freed card is
        // read.
        for (FitsCard* card = header->first; card;)
            delete static_cast<highfits::WholeCard*>(std::exchange(card, card->next));
        delete[] header->naxes;
        *header = {};
    }
    return 0;
}
