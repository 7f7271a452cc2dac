#pragma once

#include "tumvel.h"

namespace tumvel {

/// By how many days two times may differ that mean the same: by a third of a microsecond, or where
/// the files hold Julian days, by 50 microseconds.
double accuracyOf(const timing_params& params);

/// Either fills 2 GB: a bin takes 28 bytes, an interval of bins up to 56.
inline constexpr double mostBins = 7e7, mostIntervals = 3.5e7;
int refuseBins(double wanted, int* status);
/// Refuses a time that equal bins would fill with too many.
int requireRoom(const timing_bin_state& state, double start, double stop, int* status);

/// Ends the open bin at that time, if it isn't over before.
int cutBin(timing_bin_state& state, double time, timing_series& table, int* status);
/// Ends the open bin. Bins of fixed length keep it, also where the data end before.
int finishBin(timing_bin_state& state, timing_series& table, int* status);

}  // namespace tumvel
