#pragma once

#include <optional>
#include <vector>

#include "qormath.h"

namespace qortimelib {

/// The mission clock's counter against the finer one of a board's own clock, which wraps often.
struct LookupTable {
    std::vector<double> l32ti = {};      ///< counts on where the 32-bit counter wraps
    std::vector<double> localTime = {};  ///< likewise after continueLocalTimes()
    double localTimeMax = 0;             ///< where localTime wraps
    qormath::IndexType lastIndex = 0;
    double rate = 0;                        ///< how far localTime gets in one count of l32ti
    std::vector<bool> restartsBehind = {};  ///< whether one of the clocks began anew behind a row

    /// Takes an l32ti of the 32-bit counter. A packet that repeats either value is left out: no
    /// line goes through it and the one before.
    void append(double counter, double local);
    /// Sorts the rows by l32ti, and lets localTime count on where it wraps, also in gaps in which
    /// it does so unseen. The complete table needs this before it is searched.
    void continueLocalTimes();
    bool empty() const { return l32ti.empty(); }
    bool repeatsLast(double counter, double local) const;
    /// By how many counts a board's clock that runs through the row has that local time later than
    /// at the given counter.
    double lateness(size_t row, double counter, double local) const;
};

/// The counter of the mission clock, with its fraction, at the local time nearest to the row's
/// coarse counter. It may lie in another round. Nothing when the table has no such local time.
std::optional<double> calcFineTI_Lookup(long long irow, double coarseTI, double rowLocalTime,
                                        LookupTable& table, int interp);

/// The clock's TI counts 1 where L32TI counts 64.
unsigned convertTIToL32TI(long long ti);

}  // namespace qortimelib
