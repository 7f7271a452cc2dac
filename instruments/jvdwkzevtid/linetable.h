/// Fluorescence of the detector materials, and the energy resolution of the Compton camera.
///
/// The file's first table, or the one that its name selects:
///
///     INSTRUME               keyword, the family
///     MATERIAL, LINE         "Si", "CdTe btm" or "CdTe side", and the line's name
///     ELOW, EHIGH            keV, the range in which a signal may be this line, both included
///     VARIAN01 to VARIAN09   keywords of WKZ: the coefficients of the members of variances
#pragma once

#include <array>
#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace jvdwkzevtid::fluor {

struct Line {
    std::string material, name;
    double low, high;
};

/// How the variance of an energy, keV^2, grows with it.
struct EnergyVariance {
    double constant = 0, linear = 0, quadratic = 0;
    double at(double energy) const {
        return constant + linear * energy + quadratic * energy * energy;
    }
};

struct DataType {
    std::vector<Line> lines;
    std::array<EnergyVariance, 3> variances;  ///< WKZ: by LayerType
};

/// Replaces what data holds.
void load(const std::string& file, const std::string& family, DataType& data);

/// Whether the energy, keV, may be a line of the material; lineName becomes that of the first such.
bool hasMatch(const std::string& material, double energy, const DataType& data,
              std::string& lineName);

}  // namespace jvdwkzevtid::fluor
#pragma GCC visibility pop
