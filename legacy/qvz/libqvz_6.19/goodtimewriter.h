/// The table of good times at the end of light curves and spectra.
#pragma once

#include "outputheaders.h"
#include "ranges.h"

namespace qvz {

struct GoodTimeTable {
    Intervals intervals;
    double startTime, stopTime, onTime;
    DateOrder order;
};

/// Adds the table and closes the output. A failure ends the program.
void finishWithGoodTimes(int unit, const GoodTimeTable& table);

/// Ends the program, without the output, when there are more intervals than the callers' arrays
/// hold.
void requireGoodTimeCapacity(int unit, long long count, int capacity);

}  // namespace qvz
