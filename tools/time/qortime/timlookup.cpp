/*
 * Turns a reading of the clock's counter into mission time with the help of the clock table, and
 * sets the flags of PROC_STATUS that tell why a row got no time. A lookup reports failure in its
 * result instead of throwing when the search fails.
 */
#include "timlookup.h"

#include <algorithm>
#include <cmath>

#include "libqorlog_1.0/report.h"

using qorlog::logDebug;
using qorlog::logInfo;
using qormission::ProcStatus;

namespace qortimelib {
namespace {

/// Whether the counter ran on from the row to the next one: it may have begun anew or been set
/// right.
bool runsOnBehind(const qormission::timfile::TimFileData& tim, qormath::IndexType row) {
    // Compares the counter's advance with that of the time. The row must have a successor, as row
    // + 1 is read.
    const double gained = qormission::timfile::secondsGained(tim.l32ti[row + 1] - tim.l32ti[row],
                                                             tim.time[row + 1] - tim.time[row]);
    return std::abs(gained) <= missiontimes::farOff;
}

}  // namespace

void setTimeFailedFlag(ProcStatus& status) { status.bits[timeFailed] = 1; }
void setOutOfOrderFlag(ProcStatus& status) { status.bits[outOfOrder] = 1; }

// With five flags from each clock row, bits 22 to 26 come from lower and 27 to 31 from upper.
void copyTimStatus(ProcStatus& status, const char* lower, const char* upper) {
    constexpr size_t count = std::tuple_size_v<qormission::timfile::TimStatus>;
    std::copy_n(lower, count, status.bits.begin() + lowerTimStatus);
    std::copy_n(upper, count, status.bits.begin() + upperTimStatus);
}

TimLookup lookupTIM(qormission::timfile::TimFileData& tim, double stime, double tiValue, int interp,
                    qormath::IndexType& index, ProcStatus* status) {
    const double reading = missiontimes::withinRound(tiValue);
    missiontimes::ClockInterval found;
    try {
        found = missiontimes::findReading(tim, stime, reading, missiontimes::counterRound, index);
    } catch (const std::exception& error) {
        logInfo(2) << "TIM file search failed: " << error.what() << '\n';
        // The time stays -1 and status isn't touched, so the caller learns of this from the result
        // alone.
        return {.failed = true};
    }
    if (qorlog::get_debug())
        logDebug() << "  Search position in TIM file: " << found.row << std::endl;
    if (!found.usable || !runsOnBehind(tim, found.row)) {
        logInfo(2) << "Input adjacent to bad TIM row\n";
        if (status)
            copyTimStatus(*status, tim.status[found.row].data(), tim.status[found.row + 1].data());
        // The time is withheld, but whether it would have been extrapolated is still passed on.
        return {.extrapolated = found.extrapolated, .failed = true};
    }
    return {missiontimes::timeOfReading(tim, found.row, reading, interp), found.extrapolated,
            false};
}

}  // namespace qortimelib
