#pragma once

#include <vector>

#include "callines.h"
#include "gaingroups/eventfiles.h"
#include "gtifile.h"
#include "parameters.h"
#include "pixelmeshes.h"
#include "qorqmv.h"

namespace qmvgain {

/// Reads all events in time order, fits them pixel by pixel in groups, and writes a row of
/// Drift_energy for each.
void fitDrift(const Par& par, const std::vector<gaingroups::EventFile>& files, GTIFile* gti,
              const callines::CalLines& lines, const qorqmv::engain::AllEnergyGainData& gain,
              PixelMeshes& meshes, qorfits::FilePtr output);

}  // namespace qmvgain
