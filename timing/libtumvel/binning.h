#pragma once

#include "tumvel.h"

namespace tumvel {

/// Times in days are good to a third of a microsecond. What is shorter than this belongs to the bin
/// before it.
inline constexpr double shortestPiece = 1e-11;

/// Ends the open bin. Bins of fixed length keep it, also where the data end before.
int finishBin(timing_bin_state& state, timing_series& table, int* status);

}  // namespace tumvel
