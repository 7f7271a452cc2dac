/// The emission that fills the field: the Galaxy's hot gas, and ions of the solar wind that take
/// electrons from neutral atoms.
#pragma once

#include "spectra.h"

namespace mirvask {

/// Rates of the soft X-ray surveys in their bands around 0.25, 0.75 and 1.5 keV.
struct SurveyRates {
    double C = 0, M = 0, IJ = 0;
};
SurveyRates surveyRates(const s_obs& obs, bool verbose);

/// What the rates tell of the gas: a warm bubble around the Sun, and a hotter halo behind the
/// Galaxy's neutral gas.
struct HotGas {
    double haloTemperature = 0;           ///< keV
    double haloFlux = 0, bubbleFlux = 0;  ///< erg/cm2/s in the field, without absorption
    double column = 0;                    ///< in front of the halo, cm^-2
};
/// The charge exchange's own continuum (erg/cm2/s/arcmin2) isn't the bubble's.
HotGas hotGas(const SurveyRates& rates, const s_obs& obs, double swcxcont);

std::vector<double> galacticSpectrum(const s_obs& obs, const s_engrid& grid, const s_flux& flux,
                                     bool verbose);
std::vector<double> chargeExchangeSpectrum(const s_obs& obs, const s_engrid& grid,
                                           const s_flux& flux, bool verbose);

}  // namespace mirvask
