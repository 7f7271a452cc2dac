#include "rowtimer.h"

#include <cmath>
#include <limits>

#include "digits.h"
#include "report.h"

namespace qortimelib {
namespace {

constexpr double ticksPerSecond = 64;

std::string asText(double value) { return withDigits(value); }
template <typename T>
const T& asText(const T& value) {
    return value;
}

/// The values one after another, in debug mode only.
template <typename... Values>
void logDetail(const Values&... values) {
    if (qorlog::get_debug()) (logDebug() << ... << asText(values)) << std::endl;
}

/// NaN for a count that isn't in the file.
double metrologyOffset(const qormission::vonkstoffset::Offsets& offsets, double localTime) {
    constexpr double highest = std::numeric_limits<int>::max();
    if (!(std::abs(localTime) <= highest)) return NAN;
    return get_offset(offsets, static_cast<int>(localTime)) - get_period(offsets);
}

}  // namespace

RowTimer::FineTime RowTimer::fineTimeOf(const ExtensionKind& kind) {
    if (kind.optype == "ZRP") return FineTime::ccdWindows;
    if (kind.optype == "ZRP_NOWIN") return FineTime::ccdFrames;
    if (kind.isCalorimeter()) return FineTime::boards;
    return kind.isImager() ? FineTime::oneBoard : FineTime::none;
}

RowTimer::Delay RowTimer::delayOf(const ExtensionKind& kind) {
    // Full frames of the CCD camera aren't delayed, though their system has a delay.
    if (!kind.hasDelay() || kind.optype == "ZRP_NOWIN") return Delay::none;
    if (kind.isCalorimeter()) return Delay::byBoard;
    return kind.isSecondUnit() ? Delay::second : Delay::first;
}

RowTimer::Second RowTimer::secondOf(const ExtensionKind& kind) {
    if (kind.optype == "GTI") return Second::housekeepingStop;
    if (kind.isInstrumentGti) return Second::stop;
    return kind.optype == "QMV_TRIG" ? Second::trigger : Second::none;
}

RowTimer::RowTimer(const ExtensionKind& kind, Calibration& calibration,
                   qormission::timfile::TimFileData& tim, int interp, Counters& counters)
    : calibration_(calibration),
      tim_(tim),
      interp_(interp),
      counters_(counters),
      fineTime_(fineTimeOf(kind)),
      delay_(delayOf(kind)),
      second_(secondOf(kind)),
      isMetrology_(kind.isMetrology()) {}

void RowTimer::assign(long long number, TimeRow& row) {
    number_ = number;
    row.timeNull = row.startNull = row.stopNull = row.trigTimeNull = 1;
    const std::optional<double> time = assignTime(row);
    if (!time) return;
    row.time = *time;
    row.timeNull = 0;
    if (second_ != Second::none) assignSecond(row);

    const double late = delay(row);
    logDetail("  adjust TIME with delay = ", late);
    row.time += late;
    if (isMetrology_) {
        if (!addOffset(row)) row.timeNull = row.startNull = row.stopNull = 1;
    } else {
        row.trigTime += late;
        addDelayToStartStop(row, late);
    }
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
    if (fineTime_ == FineTime::ccdWindows) row.sTime += calibration_.ccd.shift(row.rawy);
    restartSearchIfBack(row);
    const TimLookup found = lookupTIM(tim_, row.sTime, *fine, interp_, index_, row.procStatus);
    if (found.extrapolated) {
        ++counters_.nextrap;
        logDetail("  *** row ", number_, "; extrapolating to get TIME from TIM file");
    }
    if (!found.failed) return found.time;
    setTimeFailedFlag(row.procStatus);
    logDetail("  row ", number_, "; TIME assignment failed, setting TIME=NULL");
    return std::nullopt;
}

std::optional<double> RowTimer::fineTI(const TimeRow& row, double localTime, char localTimeNull) {
    if ((fineTime_ != FineTime::none || isMetrology_) && localTimeNull) {
        logRow() << "  row " << number_ << "; LOCAL_TIME is NULL, setting TIME=NULL\n";
        return std::nullopt;
    }
    switch (fineTime_) {
        case FineTime::ccdFrames:
            return calcFineTI_ZRP(row.ti, localTime);
        case FineTime::ccdWindows:
            return calcFineTI_ZRP(row.ti, localTime) +
                   ticksPerSecond * calibration_.ccd.shift(row.rawy);
        case FineTime::oneBoard:
        case FineTime::boards:
            return boardTI(row, localTime);
        default:
            return static_cast<double>(row.ti);
    }
}

std::optional<double> RowTimer::boardTI(const TimeRow& row, double localTime) {
    const size_t board = fineTime_ == FineTime::boards ? row.board : 0;
    if (board < calibration_.boards.size())
        return calcFineTI_Lookup(number_, static_cast<double>(row.ti), localTime,
                                 calibration_.boards[board], interp_);
    logRow() << "  row " << number_ << "; there is no board " << row.board
             << ", setting TIME=NULL\n";
    return std::nullopt;
}

void RowTimer::restartSearchIfBack(TimeRow& row) {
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
    std::optional<double> second;
    if (second_ == Second::housekeepingStop) {
        if (!row.tiStopNull && !row.sTimeStopNull)
            second = lookupSecond(row.sTimeStop, static_cast<double>(row.tiStop));
    } else if (const auto fine = fineTI(row, row.localTime2, row.localTime2Null)) {
        second = lookupSecond(row.sTime, *fine);
    }
    row.start = row.time;
    row.startNull = 0;
    row.stop = row.trigTime = second.value_or(0);
    row.stopNull = row.trigTimeNull = !second;
}

std::optional<double> RowTimer::lookupSecond(double roughTime, double reading) {
    const char* name = second_ == Second::trigger ? "trigger time" : "STOP";
    qormath::IndexType index = index_;
    const TimLookup found = lookupTIM(tim_, roughTime, reading, interp_, index, nullptr);
    if (found.extrapolated)
        logDetail("  *** row ", number_, "; extrapolating to get ", name, " from TIM file");
    if (!found.failed) return found.time;
    logDetail("  row ", number_, "; TIME assignment failed, setting ", name, "=NULL");
    return std::nullopt;
}

double RowTimer::delay(const TimeRow& row) const {
    switch (delay_) {
        case Delay::first:
            return calibration_.delay1;
        case Delay::second:
            return calibration_.delay2;
        case Delay::byBoard:
            return row.board > 1 ? calibration_.delay2 : calibration_.delay1;
        default:
            return 0;
    }
}

bool RowTimer::addOffset(TimeRow& row) const {
    const double offset = metrologyOffset(calibration_.offsets, row.localTime);
    if (std::isnan(offset)) {
        logRow() << "  row " << number_ << "; no offset for LOCAL_TIME " << row.localTime
                 << ", setting TIME=NULL\n";
        setTimeFailedFlag(row.procStatus);
        return false;
    }
    logDetail("  adjust VONK TIME with offset-period = ", offset);
    row.time += offset;
    return true;
}

}  // namespace qortimelib
