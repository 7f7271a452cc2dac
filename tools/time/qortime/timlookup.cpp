#include "timlookup.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"

using qorlog::logDebug;
using qorlog::logInfo;
using qormission::ProcStatus;

namespace qortimelib {

void setTimeFailedFlag(ProcStatus& status) { status.bits[timeFailed] = 1; }
void setOutOfOrderFlag(ProcStatus& status) { status.bits[outOfOrder] = 1; }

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
        return {.failed = true};
    }
    if (qorlog::get_debug())
        logDebug() << "  Search position in TIM file: " << found.row << std::endl;
    if (!found.usable) {
        logInfo(2) << "Input adjacent to bad TIM row\n";
        if (status)
            copyTimStatus(*status, tim.status[found.row].data(), tim.status[found.row + 1].data());
        return {.extrapolated = found.extrapolated, .failed = true};
    }
    return {missiontimes::timeOfReading(tim, found.row, reading, interp), found.extrapolated,
            false};
}

}  // namespace qortimelib
