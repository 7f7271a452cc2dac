#pragma once

#include <fitsio.h>

#include <vector>

#include "param.h"
#include "reflecttransgrids.h"

namespace model {

/// Reads the materials' absorption from the MASS_ABSORPTION extension, where the file is, and what
/// the surface groups consist of. firstRow is that of the first front energy. A column number
/// there, 2 for the first material, names the pre-collimator's. shellGroup gets the group of each
/// shell.
void getMassAbsorptionData(fitsfile* file, const Param& param, long numGroups,
                           int pcolMaterialIndex, long firstRow, ReflectTransGrids& grids,
                           std::vector<int>& shellGroup);

}  // namespace model
