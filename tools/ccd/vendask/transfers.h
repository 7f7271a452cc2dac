#pragma once

#include "keywords.h"

namespace vendasklib {

/// Rows of one column, first and last; both 0 when there are none.
struct RowRange {
    int first = 0, last = 0;
};

/// How often a packet is transferred on its way to the read-out, by the loss that it suffers. Less
/// is lost where a charge-injection row that went before has filled the traps.
struct Transfers {
    int filled = 0;             ///< through normal rows, traps filled
    int unfilled = 0;           ///< through normal rows, traps not filled
    int anomalous = 0;          ///< through anomalous rows, traps filled
    int anomalousUnfilled = 0;  ///< through anomalous rows, traps not filled
    int readOut = 0;            ///< row by row, after the transfer of the whole frame
    int sinceInjection = 0;     ///< rows between the pixel and the last charge-injection row
};

/// anomaly is the stretch of anomalous rows in the pixel's column.
Transfers countTransfers(int acty, RowRange anomaly, int segmentIndex, const Keywords& keywords);

}  // namespace vendasklib
