/// What the parts of fitscalls share.
#pragma once

#include "fitscalls.h"

namespace fitscalls {

/// As isComplete, but whether or not the file may be written.
bool isWhole(fitsfile* file);

/// What the values of a column, which must be there, are multiplied by to be in that unit.
double columnFactor(fitsfile* table, const char* name, const char* unit);

}  // namespace fitscalls
