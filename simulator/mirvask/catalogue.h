/// The point sources of a field, with their spectra.
#pragma once

#include "populations.h"
#include "simulation/torus.h"

namespace mirvask {

using simulation::TorusTemplates;

/// Tells what it reads. Throws a Failure.
TorusTemplates loadTemplates();
/// The number of the template nearest to a photon index, a column (1e22/cm2) and the opening and
/// viewing angles (degrees).
std::size_t torusIndex(const simulation::TorusGrid& grid, double photonIndex, double column,
                       double opening, double viewing);

/// Bins side by side, with the shares of sources in them.
struct SharedBins {
    std::vector<double> edges, shares;

    double centre(std::size_t bin) const { return (edges[bin] + edges[bin + 1]) / 2; }
    /// A bin by its share, and any value in it.
    double draw(simulation::Random& random) const;
};
/// The logarithm of the column in cm^-2.
SharedBins columnBins(const s_logNS& logNS);
/// The photon index or, behind a torus, its opening angle.
SharedBins parameterBins(const s_logNS& logNS);

// Beyond these logarithms of a column, what gets through is mostly reflected, or all of it is.
constexpr double thickColumn = 24, opaqueColumn = 25;
/// Templates behind so much gas are seen from within their torus.
constexpr double reflectorOpening = 90, reflectorViewing = 0;
constexpr double torusPhotonIndex = 1.8;

struct PointSource {
    enum Type { firstModel, absorbedPowerLaw, torus, thickTorus, mildTorus, secondModel };

    double ra = 0, dec = 0;  ///< degrees
    double nh = 0;           ///< in front of it, cm^-2; of the user's models only added later
    Type spec_type = firstModel;
    double spec_par = 0;  ///< photon index, or number of a template
    double flux_par = 0;  ///< erg/cm2/s
    double zsrc = 0;      ///< redshift
    double nhsrc = 0;     ///< of the gas at the source itself, cm^-2
};

struct Catalogue {
    std::vector<PointSource> sources;
    std::vector<double> unresolved;  ///< spectrum of all fainter ones
};
Catalogue drawPointSources(const Params& par, simulation::Random& random);

/// The spectrum of sources that are too faint to be drawn, from the fluxes of both populations.
std::vector<double> unresolvedSpectrum(const Params& par, double flux1, double flux2,
                                       const TorusTemplates& templates);

}  // namespace mirvask
