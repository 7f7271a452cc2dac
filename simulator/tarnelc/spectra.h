/// What of a source's photons reaches the telescope.
#pragma once

#include <vector>

#include "simulation/torus.h"
#include "sources.h"

namespace tarnelc {

struct EnergyGrid {
    EnergyGrid() = default;
    explicit EnergyGrid(std::vector<double> binEdges);

    std::vector<double> edges, centres;  ///< keV, ascending
};

using simulation::TorusTemplates;

/// In photons cm^-2 s^-1 in each bin, while the source is as many times brighter than on average.
/// The templates are only for sources that need them. Throws a Failure for a spectrum that can't be
/// had.
std::vector<double> build_spectrum(const Source& source, double relativeRate,
                                   const EnergyGrid& grid, const TorusTemplates& templates,
                                   bool debug);

}  // namespace tarnelc
