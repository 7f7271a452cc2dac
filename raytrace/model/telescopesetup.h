#pragma once

#include "description.h"
#include "scattering.h"

namespace model {

/// Builds the telescope that the parameters' files describe. Sets the switches in param that depend
/// on what these hold: the pre-collimator's and the external objects'.
Telescope vmqSetup(Param& param, const Scattering& scattering, Misalignment misalign);

/// Gives the mirror foils the surface groups of their shells, as the list by shell tells.
void setSurfaceGroups(const std::vector<int>& shellGroup, Telescope& telescope);

}  // namespace model
