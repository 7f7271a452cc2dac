/// From the photons that the detector saw to the effective area of each response energy.
#pragma once

#include <vector>

#include "merzoq.h"
#include "photonhistory/onaxisarea.h"
#include "photonhistory/photonhistory.h"
#include "photonselection.h"

namespace qorvkqarfgen {

/// How the observation was ray-traced. Its energies are those of the coarse table.
struct RayTrace {
    double geometricArea;  ///< cm^2
    const std::vector<photonhistory::TracedDirection>& directions;
    const std::vector<double>& fractions;     ///< of the time that each direction stands for
    const photonhistory::AreaPoints& coarse;  ///< on the axis
};

/// The effective area at each traced energy, as a multiple of that on the axis.
std::vector<double> offAxisRatios(const RayTrace& trace, const merzoq::Image<double>& weights);

/// What the pixels let through at each energy, on the average of all photons.
std::vector<double> meanTransmissions(const merzoq::Efficiencies& efficiencies,
                                      const PhotonSums& sums);

}  // namespace qorvkqarfgen
