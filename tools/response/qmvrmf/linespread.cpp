/*
 * Interpolates the tables' curves at the energies of the input bins, so that values can be looked
 * up by bin number afterwards. Widths come from the sigma table; the tail, continuum and escape
 * peaks come from the tau table as far as the matrix size calls for them. Results keep the order
 * of the energies given.
 */
#include "linespread.h"

#include "libqorlog_1.0/report.h"
#include "responsematrix/energytable.h"

using qorlog::debugLine;

namespace qmvrmf {
namespace {

using responsematrix::EnergyPlace;

void addWidths(const std::vector<double>& energies, const qmvrmf_sigma::DataType& table,
               LineSpread& spread) {
    spread.fwhm.resize(table.fwhm.size());
    qormath::IndexType hint = 0;
    for (const double energy : energies) {
        // One place in the grid serves the curves of all pairs, since they share table.energy.
        const EnergyPlace place(energy, table.energy, hint);
        debugLine(place.isOutside()
                      ? "Interpolation search of line spread function failed, extrapolating value"
                      : "Interpolation search of line spread function succeeded");
        for (size_t pair = 0; pair < table.fwhm.size(); ++pair)
            spread.fwhm[pair].push_back(place.in(table.fwhm[pair]));
    }
}

std::vector<double> valuesAt(const std::vector<double>& energies,
                             const std::vector<double>& tableEnergies,
                             const std::vector<double>& curve) {
    std::vector<double> values;
    qormath::IndexType hint = 0;
    for (const double energy : energies)
        values.push_back(EnergyPlace(energy, tableEnergies, hint).in(curve));
    return values;
}

}  // namespace

LineSpread findLineSpread(const std::vector<double>& energies,
                          const qmvrmf_sigma::DataType& sigmaTable,
                          const qmvrmf_tau::DataType& tauTable, MatrixSize size) {
    LineSpread spread;
    addWidths(energies, sigmaTable, spread);
    // A curve that isn't needed becomes zeros without a look at the table, which is empty for the
    // core alone and has no grid to search.
    const auto inTauTable = [&](bool isNeeded, const std::vector<double>& curve) {
        return isNeeded ? valuesAt(energies, tauTable.energy, curve)
                        : std::vector<double>(energies.size());
    };
    // The comparisons rely on the order of MatrixSize: withPeaks takes the tail and the peaks but
    // leaves fracElc at 0.
    spread.tau = inTauTable(size >= withTail, tauTable.tau);
    spread.fracTau = inTauTable(size >= withTail, tauTable.fracTau);
    spread.fracElc = inTauTable(size >= withContinuum, tauTable.fracElc);
    for (const std::vector<double>& curve : tauTable.fracPeak)
        spread.fracPeak.push_back(inTauTable(size >= withPeaks, curve));
    return spread;
}

}  // namespace qmvrmf
