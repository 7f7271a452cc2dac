#pragma once

#include <optional>
#include <vector>

#include "qormath.h"

namespace qortimelib {

/// The mission clock's counter against the finer one of a board's own clock, which wraps often.
struct LookupTable {
    std::vector<double> l32ti = {};      ///< ascending: counts on where the 32-bit counter wraps
    std::vector<double> localTime = {};  ///< likewise after continueLocalTimes()
    double localTimeMax = 0;             ///< where localTime wraps
    qormath::IndexType lastIndex = 0;

    /// Takes an l32ti of the 32-bit counter. A repeated packet is left out: there is no line
    /// through a point and itself.
    void append(double counter, double local);
    /// Lets localTime count on where it wraps, also in gaps in which it does so unseen. The
    /// complete table needs this before it is searched.
    void continueLocalTimes();
    bool empty() const { return l32ti.empty(); }
};

/// The counter of the mission clock, with its fraction, at the local time nearest to the row's
/// coarse counter. It may lie in another round. Nothing when the table has no such local time.
std::optional<double> calcFineTI_Lookup(long long irow, double coarseTI, double rowLocalTime,
                                        LookupTable& table, int interp);

/// The clock's TI counts 1 where L32TI counts 64.
unsigned convertTIToL32TI(long long ti);

}  // namespace qortimelib
