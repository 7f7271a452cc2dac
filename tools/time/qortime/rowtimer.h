#pragma once

#include <array>

#include "ccdtime.h"
#include "extensionkind.h"
#include "lookuptable.h"
#include "timerow.h"
#include "timlookup.h"
#include "vonkstoffset.h"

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
    /// All of these must live as long as the timer.
    RowTimer(const ExtensionKind& kind, Calibration& calibration,
             qormission::timfile::TimFileData& tim, int interp, Counters& counters);

    /// Fills TIME, and START and STOP or the trigger's time where the kind has them, or makes them
    /// null. number is the row's, for messages.
    void assign(long long number, TimeRow& row);

private:
    enum class FineTime { none, oneBoard, boards, ccdFrames, ccdWindows };
    enum class Delay { none, first, second, byBoard };
    enum class Second { none, housekeepingStop, stop, trigger };

    static FineTime fineTimeOf(const ExtensionKind& kind);
    static Delay delayOf(const ExtensionKind& kind);
    static Second secondOf(const ExtensionKind& kind);

    std::optional<double> assignTime(TimeRow& row);
    std::optional<double> fineTI(const TimeRow& row, double localTime, char localTimeNull);
    std::optional<double> boardTI(const TimeRow& row, double localTime);
    void restartSearchIfBack(TimeRow& row);
    void assignSecond(TimeRow& row);
    std::optional<double> lookupSecond(double roughTime, double reading);
    double delay(const TimeRow& row) const;
    bool addOffset(TimeRow& row) const;

    Calibration& calibration_;
    qormission::timfile::TimFileData& tim_;
    const int interp_;
    Counters& counters_;
    const FineTime fineTime_;
    const Delay delay_;
    const Second second_;
    const bool isMetrology_;
    qormath::IndexType index_ = 0;  ///< in the clock table, carried from row to row
    long long number_ = 0;
};

}  // namespace qortimelib
