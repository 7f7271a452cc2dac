/*
 * Looks energies up in an ascending grid and interpolates curves that are given on it.
 * checkEnergies holds the conditions that a grid has to meet. EnergyPlace finds the interval once,
 * when it is made, and each curve read through it then uses that same interval.
 */
#include "energytable.h"

#include <algorithm>
#include <functional>

#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace responsematrix {
namespace {

/// For qormath, which only reads its tables.
double* data(const std::vector<double>& values) { return const_cast<double*>(values.data()); }

}  // namespace

void checkEnergies(const std::vector<double>& energies, const std::string& where) {
    const auto ascends = [](double energy, double next) { return energy < next; };
    // Searches for the first pair that does not ascend, so equal neighbours and NaN fail too.
    if (energies.size() < 2 ||
        std::ranges::adjacent_find(energies, std::not_fn(ascends)) != energies.end())
        fail("There should be two energies or more in " + where + ", in ascending order");
}

double readRange(qorfits::FilePtr table, const std::string& key) {
    const double range = qorfits::getKeyValDbl(table, key);
    // Negated so that NaN fails as well; 0 is allowed.
    if (!(range >= 0)) fail(key + " of " + qorfits::fileName(table) + " should not be negative");
    return 0.001 * range;
}

// Keeps a reference to energies, so the grid must outlive this object.
EnergyPlace::EnergyPlace(double energy, const std::vector<double>& energies,
                         qormath::IndexType& hint)
    : energy_(energy), energies_(energies) {
    interval_ = hint = qormath::search(energy, data(energies), energies.size(), isOutside_, hint);
}

// The curve needs one value for each energy of the grid, as its size is not checked.
double EnergyPlace::in(const std::vector<double>& curve) const {
    return qormath::interpolate(energy_, data(energies_), data(curve), energies_.size(),
                                qormath::TWOPOINT, interval_);
}

}  // namespace responsematrix
