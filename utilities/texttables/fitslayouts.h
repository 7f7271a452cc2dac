#pragma once

#include <fitsio.h>

#include "texttable.h"

namespace texttables {

/// What distinguishes the kinds of tables.
struct Kind {
    const char* program;
    const char* shortName;  ///< in messages
    const char* extension;
    const char* valueColumn;  ///< in layout 2; null keeps the text's own
    bool hasAngles;           ///< OFFn tells each column's off-axis angle
};

/// Layout 1: all columns in one table, named as the text says.
void writeOneTable(fitsfile* file, const TextTable& table, const Kind& kind, int* status);
/// Layout 2: a table for each column but the first, which each has as well. Throws
/// std::runtime_error for a column without its energy or angle.
void writeTableForEachColumn(fitsfile* file, const TextTable& table, const Kind& kind, int* status);

}  // namespace texttables
