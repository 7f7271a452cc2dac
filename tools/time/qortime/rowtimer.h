#pragma once

#include <array>

#include "ccdtime.h"
#include "libqormission/vonkstoffset.h"
#include "lookuptable.h"
#include "timerow.h"
#include "timingrules.h"
#include "timlookup.h"

namespace qortimelib {

/// What the rows of an extension are timed with, besides the clock table. Each kind uses its own.
struct Calibration {
    double delay1 = 0, delay2 = 0;      ///< s; of the first and the second unit
    std::array<LookupTable, 4> boards;  ///< imagers have only the first
    ZRPParams ccd;                      ///< for windowed modes
    qormission::vonkstoffset::Offsets offsets;
};

/// Turns the clocks' counters of an extension's rows into mission times.
class RowTimer {
public:
    /// All but the rules must live as long as the timer.
    RowTimer(const TimingRules& rules, Calibration& calibration,
             qormission::timfile::TimFileData& tim, int interp, Counters& counters);

    /// Fills TIME, and START and STOP or the trigger's time where rows have them, or makes them
    /// null. number is the row's, for messages.
    void assign(long long number, TimeRow& row);

private:
    std::optional<double> assignTime(TimeRow& row);
    TimLookup lookUp(double roughTime, double reading, qormath::IndexType& index,
                     qormission::ProcStatus* status) const;
    std::optional<double> fineTI(const TimeRow& row, double localTime, char localTimeNull);
    double ccdTI(const TimeRow& row, double sequenceStart) const;
    std::optional<double> boardTI(const TimeRow& row, double localTime);
    void restartSearchIfBack(TimeRow& row);
    void assignSecond(TimeRow& row);
    std::optional<double> secondTime(const TimeRow& row);
    std::optional<double> lookupSecond(double roughTime, double reading);
    double delay(const TimeRow& row) const;
    void addDelay(TimeRow& row) const;
    void addMetrologyOffset(TimeRow& row) const;

    const TimingRules rules_;
    Calibration& calibration_;
    qormission::timfile::TimFileData& tim_;
    const int interp_;
    Counters& counters_;
    qormath::IndexType index_ = 0;  ///< in the clock table, carried from row to row
    long long number_ = 0;
};

}  // namespace qortimelib
