/*
 * Gives the transmission of a gas column as exp(-column * cross-section), with one cross-section
 * for the middle of each bin. The energy is first shifted into the frame of the gas, then
 * crossSection finds its row in the table and evaluates that row's polynomial.
 */
#include <algorithm>
#include <cmath>

#include "qxmodels/modelfunctions.h"

namespace {

// Morrison & McCammon 1983, ApJ 270, 119: the cross-section for each hydrogen atom is
// (c0 + c1 E + c2 E^2) / E^3, in 1e-24 cm2 with E in keV.
struct Range {
    // Inclusive upper end in keV; lower_bound needs the rows in ascending order of it.
    double upTo;
    double c0, c1, c2;
};
constexpr Range ranges[] = {
    {0.100, 17.3, 608.1, -2150},  {0.284, 34.6, 267.9, -476.1}, {0.400, 78.1, 18.8, 4.3},
    {0.532, 71.4, 66.8, -51.4},   {0.707, 95.5, 145.8, -61.1},  {0.867, 308.9, -380.6, 294.0},
    {1.303, 120.6, 169.3, -47.7}, {1.840, 141.3, 146.8, -31.5}, {2.471, 202.7, 104.7, -17.0},
    {3.210, 342.7, 18.7, 0},      {4.038, 352.2, 18.7, 0},      {7.111, 433.9, -2.4, 0.75},
    {8.331, 629.0, 30.9, 0},      {10.000, 701.2, 25.2, 0},
};
constexpr double columnUnit = 1e22 * 1e-24;

double crossSection(double energy) {
    const Range* range = std::ranges::lower_bound(ranges, energy, {}, &Range::upTo);
    // Above 10 keV no row matches, and the last one is used.
    if (range == std::end(ranges)) --range;
    return (range->c0 + energy * (range->c1 + energy * range->c2)) / (energy * energy * energy);
}

}  // namespace

void photoAbsorption(const RealArray& energy, const RealArray& params, int, RealArray& flux,
                     RealArray& fluxError, const std::string&) {
    fluxError.resize(0);
    flux.resize(energy.size() - 1);
    for (size_t bin = 0; bin < flux.size(); ++bin) {
        // At redshift 1, a bin around 1 keV is absorbed as at 2 keV.
        const double middle = (energy[bin] + energy[bin + 1]) / 2 * (1 + params[1]);
        flux[bin] = std::exp(-params[0] * columnUnit * crossSection(middle));
    }
}
