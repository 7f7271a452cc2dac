#pragma once

#include <fitsio.h>

#include <vector>

#include "param.h"
#include "reflecttransgrids.h"

namespace model {

/// Reads the materials' absorption from the MASS_ABSORPTION extension, where the file is, and what
/// the surface groups consist of. firstRow is that of the first front energy. A column number
/// there, 2 for the first material, names the pre-collimator's; with 0 that lets nothing pass.
/// shellGroup, as long as there are shells, gets the group of each, or keeps its 0.
void getMassAbsorptionData(fitsfile* file, const Param& param, long numGroups,
                           int pcolMaterialIndex, long firstRow, ReflectTransGrids& grids,
                           std::vector<int>& shellGroup);

}  // namespace model
