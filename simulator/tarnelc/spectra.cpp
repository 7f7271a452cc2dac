#include "spectra.h"

#include <cstdio>

#include "simulation/numerics.h"
#include "simulation/spectralmodel.h"
#include "userspectrum.h"

using namespace simulation;

namespace tarnelc {
namespace {

struct Band {
    double low, high;
};

double energyFlux(const std::vector<double>& photons, const EnergyGrid& grid, const Band& band) {
    return ergPerKev * band_sum(grid.centres, photons, band.low, band.high);
}

std::vector<double> shape(const Source& source, const EnergyGrid& grid,
                          const TorusTemplates& templates, bool debug) {
    constexpr const char* names[] = {"",
                                     "Powerlaw",
                                     "qxrays (raymond-smith) ",
                                     "qxblbd (blackbody) ",
                                     "qxbrms (bremsstrahlung)",
                                     "qxgaul (mono-energetic)"};
    if (source.spec_type == userSpectrum) {
        if (debug) std::printf("  Spectra: user file %s\n", source.spec_file.c_str());
        return read_user_spectrum(source.spec_file, source.spec_format, source.units, grid.edges,
                                  debug);
    }
    if (source.spec_type > userSpectrum) {
        if (debug) std::puts("Calculating torus spectra...");
        return torusShape(static_cast<TorusKind>(source.spec_type - torusWhole), templates.grid,
                          templates.spectra, source.spec_par, source.zred, grid.edges);
    }
    if (debug) std::printf("  Spectra: %s\n", names[source.spec_type]);
    return modelSpectrum(static_cast<Emission>(source.spec_type), source.spec_par, grid.edges);
}

}  // namespace

EnergyGrid::EnergyGrid(std::vector<double> binEdges) : edges(std::move(binEdges)) {
    for (std::size_t bin = 0; bin + 1 < edges.size(); ++bin)
        centres.push_back((edges[bin] + edges[bin + 1]) / 2);
}

std::vector<double> build_spectrum(const Source& source, double relativeRate,
                                   const EnergyGrid& grid, const TorusTemplates& templates,
                                   bool debug) {
    const Band whole{grid.centres.front(), grid.centres.back()};
    const bool isUser = source.spec_type == userSpectrum;
    const Band band = isUser ? whole
                             : Band{source.band_lower > 0 ? source.band_lower : grid.edges.front(),
                                    source.band_upper > 0 ? source.band_upper : grid.edges.back()};
    std::vector<double> photons = shape(source, grid, templates, debug);
    if (debug) std::printf("  t = %e\n", energyFlux(photons, grid, band));
    if (isUser)
        for (double& bin : photons) bin *= relativeRate;
    else
        scaleToFlux(photons, grid.centres, band.low, band.high, relativeRate * source.flux_par);
    if (debug)
        std::printf("  flux_unabsorbed: %e\n  dflux_unabsorbed: %e\n",
                    energyFlux(photons, grid, band), energyFlux(photons, grid, whole));
    absorb(photons, source.nh, 0, grid.edges);
    // A template has its own gas.
    if (source.spec_type <= userSpectrum) absorb(photons, source.nhint, source.zred, grid.edges);
    if (debug)
        std::printf("  flux_absorbed: %e\n  dflux_absorbed: %e\n", energyFlux(photons, grid, band),
                    energyFlux(photons, grid, whole));
    return photons;
}

}  // namespace tarnelc
