/*
 * Sorts photons into square pixels and rings around a centre, and turns the energies of the rings
 * into encircled shares by a running sum.
 */
#include "focalimage.h"

#include <algorithm>
#include <cmath>
#include <numeric>

FocalImage::FocalImage(long numRadii, double step, bool hasPixels)
    : numRadii_(numRadii),
      step_(step),
      pixels_(hasPixels ? width() * width() : 0),
      energies_(numRadii) {
    for (long i = 0; i < numRadii; ++i) radii_.push_back(i * step);
}

void FocalImage::add(double x, double y, double energy) {
    totalEnergy_ += energy;
    // Rounded down, so that nothing from outside falls into the first column.
    const double column = std::floor(x / step_ + 0.5 * width());
    const double row = std::floor(y / step_ + 0.5 * width());
    if (!pixels_.empty() && 0 <= column && column < width() && 0 <= row && row < width()) {
        ++pixels_[long(row) * width() + long(column)];
        ++photonsInImage_;
    }
    // A distance equal to a radius counts as within it: with a step of 1, 1.5 goes to index 2.
    // Farther photons still count in totalEnergy_.
    const auto radius = std::lower_bound(radii_.begin(), radii_.end(), std::hypot(x, y));
    if (radius == radii_.end()) return;
    energies_[radius - radii_.begin()] += energy;
    ++photonsWithinRadii_;
}

void FocalImage::reset() {
    std::fill(pixels_.begin(), pixels_.end(), 0);
    std::fill(energies_.begin(), energies_.end(), 0);
    totalEnergy_ = 0;
    photonsInImage_ = photonsWithinRadii_ = 0;
}

model::vector1Ddbl FocalImage::encircledEnergy() const {
    model::vector1Ddbl shares(energies_.size());
    std::partial_sum(energies_.begin(), energies_.end(), shares.begin());
    if (totalEnergy_ > 0)
        for (double& share : shares) share /= totalEnergy_;
    return shares;
}
