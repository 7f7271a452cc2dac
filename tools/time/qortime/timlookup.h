#pragma once

#include "missiontimes/clocktable.h"
#include "qormission.h"

namespace qortimelib {

// Flags of PROC_STATUS, counted from 0. Those from the first on are this tool's.
enum TimeFlag {
    firstTimeFlag = 16,
    timeFailed = 16,
    outOfOrder = procstatus::outOfOrder,
    lowerTimStatus = 22,  ///< five flags of the clock table's row before a row that got no time
    upperTimStatus = 27   ///< and of the row behind it
};

void setTimeFailedFlag(qormission::ProcStatus& status);
void setOutOfOrderFlag(qormission::ProcStatus& status);
void copyTimStatus(qormission::ProcStatus& status, const char* lower, const char* upper);

struct TimLookup {
    double time = -1;
    bool extrapolated = false, failed = false;
};

/// The mission time at which the clock's counter, with a fraction and any number of rounds, had the
/// value. index is where the search starts and what it found. status may be null; it receives
/// the flags of clock rows that mustn't be used.
TimLookup lookupTIM(qormission::timfile::TimFileData& tim, double stime, double tiValue, int interp,
                    qormath::IndexType& index, qormission::ProcStatus* status);

}  // namespace qortimelib
