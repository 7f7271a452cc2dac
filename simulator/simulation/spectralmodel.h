/// Model spectra on an energy grid, given by its edges (keV).
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "numerics.h"

namespace simulation {

enum Emission {
    unknownEmission,
    powerLaw,       ///< parameter: photon index
    thermalPlasma,  ///< kT (keV), as for the next two
    blackbody,
    bremsstrahlung,
    line,  ///< energy (keV)
};

/// Any of the names that source lists have for one.
Emission emissionNamed(std::string_view name);

/// The shape, in photons a bin. A bin where it isn't finite is 0.
std::vector<double> modelSpectrum(Emission emission, double parameter,
                                  std::span<const double> edges);

/// What counts for a line's flux in a band: all of the bin that it fills when its own energy is in
/// the band, and otherwise nothing.
Band lineBand(double energy, const Band& band);

/// Takes away what a column of gas (cm^-2) at a redshift absorbs.
void absorb(std::span<double> photons, double column, double redshift,
            std::span<const double> edges);

}  // namespace simulation
