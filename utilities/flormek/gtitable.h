#pragma once

#include <string>

#include "fitscalls/fitscalls.h"

namespace flormek {

/// Moves to the table of good times unless the file's name selected another.
inline int moveToIntervals(fitsfile* file, int* status) {
    int hdu = 0;
    if (fits_get_hdu_num(file, &hdu) != 1) return *status;
    if (fitscalls::moveToTable(file, "GTI", status) != BAD_HDU_NUM) return *status;
    *status = 0;
    return fitscalls::moveToTable(file, "STDGTI", status);
}

/// How many seconds the unit has in which the header's times are: that of the columns, if it
/// doesn't tell.
inline double keywordUnit(fitsfile* table) {
    const int start = fitscalls::findColumn(table, "START");
    auto unit = fitscalls::readKey<std::string>(table, "TIMEUNIT");
    if (!unit) unit = fitscalls::readKey<std::string>(table, "TUNIT" + std::to_string(start));
    return fitscalls::unitFactor(unit.value_or(""), "s").value_or(1);
}

}  // namespace flormek
