/*
 * Writes a parsed text table as FITS tables, in one of two layouts. Both build their tables with
 * createTable and differ in the keywords: layout 1 carries over chosen header lines under their
 * own keys, layout 2 writes a fixed set for each table. CFITSIO's errors collect in the status,
 * after which its further calls do nothing, while a missing energy or angle throws. The caller
 * must have created the primary HDU.
 */
#include "fitslayouts.h"

#include <algorithm>

#include "fitscalls/fitscalls.h"
#include "text/text.h"

namespace texttables {
namespace {

// Digits behind the point in exponential form, so 1.5 is written as 1.500E+00.
constexpr int decimals = 3;

// Relies on each column having as many values as the table has rows, which the reader ensures.
// CFITSIO converts the doubles to the column's own format.
void createTable(fitsfile* file, const TextTable& table, const std::vector<const Column*>& columns,
                 const char* extension, int* status) {
    std::vector<fitscalls::Column> forms;
    for (const Column* column : columns)
        forms.push_back({column->type, column->format, column->unit});
    fitscalls::appendTable(file, extension, static_cast<long long>(table.rows), forms, status);
    for (std::size_t i = 0; i < columns.size(); ++i)
        fits_write_col_dbl(file, static_cast<int>(i) + 1, 1, 1, static_cast<long>(table.rows),
                           const_cast<double*>(columns[i]->values.data()), status);
}

bool begins(const std::string& key, std::string_view start) {
    // A key shorter than the start gives a shorter piece, which isn't equal.
    return text::isEqualNoCase(key.substr(0, start.size()), start);
}

// Must follow createTable: updating replaces the TUNITn and EXTNAME set there, so the text's
// EXTNAME wins over the kind's. TTYPEn, TFORMn and the dimensions aren't copied, since they
// describe the table already made.
void copyHeader(fitsfile* file, const TextTable& table, const Kind& kind, int* status) {
    for (const auto& [key, value, comment] : table.header) {
        if (begins(key, "ENG") || (kind.hasAngles && begins(key, "OFF")))
            fits_update_key_flt(file, key.c_str(), std::strtof(value.c_str(), nullptr), decimals,
                                comment.c_str(), status);
        else if (begins(key, "TUNIT") || begins(key, "TELES") || begins(key, "INSTR") ||
                 begins(key, "EXTNA"))
            fits_update_key_str(file, key.c_str(), value.c_str(), comment.c_str(), status);
    }
}

/// The value of the last line whose key begins so; without one the keyword is left out.
void writeName(fitsfile* file, const TextTable& table, const char* start, const char* keyword,
               const char* comment, int* status) {
    const auto line = std::find_if(table.header.rbegin(), table.header.rend(),
                                   [&](const auto& each) { return begins(each.key, start); });
    if (line != table.header.rend())
        fits_write_key_str(file, keyword, line->value.c_str(), comment, status);
}

// The index is the n of ENGn or OFFn, so the message names the key that the text lacks.
double required(const std::optional<double>& value, const char* key, std::size_t index) {
    if (!value) throw std::runtime_error(key + std::to_string(index) + " is missing");
    return *value;
}

}  // namespace

void writeOneTable(fitsfile* file, const TextTable& table, const Kind& kind, int* status) {
    std::vector<const Column*> columns;
    for (const Column& column : table.columns) columns.push_back(&column);
    createTable(file, table, columns, kind.extension, status);
    copyHeader(file, table, kind, status);
}

void writeTableForEachColumn(fitsfile* file, const TextTable& table, const Kind& kind,
                             int* status) {
    // Column i belongs to ENGi and OFFi, because those don't count the first column. With RADIUS,
    // A and B, the first table holds RADIUS and A with ENG1, the second RADIUS and B with ENG2.
    for (std::size_t i = 1; i < table.columns.size(); ++i) {
        // A copy, since its name may be replaced while the table stays const.
        Column column = table.columns[i];
        if (kind.valueColumn) column.type = kind.valueColumn;
        createTable(file, table, {&table.columns[0], &column}, kind.extension, status);
        writeName(file, table, "TELES", "TELESCOP", "TELESCOPE NAME", status);
        writeName(file, table, "INSTR", "INSTRUME", "INSTRUMENT NAME", status);
        fits_write_key_dbl(file, "ENERGY", required(column.energy, "ENG", i), decimals,
                           "ENERGY in keV", status);
        if (kind.hasAngles)
            fits_write_key_dbl(file, "OFFAXIS", required(column.offAxis, "OFF", i), decimals,
                               "OFF-AXIS ANGLE IN ARCMIN", status);
    }
}

}  // namespace texttables
