#pragma once

#include <vector>

#include "parameters.h"

// Random arrival times of events, in no order, in seconds from the start of the exposure.

/// At a constant rate, or at one that swings by a share of itself, amplitude, up to 1. Period and
/// exposure in seconds; a period of 0 stands for a constant rate.
std::vector<double> timeset(int count, double exposure, double period = 0, double amplitude = 0);

namespace branchlib {
/// At a constant rate with the burst that the parameters describe: it rises in a straight line and
/// decays exponentially.
std::vector<double> timeset_burst(int count, const Par& par);
}  // namespace branchlib

/// The same from a thousand even steps, which don't follow bursts that are shorter than some of
/// them.
std::vector<double> timeset_burst_uniform(int count, const branchlib::Par& par);

/// The first place in an ascending table whose value isn't below x; the last one when all are.
int searchAscending(const std::vector<double>& table, double x);
