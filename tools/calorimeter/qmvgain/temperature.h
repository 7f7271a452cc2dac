#pragma once

#include "callines.h"
#include "qorqmv.h"

namespace qmvgain {

/// The gain temperature (K) at which a pulse height stands for the feature's reference energy, from
/// the polynomial through all temperatures of the gain file. It runs over the energies that the
/// tables give the pulse height, or, without fromEnergy, over the pulse heights that they give the
/// energy. NaN for a NaN pulse height. Outside the tables it throws unless extrapolate is set.
double computeTemperature(double pha, int pixel, int grade, bool fromEnergy,
                          const qorqmv::engain::AllEnergyGainData& gain,
                          const callines::CalLines& lines, bool extrapolate);

}  // namespace qmvgain
