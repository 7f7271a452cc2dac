/// What each product of a sensitive area and an energy dispersion counts for the sensitivity to a
/// source with a power-law spectrum. Energies are in MeV.
#pragma once

#include <array>
#include <span>
#include <vector>

namespace kostrav {

constexpr int gridSize = 20;  ///< energies with a calibration
constexpr int binCount = 76;  ///< of 1/50 of measured energy over true one; the last is never used
constexpr int mostIntervals = 10;
constexpr double highestEnergy = 100000;

/// The energies with a calibration, and the end of every integral.
extern const std::array<double, gridSize + 1> energyGrid;

/// An interval of measured energies, with the source's photon index there.
struct EnergyInterval {
    double low, high, gamma;
};

/// Whether there are one to ten intervals, each of some width and within the grid.
bool areUsable(std::span<const EnergyInterval> intervals);

struct IntervalWeights {
    using Table = std::array<std::array<double, binCount>, gridSize>;
    Table own{};          ///< for area j times dispersion j in bin i
    Table cross{};        ///< for area j times dispersion j + 1, and the other way round
    double spectrum = 0;  ///< integrated over the interval
};

/// The source's spectrum is continuous from interval to interval, unless these overlap: then each
/// has its own.
std::vector<IntervalWeights> computeWeights(std::span<const EnergyInterval> intervals,
                                            std::span<const double> grid);

/// The integral of energy^(power - 1).
double powerIntegral(double energy, double power);
/// The energy where a bound's ratio comes to the lower edge of its bin; highest for the first bin.
double nextEdge(int bin, double bound, double highest);
/// The integral of exp(-energy / 36000) energy^power.
double cutOffIntegral(double from, double to, double power);

}  // namespace kostrav
