/*
 * Times one row at a time: its counters become a fine reading of the mission clock, and the clock
 * table turns that reading, with the rough time S_TIME to place it, into mission time. The timing
 * rules choose how the fine reading is made, whether a second time (an interval's stop or a
 * trigger) follows, and which correction is added at the end. The position in the clock table is
 * carried from row to row, so rows in order of time go on from where the last one was found.
 * Failures end as null flags in the row, not as an end of the run.
 */
#include "rowtimer.h"

#include <cmath>
#include <limits>

#include "messages.h"

using qorlog::logRow;

namespace qortimelib {
namespace {

/// Debug texts of the second time, in the order of its kinds.
struct SecondTexts {
    const char *skipped, *extrapolated, *failed, *found;
};
// Indexed by the value of Second, so a new kind needs its texts at the matching place. The first
// entry, for rows without a second time, holds null pointers and must not be logged; callers test
// for Second::none first.
constexpr SecondTexts secondTexts[] = {
    {},
    {"  TIME=NULL so skipping GTI STOP calculation",
     "; extrapolating to get GTI STOP from TIM file",
     "; TIME assignment failed, setting GTI STOP=NULL",
     "  TIM lookup okay; interpolated START, STOP = "},
    {"  TIME=NULL so skipping QMV GTILOST STOP calculation",
     "; extrapolating to get QMV GTILOST STOP time",
     "; TIME assignment failed, setting QMV GTILOST STOP=NULL",
     "  TIM lookup okay; interpolated QMV GTI LOST START, STOP = "},
    {"  TIME=NULL so skipping QMV TIMETRIG calculation", "; extrapolating to get QMV TIMETRIG",
     "; TIME assignment failed, setting QMV TIMETRIG=NULL",
     "  TIM lookup okay; interpolated QMV TIMETRIG = "},
};
const SecondTexts& textsOf(Second second) { return secondTexts[static_cast<int>(second)]; }

/// NaN for a count that the file doesn't have.
double offsetAt(const qormission::vonkstoffset::Offsets& offsets, double localTime) {
    // Converting a double beyond the range of int is undefined, so 3e9 gives NaN here without
    // being cast. A NaN local time fails the comparison and gives NaN too.
    constexpr double highest = std::numeric_limits<int>::max();
    return std::abs(localTime) <= highest ? get_offset(offsets, static_cast<int>(localTime)) : NAN;
}

}  // namespace

RowTimer::RowTimer(const TimingRules& rules, Calibration& calibration,
                   qormission::timfile::TimFileData& tim, int interp, Counters& counters)
    : rules_(rules), calibration_(calibration), tim_(tim), interp_(interp), counters_(counters) {}

// All flags start as null, so an early return leaves no half-timed row. The second time comes
// before the corrections because START is a copy of the uncorrected TIME, and addDelay() then
// moves both. Metrology rows take the first branch, whose offset already contains the delay.
void RowTimer::assign(long long number, TimeRow& row) {
    number_ = number;
    row.timeNull = row.startNull = row.stopNull = row.trigTimeNull = 1;
    const std::optional<double> time = assignTime(row);
    if (!time) {
        if (rules_.second != Second::none) logDetail(textsOf(rules_.second).skipped);
        return;
    }
    row.time = *time;
    row.timeNull = 0;
    if (rules_.second != Second::none) assignSecond(row);
    if (rules_.isMetrology)
        addMetrologyOffset(row);
    else if (rules_.delay != Delay::none)
        addDelay(row);
    logDetail("  Time calculation finished; final TIME = ", row.time);
}

std::optional<double> RowTimer::assignTime(TimeRow& row) {
    if (row.tiNull || row.sTimeNull) {
        setTimeFailedFlag(row.procStatus);
        return std::nullopt;
    }
    const std::optional<double> fine = fineTI(row, row.localTime, row.localTimeNull);
    if (!fine) return std::nullopt;
    logDetail("  Fine TI = ", *fine);
    if (rules_.fineTime == FineTime::ccdWindows) {
        // ccdTI() has moved the fine reading by this same shift, so the rough time must follow to
        // describe the same moment. The change stays in the row, and secondTime() uses the shifted
        // value as well.
        row.sTime += calibration_.ccd.shift(row.rawy);
        logDetail("  ZRP windowing mode adjustment: S_TIME, fine-TI = ", row.sTime, ", ", *fine);
    }
    // Has to follow the shift, since it compares S_TIME with the clock table, and precede the
    // search, which starts from index_.
    restartSearchIfBack(row);
    const TimLookup found = lookUp(row.sTime, *fine, index_, &row.procStatus);
    if (found.extrapolated) {
        // Counted for TIME only; an extrapolated second time is logged but not counted.
        ++counters_.nextrap;
        logDetail("  *** row ", number_, "; extrapolating to get TIME from TIM file");
    }
    if (!found.failed) {
        logDetail("  TIM lookup okay; interpolated TIME = ", found.time);
        return found.time;
    }
    setTimeFailedFlag(row.procStatus);
    logDetail("  row ", number_, "; TIME assignment failed, setting TIME=NULL");
    return std::nullopt;
}

/// Where the counter began anew, the clock table may know its value only from long before. The ends
/// of an interval share one rough time, which can be that of either.
TimLookup RowTimer::lookUp(double roughTime, double reading, qormath::IndexType& index,
                           qormission::ProcStatus* status) const {
    TimLookup found = lookupTIM(tim_, roughTime, reading, interp_, index, status);
    if (found.failed || rules_.second == Second::stop ||
        std::abs(found.time - roughTime) <= missiontimes::farOff)
        return found;
    logRow() << "  row " << number_ << "; the clock table has its counter only at "
             << clockfiles::Precise{found.time} << ", far from S_TIME\n";
    // Callers then treat it like a reading that was not found, and the time becomes null.
    found.failed = true;
    return found;
}

// The local time comes as an argument so that the same path serves both times of a row:
// assignTime() passes the first one, secondTime() the second.
std::optional<double> RowTimer::fineTI(const TimeRow& row, double localTime, char localTimeNull) {
    // Metrology rows need the local time even if the counter is used without a fraction, because
    // their offset is looked up by it.
    if ((rules_.fineTime != FineTime::none || rules_.isMetrology) && localTimeNull) {
        logRow() << "  row " << number_ << "; LOCAL_TIME is NULL, setting TIME=NULL\n";
        return std::nullopt;
    }
    // A negative RAWY stands for null. It is refused only with more than one exposure.
    if (rules_.fineTime == FineTime::ccdWindows && row.rawy < 0 && calibration_.ccd.nexp > 1) {
        logRow() << "  row " << number_ << "; RAWY is NULL, setting TIME=NULL\n";
        return std::nullopt;
    }
    switch (rules_.fineTime) {
        case FineTime::ccdFrames:
        case FineTime::ccdWindows:
            return ccdTI(row, localTime);
        case FineTime::oneBoard:
        case FineTime::boards:
            return boardTI(row, localTime);
        default:
            return static_cast<double>(row.ti);
    }
}

double RowTimer::ccdTI(const TimeRow& row, double sequenceStart) const {
    const double fine = calcFineTI_ZRP(row.ti, sequenceStart);
    logDetail("  ZRP fine-TI from SEQ_START_TIME: ", fine);
    if (rules_.fineTime == FineTime::ccdFrames) return fine;
    const double shift = calibration_.ccd.shift(row.rawy);
    logDetail("  ZRP windowing mode shift: ", shift);
    // The shift is in seconds and the reading in clock counts, hence the factor.
    return fine + qormission::timfile::ticksPerSecond * shift;
}

std::optional<double> RowTimer::boardTI(const TimeRow& row, double localTime) {
    // Rows of an instrument with one board use the first table whatever their board number says.
    // Otherwise boards 0 to 3 have a table, and a row of board 7, say, gets no time.
    const size_t board = rules_.fineTime == FineTime::boards ? row.board : 0;
    if (board < calibration_.boards.size())
        return calcFineTI_Lookup(number_, static_cast<double>(row.ti), localTime,
                                 calibration_.boards[board], interp_);
    logRow() << "  row " << number_ << "; there is no board " << row.board
             << ", setting TIME=NULL\n";
    return std::nullopt;
}

void RowTimer::restartSearchIfBack(TimeRow& row) {
    // With index_ at an entry of time 1500, a row at 1400 sends the search back to the start,
    // while one at 1500 or later goes on from there. An empty table has no entry to compare with.
    if (tim_.time.empty() || row.sTime >= tim_.time[index_]) return;
    logDetail("Row: ", number_,
              " S_TIME smaller than current TIM TIME; set out-of-order flag in PROC_STATUS and "
              "reset TIM index");
    logDetail("  event S_TIME, TIM TIME (tim row) = ", row.sTime, ", ", tim_.time[index_], " (",
              index_, ")");
    setOutOfOrderFlag(row.procStatus);
    index_ = 0;
}

void RowTimer::assignSecond(TimeRow& row) {
    const std::optional<double> second = secondTime(row);
    row.start = row.time;
    row.startNull = 0;
    // Both fields get the value, whichever kind of second time it is. Without one they hold 0 and
    // are flagged null, but START stays valid.
    row.stop = row.trigTime = second.value_or(0);
    row.stopNull = row.trigTimeNull = !second;
    if (!second) return;
    if (rules_.second == Second::trigger)
        logDetail(textsOf(rules_.second).found, row.trigTime);
    else
        logDetail(textsOf(rules_.second).found, row.start, ", ", row.stop);
}

std::optional<double> RowTimer::secondTime(const TimeRow& row) {
    // Housekeeping rows carry a counter and rough time of their own for the stop. The other kinds
    // have only a second local time, which is combined with the row's one counter and S_TIME.
    if (rules_.second == Second::housekeepingStop)
        return row.tiStopNull || row.sTimeStopNull
                   ? std::nullopt
                   : lookupSecond(row.sTimeStop, static_cast<double>(row.tiStop));
    const std::optional<double> fine = fineTI(row, row.localTime2, row.localTime2Null);
    return fine ? lookupSecond(row.sTime, *fine) : std::nullopt;
}

std::optional<double> RowTimer::lookupSecond(double roughTime, double reading) {
    // Searching with a copy keeps index_ where TIME was found, so that a late STOP doesn't make
    // the next row look out of order. No status is passed, so PROC_STATUS isn't touched by this
    // lookup.
    qormath::IndexType index = index_;
    const TimLookup found = lookUp(roughTime, reading, index, nullptr);
    if (found.extrapolated) logDetail("  *** row ", number_, textsOf(rules_.second).extrapolated);
    if (!found.failed) return found.time;
    logDetail("  row ", number_, textsOf(rules_.second).failed);
    return std::nullopt;
}

double RowTimer::delay(const TimeRow& row) const {
    // By board, 0 and 1 belong to the first unit and 2 and 3 to the second; otherwise the rules
    // fix the unit for the whole extension.
    const bool isSecond =
        rules_.delay == Delay::byBoard ? row.board > 1 : rules_.delay == Delay::second;
    return isSecond ? calibration_.delay2 : calibration_.delay1;
}

// START, STOP and the trigger's time were found without the delay, so they get the same amount as
// TIME.
void RowTimer::addDelay(TimeRow& row) const {
    const double late = delay(row);
    logDetail("  adjust ", rules_.delayed, " with delay = ", late);
    row.time += late;
    row.trigTime += late;
    addDelayToStartStop(row, late);
}

// With an offset of 0.3125, a period of 0.0625 and a delay of 0.5, TIME moves by 0.3125 - 0.0625 +
// 0.5 = 0.75 s. If the offset is unknown, the TIME already found is made null again, as it would
// be wrong without it.
void RowTimer::addMetrologyOffset(TimeRow& row) const {
    const double offset = offsetAt(calibration_.offsets, row.localTime);
    const double period = get_period(calibration_.offsets), late = delay(row);
    if (std::isnan(offset)) {
        logRow() << "  row " << number_ << "; no offset for LOCAL_TIME " << row.localTime
                 << ", setting TIME=NULL\n";
        setTimeFailedFlag(row.procStatus);
        row.timeNull = row.startNull = row.stopNull = 1;
        return;
    }
    logDetail("  adjust VONK TIME with offset-period+delay = ", offset, " - ", period, " + ", late);
    logDetail("                                            = ", offset - period + late);
    row.time += offset - period + late;
}

}  // namespace qortimelib
