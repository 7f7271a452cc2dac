#pragma once

#include "vectors.h"

namespace model {

/// The photons of a run: their energies, in keV, and where they come from.
struct Photons {
    bool m_photonsFromFile = false;
    bool m_energiesFromList = true;  ///< else from a file
    /// False for photons from a file that each have an energy of their own.
    bool m_haveEnergyGrid = false;
    long m_nphotons = 0;  ///< for each energy and source position, or in the file
    long m_numPhotonEnergies = 0;
    bool m_extendedSource = false;
    vector1Ddbl m_photonEnergies;
    double m_minPhotonEnergy = 0, m_maxPhotonEnergy = 0;

    int m_nthetain = 0;
    vector1Ddbl m_offaxisArcmin, m_offaxisThetaRad, m_cosOffaxis, m_sinOffaxis;
    int m_nrollin = 0;
    vector1Ddbl m_rollAnglesDeg, m_rollAnglesRad, m_cosRoll, m_sinRoll;

    long m_totalPhotons = 0;
    long m_reportInterval = 0;  ///< photons between two progress messages
};

}  // namespace model
