/// The source's regions on the detector, which the pointing moves: photons from each traced
/// direction count within one of their own.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "merzoq.h"

namespace photonhistory {

/// Fails unless there are as many files as directions.
std::vector<merzoq::Region> readRegions(const std::vector<std::string>& files,
                                        std::size_t directions);

/// Whether a photon from a direction counts that arrives at x, y. Without regions all do.
bool isInRegion(std::span<const merzoq::Region> regions, std::size_t direction, double x, double y);

}  // namespace photonhistory
