#pragma once

#include "parameters.h"
#include "qorqmv.h"
#include "scalefactors.h"

namespace qorqmv {

/// The first ones of the gain file; three define the curve.
inline constexpr int usedTemperatures = 3;

/// The energy (eV) that a pulse height has at a temperature (K) between, or near, the gain
/// temperatures. gainGrade selects the gain, grade the scale factor. Throws when the gain has no
/// energy, or no single one for each temperature.
double computeEPI(const Par& par, double pha, int pixel, int grade, double temperature,
                  int gainGrade, const engain::AllEnergyGainData& gain,
                  const EPIScaleFactors& scales);

}  // namespace qorqmv
