/// Where the photons of sources come from that aren't points.
#pragma once

#include <string>
#include <vector>

#include "simulation/random.h"
#include "skyprojection.h"
#include "sources.h"

namespace tarnelc {

/// A random offset from the source's centre, in arcmin. Behind the model's number a row holds
/// - gaussianDisc: two standard deviations, then the cosine and sine of the first one's direction
/// - powerLawDisc: index, rmin, rmax, rmin / rmax
/// - ellipse: minor axis over major one, the direction's cosine and sine, rmin^2, rmax^2 - rmin^2
/// - betaModel: 1 / (1.5 - 3 beta), or 0 for a logarithm; the core's radius, minor axis over major
///   one, the direction's cosine and sine, and the photons' growth up to rmin and rmax
/// - flatDisc: rmin^2, rmax^2 - rmin^2
plane::Vector sample_extended_offsets(const SpatialRow& row, simulation::Random& random);

/// An image as a source. Its pixels count column by column.
struct SourceImage {
    SkyGrid grid;  ///< for listings
    SkyProjection projection;
    long firstColumn = 1, firstRow = 1, rows = 0;
    std::vector<double> cumulative = {};  ///< the share of photons up to each pixel
};

SkyDirection sample_image_position(const SourceImage& image, simulation::Random& random);

/// Reads the pixels from xmin, xmax, ymin and ymax in a row of the model imageSource; all of them
/// when none is above 0. The name may end in the number of an HDU in brackets, from 1. Throws a
/// Failure.
SourceImage process_image(const std::string& name, const SpatialRow& row, bool debug);

}  // namespace tarnelc
