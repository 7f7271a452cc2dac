#pragma once

#include "vectors.h"

namespace model {

/// Surface tables on the energies of their files. Energies are in keV, angles in radians; groups
/// are those of the telescope's surfaces.
struct ReflectTransGrids {
    long m_numMaterials = 0;

    long m_numFrontEnergies = 0;
    vector1Ddbl m_frontReflEnergies;
    long m_numFrontAngles = 0;
    vector1Ddbl m_frontAngles;
    vector3Ddbl m_frontRefl, m_frontTran;  ///< by energy, angle and group

    long m_numBackEnergies = 0;
    vector1Ddbl m_backEnergies;
    double m_firstBackAngle = 0, m_deltaBackAngle = 0;
    long m_numBackAngles = 0;
    vector1Ddbl m_backAngles;
    vector2Ddbl m_backRefl;  ///< by energy and angle

    long m_numPcolEnergies = 0;
    vector1Ddbl m_pcolEnergies;
    double m_firstPcolAngle = 0, m_deltaPcolAngle = 0;
    long m_numPcolAngles = 0;
    vector1Ddbl m_pcolAngles;
    vector2Ddbl m_pcolRefl;

    long m_numBackPcolAngles = 0;  ///< of the grid that both tables share

    /// Attenuation per mm of a group's front and rough layers, by front energy and group. Group 0
    /// is the pre-collimator's; the others count from 1.
    vector2Ddbl m_frontTauPermm, m_roughTauPermm;
    vector2Ddbl m_massAbsCoeff;  ///< cm^2/g, by front energy and material

    /// By front energy and part.
    int m_numTopExtObjectParts = 0, m_numBottomExtObjectParts = 0;
    vector2Ddbl m_topExtObjectsTransProb, m_bottomExtObjectsTransProb;
};

/// The same tables at the run's energies, which come first among the indices.
struct RemappedReflectTransGrids {
    vector3Ddbl m_remappedFrontRefl, m_remappedFrontTran;  ///< then angle and group
    vector3Ddbl m_remappedBackPcolRefl;  ///< then angle; 0 for a mirror's back, 1 for a blade
    /// Then group. Infinite in the rough table where the attenuation isn't known.
    vector2Ddbl m_remappedFrontTauPermm, m_remappedRoughTauPermm;
    vector2Ddbl m_remappedTopExtObjectsTransProb, m_remappedBottomExtObjectsTransProb;
};

}  // namespace model
