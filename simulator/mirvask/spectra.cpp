/*
 * Makes the spectrum of one emission model, scaled to an energy flux, and sums spectra bin by bin.
 * A model's name becomes an Emission first; sourceSpectrum() then computes its shape, scales it
 * and cuts it to the run's grid, and addSpectrum() gathers such results.
 */
#include "spectra.h"

#include <cstdio>

#include "simulation/numerics.h"

using namespace simulation;

namespace mirvask {
namespace {

const char* description(Emission emission) {
    switch (emission) {
        case powerLaw:
            return "Powerlaw";
        case thermalPlasma:
            return "qxrays (Raymond-Smith)";
        case blackbody:
            return "qxblbd (blackbody)";
        case bremsstrahlung:
            return "qxbrms (Bremsstrahlung)";
        case line:
            return "qxgaul (mono-energetic)";
        case unknownEmission:
            break;
    }
    return "none";
}

}  // namespace

// An unknown name isn't refused here: it is told as -1 and returned as unknownEmission.
Emission matchSpecModel(const std::string& name) {
    const Emission emission = emissionNamed(name);
    std::printf("   Matching spec_model %s to spectype %d.\n", name.c_str(),
                emission == unknownEmission ? -1 : emission);
    return emission;
}

std::vector<double> sourceSpectrum(Emission emission, double parameter, double flux,
                                   const Band& band, const s_engrid& grid, bool verbose) {
    // The shape is computed on edges made from both the grid and the band. It has to be scaled on
    // these before the cut, as the flux belongs to the band and not to the run's grid.
    const BandGrid wide(grid.ebin_edges, band);
    const Band counted = emission == line ? lineBand(parameter, band) : band;
    std::vector<double> photons = modelSpectrum(emission, parameter, wide.edges());
    // This sum is the one before scaling.
    if (verbose)
        std::printf("   Spectra: %s\n   fluxpar = %e\n   t = %e\n", description(emission), flux,
                    band_sum(wide.edges(), photons, counted));
    scaleToFlux(photons, wide.edges(), counted, flux);
    return wide.cut(photons);
}

// The spectrum needs at least as many bins as the sum.
void addSpectrum(std::vector<double>& sum, const std::vector<double>& spectrum, double factor) {
    for (std::size_t bin = 0; bin < sum.size(); ++bin) sum[bin] += factor * spectrum[bin];
}

}  // namespace mirvask
