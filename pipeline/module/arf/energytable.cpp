/*
 * Integrates a piecewise linear table exactly over an energy bin, segment by segment, and divides
 * by the bin's full width, so that parts beyond the table count as 0.
 */
#include "energytable.h"

#include <algorithm>

using arf::EnergyTable;

double EnergyTable::average(double low, double high) const {
    if (!(low < high)) return 0;
    double integral = 0;
    for (std::size_t k = 0; k + 1 < energies.size(); ++k) {
        const double from = std::max(low, energies[k]), to = std::min(high, energies[k + 1]);
        // This also skips a step, where two points share an energy and the slope would divide by
        // zero.
        if (!(from < to)) continue;
        const double slope = (values[k + 1] - values[k]) / (energies[k + 1] - energies[k]);
        integral += (to - from) * (values[k] + slope * ((from + to) / 2 - energies[k]));
    }
    return integral / (high - low);
}
