#pragma once

#include <string>
#include <vector>

#include "param.h"
#include "vectors.h"

namespace model {

/// Evenly spaced angles, the first edge of the first bin and the bins' width.
struct AngleBins {
    double m_first = 0, m_delta = 0;
    long m_count = 0;
};

/// How one kind of surface scatters: for each energy and incident angle a run of probabilities by
/// scattering angle. The angle is what a reflection adds to the incident one.
struct ScatteringProfile {
    AngleBins m_scatteringAngles, m_incidentAngles;
    /// Sums of the run so far, by energy, incident and scattering angle.
    vector1Ddbl m_cumScatProb;
    /// First and last bin of a run with a probability, by energy and incident angle; -1 for none.
    std::vector<int> m_firstNonZeroScatProb, m_lastNonZeroScatProb;
};

/// Scattering profiles; empty in a run without scattering.
struct Scattering {
    int m_numExtensions = 0;  ///< one for each segment
    /// By extension: the profile columns, counted from 0 behind the energy column.
    std::vector<std::vector<std::string>> m_columnNames;
    std::vector<std::vector<ScatteringProfile>> m_profiles;
    long m_numEnergies = 0;
    vector1Ddbl m_energies;  ///< keV
};

/// Reads the param's scattering file, which has a table for each segment. Throws for another
/// telescope's file and for one that isn't laid out as it must be.
void readScatteringFile(const Param& param, Scattering& scat);

}  // namespace model
