/*
 * Adds output columns to a FITS table and checks that columns which were already there can hold
 * nulls.
 */
#include "outputcolumns.h"

#include "report.h"

bool addColumn(qorfits::FilePtr table, const std::string& column, const std::string& format,
               const std::string& description, const std::string& neighbour) {
    if (column.empty()) fail("the output column has no name");
    if (qorfits::haveColumn(table, column)) return false;
    qorfits::insertColAfter(table, column, format, neighbour);
    qorfits::setColumnDescription(table, column, description);
    return true;
}

void requireNullValue(qorfits::FilePtr table, const std::string& column) {
    // Columns of type E and D hold floating-point numbers, whose null is NaN; integer columns need
    // a TNULL value to mark one.
    const bool isReal =
        std::string("ED").find(static_cast<char>(qorfits::columnType(table, column))) !=
        std::string::npos;
    if (long long null = 0; !isReal && !qorfits::columnNull(table, column, null))
        fail(qorfits::fileName(table) + ": column " + column +
             " is already there, but without TNULL, which the tool's nulls need");
}
