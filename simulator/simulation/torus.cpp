/*
 * Loads template spectra of a torus and gives the photons of one, or of a part of it, on an
 * observer's grid. loadTorus reads the axes, then the energies, then the spectra, because the axes
 * tell how many spectra there must be and the energies how long each is. torusShape picks a
 * template by number, has emitted take it apart in its own frame, and spreads the result over the
 * grid from redshifted edges. Read errors gather in the file's status until a check turns them
 * into a Failure.
 */
#include "torus.h"

#include <algorithm>
#include <cmath>

#include "failure.h"
#include "libzwutils_2.7/inputfile.h"
#include "numerics.h"
#include "spectralmodel.h"
#include "startup.h"

namespace simulation {
namespace {

int columnNamed(zwutils::InputFile& file, const char* name) {
    const int column = fitscalls::findColumn(file.handle, name);
    // A missing column becomes an error of its own, but never replaces an earlier one.
    if (file.status == 0 && column == 0) file.status = COL_NOT_FOUND;
    return column;
}

/// The first values of a cell.
std::vector<double> readCell(zwutils::InputFile& file, int column, long row, long long count) {
    return fitscalls::readCell<double>(file.handle, column, row, count, 0, &file.status);
}

void readGrid(zwutils::InputFile& file, TorusGrid& grid) {
    fitscalls::moveToTable(file.handle, "PARAMETERS", &file.status);
    const int counts = columnNamed(file, "NUMBVALS"), values = columnNamed(file, "VALUE");
    long row = 0;
    // The order of the axes is that of the table's rows. emitted relies on the same order when it
    // takes a template's number apart.
    for (auto* axis : {&grid.nh_values, &grid.gamma_values, &grid.tor_values, &grid.view_values}) {
        const std::vector<double> count = readCell(file, counts, ++row, 1);
        // count[0] is used only after a read without error, since the cell may have no value
        // otherwise.
        if (file.status == 0) *axis = readCell(file, values, row, static_cast<long long>(count[0]));
    }
}

std::vector<double> readEdges(zwutils::InputFile& file) {
    fitscalls::moveToTable(file.handle, "ENERGIES", &file.status);
    fitscalls::convertColumns(file.handle, {"ENERG_LO", "ENERG_HI"}, "keV");
    std::vector<double> edges =
        fitscalls::readColumn<double>(file.handle, "ENERG_LO", 0, &file.status);
    const std::vector<double> upper =
        fitscalls::readColumn<double>(file.handle, "ENERG_HI", 0, &file.status);
    // Bins are taken to adjoin, so the lower edges and the last upper one suffice: 1 to 2 and 2 to
    // 4 give 1, 2, 4.
    if (!upper.empty()) edges.push_back(upper.back());
    return edges;
}

void readSpectra(zwutils::InputFile& file, const TorusGrid& grid, TorusSpectra& templates) {
    fitscalls::moveToTable(file.handle, "SPECTRA", &file.status);
    const auto count = static_cast<long>(grid.nh_values.size() * grid.gamma_values.size() *
                                         grid.tor_values.size() * grid.view_values.size());
    // An axis without values makes the product 0, which is refused even if the table is empty too.
    if (countRows(file) != count || count == 0)
        throw Failure(
            -1, "ERROR: Torus SPECTRA extension must have same number of rows as num_spec!\n");
    for (long row = 1; row <= count; ++row) {
        // A spectrum has one value fewer than there are edges. It is appended, so the number of a
        // template is its row less 1 only if the list was empty before.
        templates.spectra.push_back(readCell(file, 2, row, std::ssize(templates.edges) - 1));
        if (file.status)
            throw Failure(-1, formatted("ERROR: could not read torus spectra at row %ld!\n", row));
    }
}

double centre(const std::vector<double>& edges, std::size_t bin) {
    return (edges[bin] + edges[bin + 1]) / 2;
}

/// E^-index in the template's bins.
std::vector<double> incidentPhotons(const std::vector<double>& edges, double index) {
    std::vector<double> photons(edges.size() - 1);
    for (std::size_t bin = 0; bin < photons.size(); ++bin)
        photons[bin] = (edges[bin + 1] - edges[bin]) * std::pow(centre(edges, bin), -index);
    return photons;
}

/// In the nucleus's own frame.
std::vector<double> emitted(TorusKind kind, const TorusGrid& grid, const TorusSpectra& templates,
                            std::size_t number) {
    std::vector<double> photons = templates.spectra[number];
    if (kind == TorusKind::whole) return photons;
    // The view varies fastest in the numbering, then tor, gamma and nh. Dropping the first two
    // leaves gamma plus nh times the number of gammas. With two values on each axis, number 12
    // gives place 3, so the second gamma and the second nh.
    const std::size_t place = number / grid.tor_values.size() / grid.view_values.size();
    const std::size_t indices = grid.gamma_values.size();
    const std::vector<double> incident =
        incidentPhotons(templates.edges, grid.gamma_values[place % indices]);
    // A template includes the incident photons; what remains is the part that thick returns.
    for (std::size_t bin = 0; bin < photons.size(); ++bin) photons[bin] -= incident[bin];
    if (kind == TorusKind::thick) return photons;
    std::vector<double> transmitted = incident;
    // The grid has columns in columnUnit while absorb expects cm^-2. The redshift is 0 because the
    // edges are still those of the nucleus's frame.
    absorb(transmitted, grid.nh_values[place / indices] * columnUnit, 0, templates.edges);
    constexpr double reflectedShare = 0.37;
    // photons still holds the template less the incident part here, and a fixed share of it joins
    // what the gas lets through.
    for (std::size_t bin = 0; bin < photons.size(); ++bin)
        photons[bin] = transmitted[bin] + reflectedShare * photons[bin];
    return photons;
}

}  // namespace

void loadTorus(TorusGrid& grid, TorusSpectra& templates) {
    const std::string path = expand_env_path("$ZOVTAQ/refdata/torus1006.fits");
    zwutils::InputFile file(path);
    if (file.status) throw Failure(-1, "   ERROR: Could not open fits file " + path + ".\n");
    readGrid(file, grid);
    templates.edges = readEdges(file);
    // Also catches errors left by readGrid. The edges must ascend for the later interpolation, and
    // fewer than two make no bin.
    if (file.status || templates.edges.size() < 2 || !std::ranges::is_sorted(templates.edges))
        throw Failure(file.status ? file.status : -1,
                      "ERROR: could not read the axes and energies of " + path + "\n");
    readSpectra(file, grid, templates);
}

std::vector<double> torusShape(TorusKind kind, const TorusGrid& grid, const TorusSpectra& templates,
                               double number, double redshift, std::span<const double> gridEdges) {
    // Written as a negation so that NaN fails too. The conversion to an index below needs a number
    // in range and drops its fraction.
    if (!(number >= 0 && number < static_cast<double>(templates.spectra.size())))
        throw Failure(-1, formatted("ERROR: there is no torus template %f\n", number));
    std::vector<double> observedEdges = templates.edges;
    // Only the edges move, and each bin keeps its photons: at redshift 1, an edge at 4 keV is seen
    // at 2 keV.
    for (double& edge : observedEdges) edge /= 1 + redshift;
    return spec_interp(observedEdges,
                       emitted(kind, grid, templates, static_cast<std::size_t>(number)), gridEdges);
}

}  // namespace simulation
