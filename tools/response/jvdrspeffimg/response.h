/// From the photons that reached the detector to the effective area of each of its layers.
#pragma once

#include <vector>

#include "efficiency.h"
#include "merzoq.h"
#include "photonhistory/onaxisarea.h"
#include "photonpairs.h"

namespace jvdrspeffimg {

/// What the pairs of photons and times stand for.
struct TracedPairs {
    double projectedArea = 0;      ///< cm^2
    std::vector<double> atEnergy;  ///< exposure of the directions with traced photons, s
};
/// moments has those of each off-axis bin. Fails when nothing was traced at an energy.
TracedPairs tracedPairs(const photonhistory::TracedPhotons& traced,
                        const std::vector<double>& fractions,
                        const std::vector<std::vector<Moment>>& moments);

/// At each coarse energy, what the telescope alone has for the source as a multiple of its area on
/// the axis.
std::vector<double> offAxisRatios(const std::vector<PhotonPairs::AtEnergy>& sums,
                                  const TracedPairs& traced,
                                  const photonhistory::AreaPoints& coarse);

/// The share of the telescope's photons that each layer detects at a coarse energy, one function
/// for each layer.
merzoq::Curves layerShares(const std::vector<PhotonPairs::AtEnergy>& sums,
                           const EfficiencyMap& efficiencies, const std::vector<double>& energies);

/// The area of each layer at an energy; 0 outside the coarse energies.
std::vector<double> layerAreas(double energy, const photonhistory::AreaPoints& telescope,
                               const merzoq::Curves& shares);

}  // namespace jvdrspeffimg
