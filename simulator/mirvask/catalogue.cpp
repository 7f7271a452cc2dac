/*
 * Draws the point sources of a field and gives them fluxes, positions, spectra and redshifts.
 * drawPointSources() leads: it draws two populations, joins them in one list with the first in
 * front, and passes the part that needs spectra to SpectralAssignment. That picks a column and a
 * parameter from bins with shares, and turns them into an absorbed power law or the number of a
 * torus template. One random generator serves all steps, so a seed repeats a catalogue only while
 * the order of the draws stays the same.
 */
#include "catalogue.h"

#include <cmath>
#include <cstdio>
#include <numbers>

#include "arithmetic/gridplace.h"

using gridplace::nearestIn;
using simulation::Random;

namespace mirvask {
namespace {

// Seen from any direction alike, in degrees from the torus's axis.
double drawViewingAngle(Random& random) {
    // Equal parts of a sphere have equal ranges of the cosine, so the cosine is drawn, not the
    // angle. A draw of 0.25 gives a cosine of -0.5 and 120 degrees, which is folded to 60 because
    // both sides of the torus look alike.
    const double angle = std::acos(2 * random.uniform() - 1) * 180 / std::numbers::pi;
    return angle > 90 ? 180 - angle : angle;
}

// Gives the sources of the first population their spectra and redshifts.
class SpectralAssignment {
public:
    // Keeps references to the parameters, the grid and the generator, so it must not outlive them.
    SpectralAssignment(const Params& par, const TorusTemplates& templates, Random& random)
        : logNS_(par.logNS), nhgal_(par.obs.nhgal), grid_(templates.grid), random_(random) {}

    // All columns are drawn before the first parameter, and those before the redshifts.
    void assign(std::span<PointSource> sources) {
        // The user's own model needs none of this: no numbers are drawn, columns and redshifts
        // stay 0, and the grid may be empty.
        if (logNS_.spectype1 == oneModel) return;
        std::vector<double> columns(sources.size()), parameters(sources.size());
        const SharedBins columnTable = columnBins(logNS_), parameterTable = parameterBins(logNS_);
        for (double& column : columns) column = columnTable.draw(random_);
        for (double& parameter : parameters) parameter = parameterTable.draw(random_);
        for (std::size_t i = 0; i < sources.size(); ++i) {
            sources[i].nh = nhgal_;
            logNS_.spectype1 == throughTorus ? seeTorus(sources[i], columns[i], parameters[i])
                                             : hide(sources[i], columns[i], parameters[i]);
        }
        // A loop of its own, because seeTorus() draws a viewing angle for each source above.
        // Joining the loops would mix those draws with the redshifts.
        for (PointSource& source : sources) source.zsrc = drawRedshift(random_);
    }

private:
    // From a logarithm in cm^-2 to the templates' unit of 1e22: 24 becomes 100.
    static double column22(double logColumn) { return std::pow(10, logColumn - 22); }

    void seeTorus(PointSource& source, double logColumn, double opening) {
        source.spec_type = PointSource::torus;
        source.spec_par = static_cast<double>(torusIndex(
            grid_, torusPhotonIndex, column22(logColumn), opening, drawViewingAngle(random_)));
    }

    void hide(PointSource& source, double logColumn, double photonIndex) const {
        // A logarithm of 23.5 gives an absorbed power law behind 3.2e23 atoms per cm2, 24.5 a mild
        // torus and 25.5 a thick one. For the last two nhsrc stays 0, as the column goes into the
        // choice of the template.
        if (logColumn < thickColumn) {
            source.spec_type = PointSource::absorbedPowerLaw;
            source.spec_par = photonIndex;
            source.nhsrc = std::pow(10, logColumn);
            return;
        }
        source.spec_type =
            logColumn < opaqueColumn ? PointSource::mildTorus : PointSource::thickTorus;
        source.spec_par = static_cast<double>(torusIndex(grid_, photonIndex, column22(logColumn),
                                                         reflectorOpening, reflectorViewing));
    }

