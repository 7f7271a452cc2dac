/*
 * Finds the share of photons that passes at an off-axis place and energy, and decides at random
 * whether one is rejected. Images and table columns are picked by the nearest energy, without
 * interpolation between energies; the table is then interpolated in angle, while an image gives
 * the value of the pixel hit.
 */
#include "vignetting.h"

#include <algorithm>
#include <cmath>

#include "simulation/numerics.h"

namespace tarnelc {
namespace {

// Of two equally near energies the first wins. The list mustn't be empty, since the result serves
// as an index.
std::size_t nearest(const std::vector<double>& energies, double energy) {
    const auto distance = [&](double other) { return std::abs(other - energy); };
    return std::ranges::min_element(energies, {}, distance) - energies.begin();
}

/// Nothing comes through beyond the image.
double pixelAt(const Pixels& pixels, const SkyGrid& grid, double x, double y) {
    const double column =
        std::floor((x - grid.reference.ra) / grid.pixelSize.x + grid.referencePixel.x + 0.5);
    const double row =
        std::floor((y - grid.reference.dec) / grid.pixelSize.y + grid.referencePixel.y + 0.5);
    // Written as a negation so that a NaN also gives 0 and doesn't reach the cast to an index.
    if (!(column >= 1 && column <= static_cast<double>(pixels.nx) && row >= 1 &&
          row <= static_cast<double>(pixels.ny)))
        return 0;
    return pixels
        .values[static_cast<std::size_t>((row - 1) * static_cast<double>(pixels.nx) + column - 1)];
}

}  // namespace

double transmission(const s_vig& vignetting, double plateScale, plane::Vector offAxis,
                    double energy) {
    if (vignetting.vigtype == imageVignetting) {
        // The plate scale is in degrees per length: 0.5 gives 30 arcmin per length, so 15 arcmin
        // off axis is 0.5 in the grid.
        const double arcminPerLength = 60 * plateScale;
        return pixelAt(vignetting.vig_images[nearest(vignetting.vig_energies, energy)],
                       vignetting.grid, offAxis.x / arcminPerLength, offAxis.y / arcminPerLength);
    }
    const Profiles& table = vignetting.table;
    return simulation::interp_loglog(table.axis, table.columns[nearest(table.energies, energy)],
                                     std::hypot(offAxis.x, offAxis.y));
}

bool reject_by_vignetting(const s_vig& vignetting, double plateScale, plane::Vector offAxis,
                          double energy, simulation::Random& random) {
    // A share of 0.8 rejects when the random number is below 0.2.
    return random.uniform() < 1 - transmission(vignetting, plateScale, offAxis, energy);
}

}  // namespace tarnelc
