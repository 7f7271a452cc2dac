#pragma once

#include "transfers.h"

namespace vendasklib {

/// The share of a pulse height that one transfer loses:
///     norm * (pulse height / reference) ^ index * (1 - prob * exp(-rows / scale)),
/// rows being those since the last charge-injection row. Where that row's charge fills no traps the
/// last factor is 1.
struct LossLaw {
    double norm = 0, prob = 0, scale = 1, index = 0;
};

/// The laws of one column.
struct ColumnLaws {
    LossLaw f;  ///< transfers of the whole frame
    LossLaw s;  ///< the transfers row by row that follow
    LossLaw a;  ///< transfers of the whole frame through anomalous rows
};

/// The share of a packet that arrives at the read-out. relativePh is its pulse height over the
/// reference; gradeFactor multiplies each loss.
double arrivingShare(const ColumnLaws& laws, double gradeFactor, double relativePh,
                     const Transfers& transfers);

}  // namespace vendasklib