    const s_logNS& logNS_;
    const double nhgal_;
    const simulation::TorusGrid& grid_;
    Random& random_;
};

void append(std::vector<PointSource>& sources, const Population& population,
            const std::vector<Position>& positions, PointSource::Type type) {
    // Positions and fluxes belong together by their index, so there must be a flux for each
    // position.
    for (std::size_t i = 0; i < positions.size(); ++i) {
        PointSource& source = sources.emplace_back();
        source.ra = positions[i].ra;
        source.dec = positions[i].dec;
        source.spec_type = type;
        source.flux_par = population.fluxes[i];
    }
}

}  // namespace

TorusTemplates loadTemplates() {
    std::puts("   Populating torus structs...");
    TorusTemplates templates;
    loadTorus(templates.grid, templates.spectra);
    std::printf("      Number of energies: %zu\n   ...done populating torus structs.\n",
                templates.spectra.edges.size() - 1);
    return templates;
}

std::size_t torusIndex(const simulation::TorusGrid& grid, double photonIndex, double column,
                       double opening, double viewing) {
    std::vector<double> logColumns;
    // Columns span decades, so the nearest is sought by logarithm: between 10 and 30, a column of
    // 18 goes to 30. This needs columns above 0.
    for (const double known : grid.nh_values) logColumns.push_back(std::log10(known));
    std::size_t number = nearestIn(logColumns, std::log10(column));
    // Counts like digits, with the viewing angle running fastest, in the order in which the
    // templates are stored. With 5 indices, 7 openings and 7 viewing angles, the places 8, 1, 3, 4
    // give ((8 * 5 + 1) * 7 + 3) * 7 + 4 = 2034.
    number = number * grid.gamma_values.size() + nearestIn(grid.gamma_values, photonIndex);
    number = number * grid.tor_values.size() + nearestIn(grid.tor_values, opening);
    return number * grid.view_values.size() + nearestIn(grid.view_values, viewing);
}

double SharedBins::draw(Random& random) const {
    const double u = random.uniform();
    std::size_t bin = 0;
    // Walks up the summed shares until they reach u: with 0.2, 0.5, 0.3 and u = 0.6 it stops in
    // the second bin. The last bin takes the rest if the shares add up to slightly less than 1.
    for (double sum = shares[0]; sum < u && bin + 1 < shares.size(); sum += shares[bin]) ++bin;
    return std::lerp(edges[bin], edges[bin + 1], random.uniform());
}

SharedBins columnBins(const s_logNS& logNS) {
    // Seven edges need six shares.
    return {{20, 21, 22, 23, 24, 25, 26}, {logNS.fabs.begin(), logNS.fabs.end()}};
}

SharedBins parameterBins(const s_logNS& logNS) {
    const std::vector<double> shares(logNS.fpar.begin(), logNS.fpar.end());
    // The same five shares are read as opening angles or photon indices, depending on the model.
    // The first bin of angles is twice as wide as the others.
    if (logNS.spectype1 == throughTorus) return {{0, 30, 45, 60, 75, 90}, shares};
    return {{1.5, 1.7, 1.9, 2.1, 2.3, 2.5}, shares};
}

Catalogue drawPointSources(const Params& par, Random& random) {
    // The second population is drawn before the first, but placed after it. Swapping these calls
    // would change the catalogue of a given seed.
    const Population second = drawPowerLaw(par.logNS, par.obs, random);
    const Population first = drawBrokenPowerLaw(par.logNS, par.obs, random);
    const auto firstPositions = scatterPositions(first.fluxes.size(), par.obs, random);
    const auto secondPositions = scatterPositions(second.fluxes.size(), par.obs, random);
    Catalogue catalogue;
    append(catalogue.sources, first, firstPositions, PointSource::firstModel);
    append(catalogue.sources, second, secondPositions,
           par.logNS.samespec ? PointSource::firstModel : PointSource::secondModel);
    if (par.logNS.samespec) std::puts("   samespec = 1, merging catalogs.");
    if (catalogue.sources.empty()) std::puts("   There are no sources above flux sensitivity.");

    const TorusTemplates templates =
        par.logNS.spectype1 == oneModel ? TorusTemplates() : loadTemplates();
    // Relies on the first population being in front. With samespec the second one gets spectra
    // too; otherwise its sources keep the type secondModel.
    SpectralAssignment(par, templates, random)
        .assign(std::span(catalogue.sources)
                    .first(par.logNS.samespec ? catalogue.sources.size() : first.fluxes.size()));
    catalogue.unresolved = unresolvedSpectrum(par, first.unresolved, second.unresolved, templates);
    return catalogue;
}

}  // namespace mirvask
