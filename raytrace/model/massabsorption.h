#pragma once

#include <string>
#include <vector>

#include "mirrortools/inputtable.h"
#include "param.h"
#include "reflecttransgrids.h"

namespace model {

/// The table of the front reflectivities. Absorption without energies stands in the same rows.
struct ReflectivityRows {
    long first, count;  ///< those that the run needs, from 1
    long all;
    std::string energyUnit;  ///< where absorption doesn't tell its own, this or keV
};

/// Reads the materials' absorption at the front energies from the MASS_ABSORPTION extension, where
/// the table is, and what the surface groups consist of. A column number there, 2 for the first
/// material, names the pre-collimator's; with 0 that lets nothing pass. shellGroup, as long as
/// there are shells, gets the group of each, or keeps its 0.
void getMassAbsorptionData(const mirrortools::InputTable& table, const Param& param, long numGroups,
                           int pcolMaterialIndex, const ReflectivityRows& reflectivities,
                           ReflectTransGrids& grids, std::vector<int>& shellGroup);

}  // namespace model
