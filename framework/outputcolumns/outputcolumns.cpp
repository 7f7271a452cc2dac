/*
 * Adds columns with their descriptive keywords to a FITS table and judges whether columns already
 * there can be used. Every new column goes through insert; addColumn first looks for the name, and
 * addChosenColumn builds on it to decide about a column that exists. addColumns inserts without
 * looking.
 */
#include "outputcolumns.h"

#include "libqorlog_1.0/report.h"
#include "text/text.h"

using outputcolumns::OutputColumn;
using qorlog::fail;

namespace {

void insert(qorfits::FilePtr table, const OutputColumn& column, const std::string& neighbour) {
    // The names bind by position, so they must follow the member order of OutputColumn; swapping
    // two strings there would still compile.
    const auto& [name, format, description, unit, null, lowest, highest] = column;
    qorfits::insertColAfter(table, name, format, neighbour);
    if (!unit.empty()) qorfits::setTUnit(table, name, unit);
    // Tests whether a value is given, so a null value or limit of 0 is written too.
    if (null) qorfits::setTNull(table, name, *null);
    if (lowest) qorfits::setTLmin(table, name, *lowest);
    if (highest) qorfits::setTLmax(table, name, *highest);
    qorfits::setColumnDescription(table, name, description);
}

/// Whether a program that adds this column could have made the one of its name.
bool isOwn(qorfits::FilePtr table, const OutputColumn& column) {
    std::string key;
    qorfits::formColumnAttribute(table, "TTYPE", column.name, key);
    char value[FLEN_VALUE] = "", description[FLEN_COMMENT] = "";
    // cfitsio does nothing when the status it is given isn't 0.
    int status = 0;
    // The description is the comment of the TTYPE keyword. An empty one is ruled out below because
    // every text starts with it. A format of "J" or "1J" fits a column of type J.
    fits_read_keyword(qorfits::cfitsio(table), key.c_str(), value, description, &status);
    // Behind a long name there is only room for its beginning.
    return status == 0 && *description && column.description.starts_with(description) &&
           column.format.ends_with(static_cast<char>(qorfits::columnType(table, column.name)));
}

}  // namespace

bool outputcolumns::addColumn(qorfits::FilePtr table, const OutputColumn& column,
                              const std::string& neighbour) {
    if (column.name.empty()) fail("the output column has no name");
    if (qorfits::haveColumn(table, column.name)) return false;
    insert(table, column, neighbour);
    return true;
}

bool outputcolumns::addChosenColumn(qorfits::FilePtr table, const OutputColumn& column,
                                    const std::string& usual) {
    if (addColumn(table, column)) return true;
    // The usual name is accepted without a look at its type or description.
    if (!text::isEqualNoCase(column.name, usual) && !isOwn(table, column))
        fail("the column " + column.name +
             " is already there, but isn't one that this program makes; choose another name");
    return false;
}

void outputcolumns::addColumns(qorfits::FilePtr table, const std::vector<OutputColumn>& columns) {
    // Each column goes behind the last one, which keeps the order of the list.
    for (const OutputColumn& column : columns) insert(table, column, "");
}

void outputcolumns::requireNullValue(qorfits::FilePtr table, const std::string& column) {
    // Floating-point columns hold nulls as NaN and need no TNULL.
    const bool isReal =
        std::string("ED").find(static_cast<char>(qorfits::columnType(table, column))) !=
        std::string::npos;
    if (long long null = 0; !isReal && !qorfits::columnNull(table, column, null))
        fail(qorfits::fileName(table) + ": column " + column +
             " is already there, but without TNULL, which the tool's nulls need");
}
