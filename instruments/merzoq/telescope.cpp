/*
 * Handles the vignetting polynomials and the path codes of ray-traced photons. readqorvignetfile
 * picks one instrument's rows from a table shared by several, and qorvignetfactor evaluates them
 * at an angle and interpolates over the energy.
 */
#include "arithmetic/gridplace.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "tables.h"
#include "text/text.h"

using qorlog::fail;

namespace merzoq {
namespace {

double polynomial(const std::vector<double>& coefficients, double x) {
    double result = 0;
    // Horner's scheme, from the highest power down: {1, -0.02} at 10 gives -0.02, then -0.02 * 10
    // + 1 = 0.8. No coefficients give 0.
    for (auto coefficient = coefficients.rbegin(); coefficient != coefficients.rend();
         ++coefficient)
        result = result * x + *coefficient;
    return result;
}

}  // namespace

Curves readqorvignetfile(const std::string& file, const std::string& instrument) {
    const qorfits::OpenFile table(file);
    qorfits::selectTable(table);
    qorfits::convertColumns(table, {"ENERGY"}, "keV");
    const Curves all = readCurves(table, "ENERGY", "COEF");
    Curves own;
    std::string rowInstrument;
    // A second pass reads the instrument names; all.grid[i] belongs to table row i + 1, as FITS
    // counts rows from 1.
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "INSTRUME", rowInstrument);
    for (std::size_t i = 0; i < all.grid.size(); ++i) {
        qorfits::gotoRow(table, i + 1);
        qorfits::readRow(table);
        if (!text::isEqualNoCase(rowInstrument, instrument)) continue;
        own.grid.push_back(all.grid[i]);
        own.values.push_back(all.values[i]);
    }
    if (own.grid.empty()) fail(file + " has no vignetting for " + instrument);
    // The order is tested only now, because the energies start again with each instrument.
    checkGrid(own.grid, file + ", " + instrument, "ENERGY");
    return own;
}

double qorvignetfactor(const Curves& polynomials, double energy, double theta) {
    const gridplace::Place place = gridplace::placeIn(polynomials.grid, energy);
    const double atLow = polynomial(polynomials.values[place.low], theta);
    // With a single neighbouring row there is nothing to blend, and the second polynomial is
    // spared.
    if (place.low == place.high) return atLow;
    return place.between(atLow, polynomial(polynomials.values[place.high], theta));
}

bool ChkDblRefl(std::string_view pathcode) {
    // An interaction takes four digits: what happened (2 and 3 are reflections), where (06 primary
    // and 07 secondary foils), and on which face (2 is the front).
    int primary = 0, secondary = 0;
    // Steps by whole groups of four, so digits can't match across a border; fewer than four left
    // at the end are ignored.
    for (std::size_t start = 0; start + 4 <= pathcode.size(); start += 4) {
        const std::string_view interaction = pathcode.substr(start, 4);
        if (interaction[0] != '2' && interaction[0] != '3') continue;
        primary += interaction.substr(1) == "062";
        secondary += interaction.substr(1) == "072";
    }
    // Exactly one each, in either order: 2062 2072 1011 passes, 2062 2062 2072 has two primary
    // reflections and fails.
    return primary == 1 && secondary == 1;
}

}  // namespace merzoq
