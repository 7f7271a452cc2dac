#pragma once

#include <string>

#include "parameters.h"
#include "qorfits.h"
#include "rowtimer.h"
#include "timecoldef.h"

namespace qortimelib {

/// What the rows of the current table need. queryDate is for the calibration database. The files
/// that it gives become those of par; names get the numbers of the unit.
Calibration loadCalibration(qorfits::FilePtr table, const ExtensionKind& kind,
                            const std::string& queryDate, Par& par, timecoldef::ColumnNames& names);

}  // namespace qortimelib
