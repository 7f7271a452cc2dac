#pragma once

#include "parameters.h"
#include "pixelmeshes.h"
#include "qorfits.h"

namespace qmvgain {

/// Creates the output: Drift_energy, a row for each fitted group, which isn't there when only the
/// profiles are wanted, and Grid_profile. Neither has rows yet. gainTemperature is in K.
void createDriftOutput(const Par& par, const PixelMeshes& meshes, double gainTemperature,
                       qorfits::FilePtr& file);

/// Fills Grid_profile with the profile of every pixel over the range of all.
void writeGridProfile(const PixelMeshes& meshes, qorfits::FilePtr file);

}  // namespace qmvgain
