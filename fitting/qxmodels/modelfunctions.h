/// The model functions: what a source emits into energy bins, and what share of it gets through.
///
/// Each takes the edges of the bins (keV, ascending), its parameters, and a spectrum's number and a
/// text that these functions have no use for. It gives flux one value a bin and fluxError none.
/// Emission is in photons/cm2/s, for a norm of 1; a temperature of 0 or less emits nothing.
#pragma once

#include <string>
#include <valarray>

using RealArray = std::valarray<double>;
using QXCCall = void(const RealArray& energy, const RealArray& params, int spectrumNumber,
                     RealArray& flux, RealArray& fluxError, const std::string& initString);

#pragma GCC visibility push(default)
extern "C" {

/// E^-index: 1 photon/cm2/s/keV at 1 keV. Parameter: photon index.
QXCCall powerLaw;
/// One photon/cm2/s around an energy. Parameters: energy (keV), standard deviation (keV). It counts
/// as at least half as wide as its bin, so that fits can find its energy; with a deviation below 0,
/// all of it is in one bin.
QXCCall emissionLine;
/// One photon/cm2/s over all energies. Parameter: kT (keV).
QXCCall blackBody;
/// A hot gas of hydrogen and helium; the norm is that of a plasma. Parameter: kT (keV).
QXCCall bremsstrahlung;
/// A thin plasma in ionisation equilibrium. The norm is the volume times the densities of electrons
/// and hydrogen, over 4 pi times the distance squared, in 1e14/cm5. Parameters: kT (keV), abundance
/// of the elements above helium (1: solar), redshift.
QXCCall thermalPlasma;
/// The share of photons that interstellar gas lets through, at the middle of each bin. Parameters:
/// hydrogen column (1e22/cm2), redshift of the gas.
QXCCall photoAbsorption;
/// A factor for all energies, its parameter.
QXCCall constantFactor;
}
#pragma GCC visibility pop
