/*
 * Adds up the spectra of the background components that the flags ask for and writes the results.
 * Each component runs as a step inside compute(), which frames it with messages, and adds to one
 * sum that has a value for each energy bin. Point sources also leave lists of their own, and their
 * presence is what the caller gets back.
 */
#include "background.h"

#include <cstdio>
#include <functional>

#include "catalogue.h"
#include "diffuse.h"
#include "lists.h"
#include "qxmodels/qxmodels.h"
#include "skymap.h"
#include "tablemodel.h"

namespace mirvask {
namespace {

void compute(const char* what, const char* done, const std::function<void()>& step) {
    std::printf("\n======== Computing %s contributions. ========\n", what);
    step();
    std::printf("...done with %s.\n", done);
}

double galacticColumn(const s_obs& obs, bool verbose) {
    constexpr double mapUnit = 1e18;  // cm^-2
    // A pixel of 173 becomes 1.73e20 atoms per cm2.
    return mapUnit * readImage("ranh.fits", verbose).at(obs.ra, obs.dec);
}

Catalogue makePointSources(const Params& par, simulation::Random& random) {
    Catalogue catalogue = drawPointSources(par, random);
    std::printf("   Total number of sources: %zu\n", catalogue.sources.size());
    // Without sources no lists are written; buildBackground() tells its caller so by returning
    // false.
    if (!catalogue.sources.empty()) {
        writeText(par.files.psource_txtfile, pointSourceList(par, catalogue.sources));
        writeText(par.files.zsource_txtfile, redshiftList(catalogue.sources));
    }
    return catalogue;
}

void tellMissing(const char* name) {
    std::printf("   Contributions from %s are not yet supported.  Continuing...\n", name);
}

}  // namespace

bool buildBackground(Params& par, simulation::Random& random) {
    // Sets up the XSPEC library, which has to happen before any of its models is computed.
    FNINIT();
    const auto& [logns, gal, swcx, dgrb, grxe] = par.flags;
    const s_engrid& grid = par.engrid;
    std::vector<double> sum(grid.ebin_mid.size());
    // Has to come before the steps: the point sources and the galactic spectrum both read this
    // column from the parameters.
    par.obs.nhgal = galacticColumn(par.obs, par.debug);
    bool hasSources = false;
    if (logns)
        compute("point source", "point sources", [&] {
            // The catalogue lives no longer than this step, so what is needed later is taken out
            // here.
            const Catalogue catalogue = makePointSources(par, random);
            hasSources = !catalogue.sources.empty();
            addSpectrum(sum, catalogue.unresolved);
        });
    if (gal)
        compute("galactic", "galactic contributions",
                [&] { addSpectrum(sum, galacticSpectrum(par.obs, grid, par.flux, par.debug)); });
    if (swcx)
        compute("SWCX", "SWCX contributions", [&] {
            addSpectrum(sum, chargeExchangeSpectrum(par.obs, grid, par.flux, par.debug));
        });
    if (grxe) compute("GRXE", "GRXE contributions", [] { tellMissing("grxe"); });
    if (dgrb) compute("DGRB", "DGRB contributions", [] { tellMissing("dgrb"); });
    // Written even when no component was asked for; the spectrum is then zero.
    writeText(par.files.difspec_datfile, spectrumTable(grid, sum));
    writeText(par.files.difsource_txtfile, diffuseSourceList(par));
    writeTableModel(par.files.difspec_fitsfile, grid, sum);
    return hasSources;
}

}  // namespace mirvask
