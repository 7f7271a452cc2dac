#pragma once

#include "model/reflecttransgrids.h"

namespace engine {

/// The surface tables at one of the run's energies. The tables must outlive it.
struct SurfacesAtEnergy {
    /// scatteringRow is the row of the scattering tables that serves the energy.
    SurfacesAtEnergy(const model::ReflectTransGrids& grids,
                     const model::RemappedReflectTransGrids& remapped, size_t energy,
                     int scatteringRow = 0)
        : frontAngles(grids.m_frontAngles),
          backAngles(grids.m_backAngles),
          frontRefl(remapped.m_remappedFrontRefl.at(energy)),
          frontTran(remapped.m_remappedFrontTran.at(energy)),
          backRefl(remapped.m_remappedBackPcolRefl.at(energy)),
          frontTauPermm(remapped.m_remappedFrontTauPermm.at(energy)),
          roughTauPermm(remapped.m_remappedRoughTauPermm.at(energy)),
          topTransProb(remapped.m_remappedTopExtObjectsTransProb.at(energy)),
          bottomTransProb(remapped.m_remappedBottomExtObjectsTransProb.at(energy)),
          energyIdx(scatteringRow) {}

    const model::vector1Ddbl &frontAngles, &backAngles;
    const model::vector2Ddbl &frontRefl, &frontTran;  ///< by angle and surface group
    const model::vector2Ddbl& backRefl;  ///< by angle; 0 for a mirror's back, 1 for a blade
    const model::vector1Ddbl &frontTauPermm, &roughTauPermm;
    const model::vector1Ddbl &topTransProb, &bottomTransProb;
    int energyIdx;
};

}  // namespace engine
