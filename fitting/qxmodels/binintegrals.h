#pragma once

#include "qxmodels/modelfunctions.h"

namespace qxmodels {

/// The integral from low to high by Simpson's rule, with the density at both ends. A density may
/// have no value at 0, so there its middle stands for all.
template <typename Density>
double integral(const Density& density, double low, double atLow, double high, double atHigh) {
    const double middle = density((low + high) / 2);
    return (high - low) * (low > 0 ? (atLow + 4 * middle + atHigh) / 6 : middle);
}

/// The integral over each bin.
template <typename Density>
RealArray binIntegrals(const RealArray& energy, const Density& density) {
    RealArray integrals(energy.size() - 1);
    double atLow = energy[0] > 0 ? density(energy[0]) : 0;
    for (size_t bin = 0; bin < integrals.size(); ++bin) {
        const double atHigh = density(energy[bin + 1]);
        integrals[bin] = integral(density, energy[bin], atLow, energy[bin + 1], atHigh);
        atLow = atHigh;
    }
    return integrals;
}

}  // namespace qxmodels
