#pragma once

#include "libqormission/timfile.h"
#include "parameters.h"
#include "qorfits.h"
#include "qortime.h"
#include "timecoldef.h"
#include "timekeywords.h"
#include "timerow.h"

namespace qortimelib {

/// What serves all extensions of the file.
struct TimeTables {
    qormission::timfile::TimFileData tim;
    qortime::leapsec::LeapSecTable leapSeconds;
    timecoldef::ColDefInfo columnNames;
    std::string queryDate;  ///< for the calibration database
};

struct ExtensionTimes {
    TimeRange range;
    Counters counters;
    qortime::QorDateTime utcEpoch;
};

/// Times the rows of the current table.
ExtensionTimes timeExtension(qorfits::FilePtr table, Par& par, TimeTables& tables);

}  // namespace qortimelib
