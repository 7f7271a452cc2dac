/// Spectra on the run's energy grid, in photons/cm2/s for each bin.
#pragma once

#include "parameters.h"

namespace mirvask {

using simulation::Band;

/// The model of that name, which it tells.
simulation::Emission matchSpecModel(const std::string& name);

/// An emission with an energy flux (erg/cm2/s) in a band. It tells about it where that is wanted.
std::vector<double> sourceSpectrum(simulation::Emission emission, double parameter, double flux,
                                   const Band& band, const s_engrid& grid, bool verbose);

/// sum += factor * spectrum
void addSpectrum(std::vector<double>& sum, const std::vector<double>& spectrum, double factor = 1);

}  // namespace mirvask
