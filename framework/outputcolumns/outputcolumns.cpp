#include "outputcolumns.h"

#include "libqorlog_1.0/report.h"

namespace {

void insert(qorfits::FilePtr table, const OutputColumn& column, const std::string& neighbour) {
    const auto& [name, format, description, unit, null, lowest, highest] = column;
    qorfits::insertColAfter(table, name, format, neighbour);
    if (!unit.empty()) qorfits::setTUnit(table, name, unit);
    if (null) qorfits::setTNull(table, name, *null);
    if (lowest) qorfits::setTLmin(table, name, *lowest);
    if (highest) qorfits::setTLmax(table, name, *highest);
    qorfits::setColumnDescription(table, name, description);
}

}  // namespace

bool addColumn(qorfits::FilePtr table, const OutputColumn& column, const std::string& neighbour) {
    if (column.name.empty()) fail("the output column has no name");
    if (qorfits::haveColumn(table, column.name)) return false;
    insert(table, column, neighbour);
    return true;
}

void addColumns(qorfits::FilePtr table, const std::vector<OutputColumn>& columns) {
    for (const OutputColumn& column : columns) insert(table, column, "");
}

void requireNullValue(qorfits::FilePtr table, const std::string& column) {
    const bool isReal =
        std::string("ED").find(static_cast<char>(qorfits::columnType(table, column))) !=
        std::string::npos;
    if (long long null = 0; !isReal && !qorfits::columnNull(table, column, null))
        fail(qorfits::fileName(table) + ": column " + column +
             " is already there, but without TNULL, which the tool's nulls need");
}
