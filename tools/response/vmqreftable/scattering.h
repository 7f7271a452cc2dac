#pragma once

#include <array>
#include <string>
#include <vector>

#include "atomicdata.h"

namespace vmqreftable {

/// The rows of one element that hold a factor, counted from 0. None until first is set.
struct RowRange {
    long first = -1, last = -1;

    bool isEmpty() const { return first < 0; }
};

/// The atomic scattering factors in the table's order: by atomic number, then by energy.
struct Scattering {
    std::vector<double> m_energy;                     ///< eV
    std::vector<double> m_f1, m_f2;                   ///< real and imaginary part
    std::array<RowRange, numZ> m_zRowsF1, m_zRowsF2;  ///< by atomic number
};

/// Returns the name of the extension that it read.
std::string initialize_scattering(const std::string& atmscafile, Scattering& scattering);

struct ScatteringFactors {
    double f1 = 0, f2 = 0;
};
/// The factors of an element at an energy in eV, interpolated. Throws when the table lacks them.
ScatteringFactors interpolatef1f2(int z, double energy, const Scattering& scattering);

}  // namespace vmqreftable
