/// What the parts of fitscalls share.
#pragma once

#include "fitscalls.h"

namespace fitscalls {

/// As isComplete, but whether or not the file may be written.
bool isWhole(fitsfile* file);

/// What the header says. Where it says nothing and wanted is a unit of time, that is TIMEUNIT.
std::string columnUnit(fitsfile* table, int column, std::string_view wanted);

}  // namespace fitscalls
