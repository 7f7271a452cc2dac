/// Lines and recombination edges of a hot plasma.
#pragma once

#include <array>
#include <vector>

namespace qxmodels {

/// The table as text; plasma.txt explains it.
extern const char* const plasmaText;

struct PlasmaFeature {
    static constexpr int temperatures = 31;
    double energy = 0;  ///< keV
    int element = 0;    ///< atomic number
    std::array<double, temperatures> logStrength{};
};

/// Sorted by energy.
struct PlasmaTable {
    std::vector<PlasmaFeature> lines, edges;
};

const PlasmaTable& plasmaTable();

/// Reads strengths at one temperature off the table; beyond it, those of its nearest end.
class TemperaturePlace {
public:
    /// kT in keV, positive.
    explicit TemperaturePlace(double kT);
    double strength(const PlasmaFeature& feature) const;

private:
    int first_ = 0;  // of the four nearest temperatures
    std::array<double, 4> weights_{};
};

}  // namespace qxmodels
