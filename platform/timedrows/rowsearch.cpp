#include "rowsearch.h"

#include <algorithm>

long timedrows::findRowBefore(double time, RowTime low, RowTime high,
                              const std::function<double(long)>& timeOfRow) {
    const double fraction = (time - low.time) / (high.time - low.time);
    long first = low.row, last = high.row;
    long probe = first + static_cast<long>(fraction * static_cast<double>(last - first));
    probe = std::clamp(probe, first + 1, std::max(first + 1, last - 1));

    // From the guess outwards in growing steps, until the time lies between two rows that were
    // looked at; then by halves.
    bool knowsFirst = false, knowsLast = false;
    for (long step = 1; last - first > 1; step *= 2) {
        const bool isBefore = timeOfRow(probe) <= time;
        (isBefore ? first : last) = probe;
        (isBefore ? knowsFirst : knowsLast) = true;
        if (knowsFirst && knowsLast)
            probe = first + (last - first) / 2;
        else
            probe = isBefore ? std::min(first + step, last - 1) : std::max(last - step, first + 1);
    }
    return first;
}
