#pragma once

#include <string>

#include "fitscalls/fitscalls.h"
#include "fitscalls/unittexts.h"

namespace flormek {

/// How many seconds the unit has in which the header's times are: that of the columns, if it
/// doesn't tell.
inline double keywordUnit(fitsfile* table) {
    const int start = fitscalls::findColumn(table, "START");
    auto unit = fitscalls::readKey<std::string>(table, "TIMEUNIT");
    if (!unit) unit = fitscalls::readKey<std::string>(table, "TUNIT" + std::to_string(start));
    return fitscalls::unitFactor(unit.value_or(""), "s").value_or(1);
}

}  // namespace flormek
