/*
 * Computes the joint spectrum of the sources that are too faint to be listed. The first population
 * follows a model that the user names, or the Mix: an average over redshift, gas column and one
 * more parameter, each combination weighted by its share. The second population has a model of its
 * own or lends its flux to the first. The Galaxy's gas is applied last, once to the sum.
 */
#include <cmath>
#include <numbers>

#include "catalogue.h"
#include "simulation/numerics.h"
#include "spectra.h"

using namespace simulation;

namespace mirvask {
namespace {

// The shares are fractions of all sources and add up to 1.
struct RedshiftBin {
    double redshift, share;
};

// The nearest sources in each bin stand for all in it. What is nearer still is left out.
std::vector<RedshiftBin> redshiftBins() {
    std::vector<RedshiftBin> bins;
    double upper = farthest, sum = 0;
    for (int i = 0; i < 10; ++i) {
        // The lower ends are 5, 3, 2, 1.4, 1 and so on down to 0.09, in equal steps of 1 / (1 +
        // z). The first bin reaches from 5 to the farthest, and each later one up to the redshift
        // before it.
        const double redshift = 12 / (2. + i) - 1;
        bins.push_back({redshift, zDistTail(1, redshift) - zDistTail(1, upper)});
        sum += bins.back().share;
        upper = redshift;
    }
    // The tail between the ends is less than 1, so without this the sources left out would take
    // their flux with them.
    for (RedshiftBin& bin : bins) bin.share /= sum;
    return bins;
}

// Averages over the spectra that single sources are given.
class Mix {
public:
    // Keeps references to the parameters and templates, which must outlive it.
    Mix(const Params& par, double flux, const TorusTemplates& templates)
        : par_(par), logNS_(par.logNS), flux_(flux), templates_(templates) {}

    // Each combination gets the full flux, and its weight is the product of three shares. The
    // average keeps that flux as long as the shares of each kind add up to 1.
    std::vector<double> spectrum() const {
        std::vector<double> sum(par_.engrid.ebin_mid.size());
        const SharedBins columns = columnBins(logNS_), parameters = parameterBins(logNS_);
        for (const auto& [redshift, share] : redshiftBins())
            for (std::size_t k = 0; k < columns.shares.size(); ++k)
                for (std::size_t l = 0; l < parameters.shares.size(); ++l)
                    add(sum, share * columns.shares[k] * parameters.shares[l], redshift,
                        columns.centre(k), parameters.centre(l));
        return sum;
    }

private:
    // The torus mix ignores the limits on the column. In the other mix, a column below thickColumn
    // only absorbs a power law, while a thicker one needs a template, mild or thick.
    void add(std::vector<double>& sum, double share, double redshift, double logColumn,
             double parameter) const {
        // Spares the work on a spectrum that would add nothing.
        if (share == 0) return;
        if (logNS_.spectype1 == throughTorus)
            addTorus(sum, share, redshift, logColumn, parameter);
        else if (logColumn < thickColumn)
            addSpectrum(sum, absorbed(redshift, logColumn, parameter), share);
        else
            addSpectrum(sum,
                        templateSpectrum(
                            logColumn < opaqueColumn ? TorusKind::mild : TorusKind::thick, redshift,
                            logColumn, parameter, reflectorOpening, reflectorViewing),
                        share);
    }

    // From six directions that each stand for as many others.
    void addTorus(std::vector<double>& sum, double share, double redshift, double logColumn,
                  double opening) const {
        constexpr int directions = 6;
        for (int m = 0; m < directions; ++m) {
            // Equal steps of the cosine, from 0 to 1 with both ends, since random directions are
            // spread evenly in it: 90 degrees for m = 0, 53.13 for m = 3 and 0 for m = 5.
            const double viewing = std::acos(m / (directions - 1.)) * 180 / std::numbers::pi;
            addSpectrum(sum,
                        templateSpectrum(TorusKind::whole, redshift, logColumn, torusPhotonIndex,
                                         opening, viewing),
                        share / directions);
        }
    }

    // The flux is that before the source's own gas, as the power law is scaled first and absorbed
    // afterwards.
    std::vector<double> absorbed(double redshift, double logColumn, double photonIndex) const {
        std::vector<double> photons =
            sourceSpectrum(powerLaw, photonIndex, flux_, band(), par_.engrid, par_.debug);
        absorb(photons, std::pow(10, logColumn), redshift, par_.engrid.ebin_edges);
        return photons;
    }

    std::vector<double> templateSpectrum(TorusKind kind, double redshift, double logColumn,
                                         double photonIndex, double opening, double viewing) const {
        // Templates have columns in units of 1e22: a logColumn of 23.5 asks for 10^1.5, about
        // 31.6.
        const std::size_t number = torusIndex(templates_.grid, photonIndex,
                                              std::pow(10, logColumn - 22), opening, viewing);
        const BandGrid wide(par_.engrid.ebin_edges, band());
        std::vector<double> photons =
            torusShape(kind, templates_.grid, templates_.spectra, static_cast<double>(number),
                       redshift, wide.edges());
        // Here the flux includes what the torus does to the light, unlike in absorbed(). It has to
        // be scaled on the wide edges, before the cut.
        scaleToFlux(photons, wide.edges(), band(), flux_);
        return wide.cut(photons);
    }

    Band band() const { return {logNS_.bandpasslo, logNS_.bandpasshi}; }

    const Params& par_;
    const s_logNS& logNS_;
    const double flux_;
    const TorusTemplates& templates_;
};

// A model that the user names, behind its own column.
std::vector<double> userSpectrum(const Params& par, const std::string& model, double parameter,
                                 double column, double flux) {
    const Band band{par.logNS.bandpasslo, par.logNS.bandpasshi};
    std::vector<double> photons =
        sourceSpectrum(matchSpecModel(model), parameter, flux, band, par.engrid, par.debug);
    // After the scaling, so the flux is the one without this column. Redshift 0 leaves the gas at
    // rest.
    absorb(photons, column, 0, par.engrid.ebin_edges);
    return photons;
}

}  // namespace

std::vector<double> unresolvedSpectrum(const Params& par, double flux1, double flux2,
                                       const TorusTemplates& templates) {
    const s_logNS& logNS = par.logNS;
    // One spectrum then serves both populations: 3e-13 and 1e-13 are computed as a single 4e-13,
    // and the second model goes unused.
    if (logNS.samespec) flux1 += flux2;
    std::vector<double> sum =
        logNS.spectype1 == oneModel
            ? userSpectrum(par, logNS.specmod1, logNS.specpar1, logNS.nhmod1, flux1)
            : Mix(par, flux1, templates).spectrum();
    if (!logNS.samespec)
        addSpectrum(sum, userSpectrum(par, logNS.specmod2, logNS.specpar2, logNS.nhmod2, flux2));
    // Light of both populations passes this gas, so it is applied after they are summed, at
    // redshift 0 because the gas is our own Galaxy's.
    absorb(sum, par.obs.nhgal, 0, par.engrid.ebin_edges);
    return sum;
}

}  // namespace mirvask
