/// Spectra that users bring as text: lines of an energy or wavelength, in one layout its bin's half
/// width too, and a value.
#pragma once

#include <string>
#include <vector>

namespace tarnelc {

struct SpectrumTable {
    std::vector<double> edges;    ///< keV
    std::vector<double> photons;  ///< cm^-2 s^-1 in each bin
};

/// Layout 1 has bin centres, layout 2 also half widths. The units:
///
///     code  axis      value
///     1     keV       photons/cm2/s in the bin
///     2, 3  keV, A    photons/cm2/s/keV, photons/cm2/s/A
///     4..6  eV, keV, A  erg/cm2/s for each unit of the axis
///     7..9  eV, keV, A  erg/cm2/s in the bin
///
/// Throws a Failure for bins that don't ascend.
SpectrumTable spectrumTable(const std::vector<std::string>& lines, int layout, int units);

/// On the grid with these edges.
std::vector<double> read_user_spectrum(const std::string& path, int layout, int units,
                                       const std::vector<double>& gridEdges, bool debug);

}  // namespace tarnelc
