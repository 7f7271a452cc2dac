#include "roughtime.h"

namespace clockfiles {

std::optional<double> firstRoughTime(qorfits::FilePtr table, const std::string& column) {
    double time = 0;
    char null = 0;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, column, time, &null);
    for (qorfits::firstRow(table); qorfits::readOK(table); qorfits::nextRow(table)) {
        qorfits::readRow(table);
        if (!null) return time;
    }
    return std::nullopt;
}

}  // namespace clockfiles
