#pragma once

#include <vector>

#include "testing/fitstable.h"

/// A clock whose 32-bit counter makes 64 ticks a second.
struct SimulatedClock {
    double start = 0;  ///< mission time at which the counter is 0, also by wrapping; s

    /// The counter with the fraction of its next tick.
    double exactCounter(double time) const;
    long long counter(double time) const { return static_cast<long long>(exactCounter(time)); }
};

/// Keywords that make 2014-01-01T00:00:00 UTC the table's epoch.
FitsTable withEpoch(FitsTable table);

/// A clock table with TIME, L32TI and STATUS at these times; the first STATUS flag marks those that
/// are also in illegal.
FitsTable timTable(const SimulatedClock& clock, const std::vector<double>& times,
                   const std::vector<double>& illegal = {});
/// TIME_PACKETS with S_TIME and L32TI, and the first and last of both as keywords.
FitsTable timePackets(const SimulatedClock& clock, const std::vector<double>& times);

/// first, first + step and so on, up to last.
std::vector<double> evenTimes(double first, double last, double step);
/// Cells for PROC_STATUS and other bit columns, with the given bits set, counted from 0.
std::vector<double> flags(const std::vector<int>& set = {}, size_t count = 32);
