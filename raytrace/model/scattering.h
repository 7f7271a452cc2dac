#pragma once

#include <string>
#include <vector>

#include "vectors.h"

/// Scattering profiles; empty in a run without scattering.
struct Scattering {
    int m_numExtensions = 0;  ///< one for each segment
    /// By extension: the profile columns, counted from 0 behind the energy column.
    std::vector<std::vector<std::string>> m_columnNames;
    long m_numEnergies = 0;
    vector1Ddbl m_energies;  ///< keV
};
