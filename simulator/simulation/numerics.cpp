#include "numerics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

double gammln(double x) { return std::lgamma(x); }

namespace simulation {

std::size_t find_bin(std::span<const double> table, double x) {
    const std::size_t place = std::ranges::lower_bound(table, x) - table.begin();
    return std::min(place, table.size() - 1);
}

double interp_loglog(std::span<const double> x, std::span<const double> y, double t) {
    if (!(t > x.front())) return y.front();  // also for NaN
    if (t >= x.back()) return y.back();
    const std::size_t high = find_bin(x, t), low = high - 1;
    if (x[low] > 0 && y[low] > 0 && y[high] > 0)
        return y[low] *
               std::pow(y[high] / y[low], std::log(t / x[low]) / std::log(x[high] / x[low]));
    return std::lerp(y[low], y[high], (t - x[low]) / (x[high] - x[low]));
}

double band_sum(std::span<const double> centres, std::span<const double> photons, double low,
                double high) {
    const auto place = [&](double energy) {
        return std::ranges::lower_bound(centres, energy) - centres.begin();
    };
    const auto size = static_cast<std::ptrdiff_t>(centres.size());
    const auto begin = place(low), end = high >= centres.back() ? size : place(high);
    if (begin >= end) return 0;
    return std::inner_product(centres.begin() + begin, centres.begin() + end,
                              photons.begin() + begin, 0.0);
}

void scaleToFlux(std::span<double> photons, std::span<const double> centres, double low,
                 double high, double flux) {
    const double found = ergPerKev * band_sum(centres, photons, low, high);
    for (double& bin : photons) bin = found > 0 ? bin * (flux / found) : 0;
}

std::vector<double> spec_interp(std::span<const double> tableEdges, std::span<const double> photons,
                                std::span<const double> gridEdges) {
    std::vector<double> below(photons.size() + 1);
    std::partial_sum(photons.begin(), photons.end(), below.begin() + 1);
    std::vector<double> spectrum(gridEdges.size() - 1);
    double atLow = interp_loglog(tableEdges, below, gridEdges[0]);
    for (std::size_t bin = 0; bin < spectrum.size(); ++bin) {
        const double atHigh = interp_loglog(tableEdges, below, gridEdges[bin + 1]);
        spectrum[bin] = atHigh - atLow;
        atLow = atHigh;
    }
    return spectrum;
}

}  // namespace simulation
