#pragma once

#include "model/vectors.h"

/// Where the photons of one source position fall, as an image and by distance from its centre.
class FocalImage {
public:
    /// numRadii distances from 0 on, and as many pixels on each side of the central one; a step is
    /// both the distance between radii and the size of a pixel. Without pixels there is no image.
    FocalImage(long numRadii, double step, bool hasPixels = true);

    /// x and y are counted from the centre.
    void add(double x, double y, double energy);
    void reset();

    long width() const { return 2 * numRadii_ + 1; }
    double step() const { return step_; }
    const model::vector1Ddbl& radii() const { return radii_; }
    const model::vector1Ddbl& pixels() const { return pixels_; }  ///< row after row, x along them
    long photonsInImage() const { return photonsInImage_; }
    long photonsWithinRadii() const { return photonsWithinRadii_; }
    /// The share of the energy within each radius, of all that was added.
    model::vector1Ddbl encircledEnergy() const;

private:
    const long numRadii_;
    const double step_;
    model::vector1Ddbl radii_, pixels_;
    model::vector1Ddbl energies_;  ///< between each radius and the one before it
    double totalEnergy_ = 0;
    long photonsInImage_ = 0, photonsWithinRadii_ = 0;
};
