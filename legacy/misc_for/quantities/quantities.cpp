/*
 * Fills an array with one value per row, from a table column or else from a keyword, and falls
 * back on a standard value. Each entry function packs its arguments into a Quantity, finds out
 * with isAmong whether the name is a column, and lets valuesOf read. valuesOf picks fillFromColumn
 * or fillFromKeyword, and when they return false it puts the standard value in all rows.
 */
#include "quantities.h"

#include <fitsio.h>

#include <algorithm>
#include <cstddef>
#include <string>
#include <vector>

#include "celltexts/celltexts.h"
#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "writers/writers.h"

namespace {

int readColumn(fitsfile* file, int column, std::vector<float>& values) {
    int status = 0;
    fits_read_col(file, TFLOAT, column, 1, 1, static_cast<LONGLONG>(values.size()), nullptr,
                  values.data(), nullptr, &status);
    return status;
}

int readColumn(fitsfile* file, int column, std::vector<std::string>& values) {
    int status = 0;
    auto texts = celltexts::read(file, column, 1, 1, std::ssize(values), " ", &status);
    // values keeps its size on a failure, because valuesOf still has to fill it with the standard
    // value.
    if (status == 0) values = std::move(texts);
    return status;
}

void report(int status, const std::string& message) {
    constexpr std::size_t longest = 70;
    // With the prefix of 28 characters, " finding " and "column number" take 22 more, so 20 are
    // left for the padded name.
    const std::string line = message.substr(0, longest);
    wt_ferrmsg_(&status, line.c_str(), static_cast<int>(line.size()));
}

// file is only borrowed from its unit. paddedName is the caller's text as it came; its blanks part
// the name from "column number" in the message.
struct Quantity {
    fitsfile* file;
    std::string name;
    std::string paddedName;
    std::string errorPrefix;
};

template <typename Value>
bool fillFromColumn(const Quantity& quantity, std::vector<Value>& values) {
    const int column = fitscalls::findColumn(quantity.file, quantity.name);
    int status = column ? 0 : COL_NOT_FOUND;
    report(status, quantity.errorPrefix + " finding " + quantity.paddedName + "column number");
    if (status) return false;
    status = readColumn(quantity.file, column, values);
    report(status, quantity.errorPrefix + " reading " + quantity.name + " column");
    return status == 0;
}

template <typename Value>
bool fillFromKeyword(const Quantity& quantity, int chatter, std::vector<Value>& values) {
    constexpr int talkative = 10;
    int status = 0;
    const auto value = fitscalls::readKey<Value>(quantity.file, quantity.name, &status);
    if (chatter >= talkative)
        report(status, quantity.errorPrefix + " reading " + quantity.name + " keyword");
    // Without a value this fills in an empty one, which valuesOf then replaces.
    std::ranges::fill(values, value.value_or(Value{}));
    return value.has_value();
}

template <typename Value>
std::vector<Value> valuesOf(const Quantity& quantity, int rows, const Value& standard, int chatter,
                            bool isColumn, int* isStandard) {
    std::vector<Value> values(std::max(rows, 0));
    // Messages that the reading leaves on the FITS stack are dropped back to this mark, so a
    // missing keyword doesn't show up in a later dump; older messages stay.
    fits_write_errmark();
    const bool isRead =
        isColumn ? fillFromColumn(quantity, values) : fillFromKeyword(quantity, chatter, values);
    fits_clear_errmark();
    // This also overwrites a column that was read in part.
    if (!isRead) std::ranges::fill(values, standard);
    *isStandard = !isRead && !isColumn;
    return values;
}

// The names stand side by side without zero bytes: with a length of 6, the second begins at offset
// 6.
bool isAmong(const char* names, int count, int length, const std::string& name) {
    for (int i = 0; i < count; ++i)
        if (cfaces::fromPadded(names + std::ptrdiff_t{i} * length, length) == name) return true;
    return false;
}

}  // namespace

void rdkeycole_(const int* unit, const char* columns, const int* columnCount, const int* rows,
                const char* name, const float* standard, float* values, int* isColumn,
                int* isStandard, const int* chatter, int columnLength, int nameLength) {
    const Quantity quantity{CUnit2FITS(*unit), cfaces::fromPadded(name, nameLength),
                            std::string(name, nameLength), " ERROR: RDKEYCOLE Ver 1.0.0:"};
    *isColumn = isAmong(columns, *columnCount, columnLength, quantity.name);
    std::ranges::copy(valuesOf(quantity, *rows, *standard, *chatter, *isColumn, isStandard),
                      values);
}

void rdkeycols_(const int* unit, const char* columns, const int* columnCount, const int* rows,
                const char* name, const char* standard, char* values, int* isColumn,
                int* isStandard, const int* chatter, int columnLength, int nameLength,
                int standardLength, int valueLength) {
    const Quantity quantity{CUnit2FITS(*unit), cfaces::fromPadded(name, nameLength),
                            std::string(name, nameLength), " ERROR: RDKEYCOLS Ver 1.0.0:"};
    *isColumn = isAmong(columns, *columnCount, columnLength, quantity.name);
    for (const std::string& value :
         valuesOf(quantity, *rows, cfaces::fromPadded(standard, standardLength), *chatter,
                  *isColumn, isStandard)) {
        // A value longer than its place is cut: "medium" becomes "mediu" in 5 characters.
        cfaces::toPadded(value, values, valueLength);
        values += valueLength;
    }
}
