/// The spectral features on which gains are calibrated.
///
/// A line file has one table a feature, EXTNAME its name. Each row is one component: ENERGY (eV),
/// WIDTH (eV, full width at half maximum of a Lorentzian) and INTENSITY (relative area).
#pragma once

#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace callines {

struct CalLines {
    std::string name;
    int count = 0;
    std::vector<double> energy;     ///< eV
    std::vector<double> width;      ///< eV
    std::vector<double> intensity;  ///< relative area
    double reference = 0;           ///< mean energy of the feature, weighted by area, eV
};

/// Throws when the file has no such feature or a component of it makes no sense.
void load(const std::string& file, const std::string& name, CalLines& lines);

double getMinEnergy(const CalLines& lines);
double getMaxEnergy(const CalLines& lines);

}  // namespace callines
#pragma GCC visibility pop
