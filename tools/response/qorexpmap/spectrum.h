#pragma once

#include <vector>

#include "parameters.h"

namespace qorexpmap {

/// What an efficiency is averaged over.
struct Spectrum {
    std::vector<double> energies;  ///< keV
    std::vector<double> weights;
    double total = 0;  ///< of the weights, above 0

    void add(double energy, double weight);
};

/// As the parameters energy, specmode, specform, specfile and evperchan tell.
Spectrum readSpectrum(const Params& par);

}  // namespace qorexpmap
