/// Maps of the whole sky in pixels of equal angles, from right ascension 0 and the south pole on.
#pragma once

#include <string>

#include "simulation/pixels.h"

namespace mirvask {

struct SkyMap : simulation::Pixels {
    /// Directions are degrees.
    double at(double ra, double dec) const;
    /// The mean of the pixel and its neighbours up to a distance in pixels, as far as there are
    /// any.
    double boxMean(double ra, double dec, long distance) const;

private:
    long column(double ra) const;
    long row(double dec) const;
};

/// Reads the primary image of a file of $ZOVTAQ/refdata. Throws a Failure.
SkyMap readImage(const std::string& name, bool verbose);

}  // namespace mirvask
