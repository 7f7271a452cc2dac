#pragma once

#include "model/param.h"
#include "model/photons.h"

/// Finds the run's energies, the positions of its source, or the file that its photons are in.
/// Energies from the reflectivity file come later. Throws when there would be no photons.
void initializePhotons(model::Param& param, model::Photons& photons);

struct SourcePosition {
    int offaxis, roll;  ///< indices of its angles
};
/// In the order in which they are traced.
std::vector<SourcePosition> sourcePositions(const model::Photons& photons, bool arePaired);
