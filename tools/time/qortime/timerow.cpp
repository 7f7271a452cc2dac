/*
 * Adds up and logs the counts of rows, and shifts the ends of an interval by a delay.
 */
#include "timerow.h"

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

namespace qortimelib {

Counters& Counters::operator+=(const Counters& other) {
    nrows += other.nrows;
    nextrap += other.nextrap;
    nbadstatus += other.nbadstatus;
    nnull += other.nnull;
    return *this;
}

void Counters::log() const {
    logInfo(2) << "  Number of rows:                      " << nrows << std::endl;
    logInfo(2) << "  Number of extrapolated TIMEs:        " << nextrap << std::endl;
    logInfo(2) << "  Number of rows with bad PROC_STATUS: " << nbadstatus << std::endl;
    logInfo(2) << "  Number of rows with TIME = NULL:     " << nnull << std::endl;
}

void addDelayToStartStop(TimeRow& row, double delay) {
    // Each end has its own null flag, so one is shifted even if the other is null. The row's time
    // isn't changed here.
    if (!row.startNull) row.start += delay;
    if (!row.stopNull) row.stop += delay;
}

}  // namespace qortimelib
