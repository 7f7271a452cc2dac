/*
 * Looks values up in ascending tables and carries spectra between energy grids. interp_loglog
 * finds its interval with find_bin, and spec_interp applies it to a running sum of photons.
 * scaleToFlux divides by what band_sum finds. The spectrum given to BandGrid::cut must lie on that
 * grid's own edges.
 */
#include "numerics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

double gammln(double x) { return std::lgamma(x); }

namespace simulation {
namespace {

/// Adds bins up to an energy, unless it's already reached. They are narrow in units of theirs.
void extend(std::vector<double>& edges, double end) {
    // Largest step in the logarithm of energy, about 1%. From 1 to 2 keV, ln 2 / 0.01 = 69.3
    // rounds up to 70 bins.
    constexpr double widest = 0.01;
    const double start = edges.back(), count = std::ceil(std::log(end / start) / widest);
    for (double step = 1; step < count; ++step)
        edges.push_back(start * std::pow(end / start, step / count));
    // The end is stored itself rather than computed, so that it carries no rounding error.
    if (end > start) edges.push_back(end);
}

}  // namespace

std::size_t find_bin(std::span<const double> table, double x) {
    const std::size_t place = std::ranges::lower_bound(table, x) - table.begin();
    // An empty table would wrap size() - 1 round, hence the rule of at least one point.
    return std::min(place, table.size() - 1);
}

double interp_loglog(std::span<const double> x, std::span<const double> y, double t) {
    if (!(t > x.front())) return y.front();  // also for NaN
    if (t >= x.back()) return y.back();
    // t lies strictly between the ends here, so high is at least 1 and low can't wrap.
    const std::size_t high = find_bin(x, t), low = high - 1;
    if (x[low] > 0 && y[low] > 0 && y[high] > 0)
        return y[low] *
               std::pow(y[high] / y[low], std::log(t / x[low]) / std::log(x[high] / x[low]));
    return std::lerp(y[low], y[high], (t - x[low]) / (x[high] - x[low]));
}

double band_sum(std::span<const double> edges, std::span<const double> photons, const Band& band) {
    double sum = 0;
    for (std::size_t bin = 0; bin < photons.size(); ++bin) {
        const double low = edges[bin], high = edges[bin + 1];
        const double inside = std::min(high, band.high) - std::max(low, band.low);
        // Without overlap the difference is 0 or negative. A bin from 1.5 to 2.5 with 10 photons
        // gives a band from 2 to 3 half of 2 * 10.
        if (inside > 0) sum += (low + high) / 2 * photons[bin] * (inside / (high - low));
    }
    return sum;
}

void scaleToFlux(std::span<double> photons, std::span<const double> edges, const Band& band,
                 double flux) {
    const double found = ergPerKev * band_sum(edges, photons, band);
    for (double& bin : photons) bin = found > 0 ? bin * (flux / found) : 0;
}

BandGrid::BandGrid(std::span<const double> runEdges, const Band& band)
    : count_(runEdges.size() - 1) {
    if (band.low > 0 && band.low < runEdges.front()) {
        edges_.push_back(band.low);
        extend(edges_, runEdges.front());
        // extend ended on the run's first edge, which the insertion below brings again; keeping
        // both would make a bin of no width.
        edges_.pop_back();
    }
    first_ = edges_.size();
    edges_.insert(edges_.end(), runEdges.begin(), runEdges.end());
    if (std::isfinite(band.high)) extend(edges_, band.high);
}

std::vector<double> BandGrid::cut(std::span<const double> photons) const {
    const auto own = photons.subspan(first_, count_);
    return {own.begin(), own.end()};
}

std::vector<double> spec_interp(std::span<const double> tableEdges, std::span<const double> photons,
                                std::span<const double> gridEdges) {
    std::vector<double> below(photons.size() + 1);
    // below[i] counts the photons under edge i, so it has a value for each edge and starts with 0.
    std::partial_sum(photons.begin(), photons.end(), below.begin() + 1);
    std::vector<double> spectrum(gridEdges.size() - 1);
    double atLow = interp_loglog(tableEdges, below, gridEdges[0]);
    for (std::size_t bin = 0; bin < spectrum.size(); ++bin) {
        const double atHigh = interp_loglog(tableEdges, below, gridEdges[bin + 1]);
        // The sum is constant beyond the table, so bins outside it get 0 and no photon is counted
        // twice.
        spectrum[bin] = atHigh - atLow;
        atLow = atHigh;
    }
    return spectrum;
}

}  // namespace simulation
