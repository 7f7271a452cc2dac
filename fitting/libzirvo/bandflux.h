/// Fluxes and luminosities of models in a band of energies.
#pragma once

#include "model.h"

namespace zirvo {

/// In erg/cm2/s and photons/cm2/s, for the spectrum with that number. Energies in keV. Limits come
/// from the last fit, if it counts.
FluxCalculation bandFlux(const Model& model, int spectrum, double low, double high);

/// In erg/s and photons/s, for a band of energies at the source.
FluxCalculation bandLuminosity(const Model& model, int spectrum, double low, double high,
                               double redshift);

/// In Mpc, for a flat universe with 70 km/s/Mpc and 0.3 of its density in matter.
double luminosityDistance(double redshift);

}  // namespace zirvo
