#pragma once

#include <vector>

namespace arf {

/// A quantity by energy, straight between its points and 0 beyond them.
struct EnergyTable {
    std::vector<double> energies, values;  ///< energies rise

    bool isEmpty() const { return energies.empty(); }
    /// Over the bin from low to high. 0 for less than two points.
    double average(double low, double high) const;
};

}  // namespace arf
