/*
 * Turns a source's choice of spectrum into the photons that arrive in each bin of the run's energy
 * grid. build_spectrum widens the grid to take in the source's flux band, gets a shape on it,
 * scales and absorbs that, and at last cuts the result back to the run's own bins. Scaling must
 * come before absorption, as the flux in the list is the one without it.
 */
#include "spectra.h"

#include <cstdio>

#include "simulation/numerics.h"
#include "simulation/spectralmodel.h"
#include "userspectrum.h"

using namespace simulation;

namespace tarnelc {
namespace {

std::vector<double> shape(const Source& source, const std::vector<double>& edges,
                          const TorusTemplates& templates, bool debug) {
    // The index is spec_type, so a model's name must stand at its number in Emission.
    constexpr const char* names[] = {"",
                                     "Powerlaw",
                                     "qxrays (raymond-smith) ",
                                     "qxblbd (blackbody) ",
                                     "qxbrms (bremsstrahlung)",
                                     "qxgaul (mono-energetic)"};
    if (source.spec_type == userSpectrum) {
        if (debug) std::printf("  Spectra: user file %s\n", source.spec_file.c_str());
        return read_user_spectrum(source.spec_file, source.spec_format, source.units, edges, debug);
    }
    if (source.spec_type > userSpectrum) {
        if (debug) std::puts("Calculating torus spectra...");
        // torusWhole, 7, becomes kind 0 and torusMild, 9, becomes kind 2, so TorusKind must keep
        // the order of SpectralType.
        return torusShape(static_cast<TorusKind>(source.spec_type - torusWhole), templates.grid,
                          templates.spectra, source.spec_par, source.zred, edges);
    }
    if (debug) std::printf("  Spectra: %s\n", names[source.spec_type]);
    return modelSpectrum(static_cast<Emission>(source.spec_type), source.spec_par, edges);
}

}  // namespace

// Edges 1, 2, 3 give the centres 1.5 and 2.5. Adding 1 to the bin, not taking 1 from the size,
// keeps an empty list from wrapping round.
EnergyGrid::EnergyGrid(std::vector<double> binEdges) : edges(std::move(binEdges)) {
    for (std::size_t bin = 0; bin + 1 < edges.size(); ++bin)
        centres.push_back((edges[bin] + edges[bin + 1]) / 2);
}

std::vector<double> build_spectrum(const Source& source, double relativeRate,
                                   const EnergyGrid& grid, const TorusTemplates& templates,
                                   bool debug) {
    const Band run{grid.edges.front(), grid.edges.back()};
    const bool isUser = source.spec_type == userSpectrum;
    // A limit of 0 means the run's own: 0 to 2 keV in a run from 0.3 to 10 becomes 0.3 to 2.
    const Band band = isUser ? run
                             : Band{source.band_lower > 0 ? source.band_lower : run.low,
                                    source.band_upper > 0 ? source.band_upper : run.high};
    const Band counted = source.spec_type == line ? lineBand(source.spec_par, band) : band;
    const BandGrid wide(grid.edges, band);
    std::vector<double> photons = shape(source, wide.edges(), templates, debug);
    // Holds the photons by reference, so the same call gives the flux before scaling, after it and
    // after absorption.
    const auto energyFlux = [&](const Band& part) {
        return ergPerKev * band_sum(wide.edges(), photons, part);
    };
    if (debug) std::printf("  t = %e\n", energyFlux(counted));
    // A user's file brings its own flux, so flux_par has no say here.
    if (isUser)
        for (double& bin : photons) bin *= relativeRate;
    else
        scaleToFlux(photons, wide.edges(), counted, relativeRate * source.flux_par);
    if (debug)
        std::printf("  flux_unabsorbed: %e\n  dflux_unabsorbed: %e\n", energyFlux(counted),
                    energyFlux(run));
    absorb(photons, source.nh, 0, wide.edges());
    // A template has its own gas.
    if (source.spec_type <= userSpectrum) absorb(photons, source.nhint, source.zred, wide.edges());
    if (debug)
        std::printf("  flux_absorbed: %e\n  dflux_absorbed: %e\n", energyFlux(counted),
                    energyFlux(run));
    return wide.cut(photons);
}

}  // namespace tarnelc
