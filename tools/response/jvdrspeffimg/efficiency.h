/// What the detector sees of the photons that come its way.
#pragma once

#include <vector>

#include "merzoq.h"
#include "parameters.h"
#include "rawgrid.h"

namespace jvdrspeffimg {

/// The quantum efficiency at each energy, in RAW pixels.
using EfficiencyMap = std::vector<merzoq::Image<merzoq::LayerEfficiency>>;

/// Fails when the map is that of another instrument.
void checkQeInstrument(const Par& par);
/// Without a map every photon is detected, in the only layer that is read then.
EfficiencyMap readEfficiencies(const Par& par, const RawGrid& raw,
                               const std::vector<double>& energies);

/// The share of an even field's photons that each pixel detects behind the baffle. coarse is the
/// grid of energies; those of the flat field count.
merzoq::Image<double> flatEfficiency(const Par& par, const RawGrid& raw,
                                     const std::vector<double>& coarse);

}  // namespace jvdrspeffimg
