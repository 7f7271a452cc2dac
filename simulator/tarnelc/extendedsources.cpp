/*
 * Turns random numbers into places where the photons of sources with a shape arise.
 * sample_extended_offsets picks a sampler by the row's model and returns an offset from the
 * source's centre, while images go through sample_image_position, which returns a direction on the
 * sky. The samplers invert the share of photons within a radius, relying on values that the row
 * already holds in the form they need.
 */
#include "extendedsources.h"

#include <algorithm>
#include <cmath>

#include "simulation/numerics.h"

using plane::Vector;
using simulation::fullTurn;
using simulation::Random;

namespace tarnelc {
namespace {

Vector towards(double angle, double radius) {
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

Vector sampleGauss(const SpatialRow& row, Random& random) {
    const double major = row[1], minor = row[2], cosine = row[3], sine = row[4];
    const double along = major * random.gaussian();
    return plane::Turn{cosine, sine}({along, minor * random.gaussian()});
}

/// Brightness falls as radius^-index.
double powerLawRadius(const SpatialRow& row, double share) {
    const double index = row[1], rmax = row[3], rminShare = row[4];
    if (index >= 2 && rminShare == 0) return 0;  // an endless peak in the centre
    // The formula below would divide by 2 - index = 0. Here the radius runs from rmin at share 0
    // to rmax at share 1, evenly in its logarithm.
    if (index == 2) return rmax * std::pow(rminShare, 1 - share);
    constexpr double smallestHole = 0.05;
    const double hole = index < 2 ? std::max(rminShare, smallestHole) : rminShare;
    const double inner = std::pow(hole, 2 - index);
    // The share of photons within a radius grows as radius^(2 - index). With index 1 and a hole of
    // 0.2, a share of 0.5 gives 0.5 * 0.8 + 0.2 = 0.6 of rmax.
    return rmax * std::pow(share * (1 - inner) + inner, 1 / (2 - index));
}

Vector samplePowerLaw(const SpatialRow& row, Random& random) {
    // Drawn in a statement of its own, since the order in which arguments are evaluated isn't
    // fixed and a seed should give the same photons.
    const double angle = fullTurn * random.uniform();
    return towards(angle, powerLawRadius(row, random.uniform()));
}

Vector sampleEllipse(const SpatialRow& row, Random& random) {
    const double minorShare = row[1], cosine = row[2], sine = row[3], inner = row[4], ring = row[5];
    const double angle = fullTurn * random.uniform();
    // The root spreads photons evenly over the area: rmin 3 and rmax 5 give 9 + 0.5 * 16 = 17, a
    // radius of 4.12.
    const Vector circle = towards(angle, std::sqrt(inner + random.uniform() * ring));
    return plane::Turn{cosine, sine}({circle.x, minorShare * circle.y});
}

Vector sampleBeta(const SpatialRow& row, Random& random) {
    const auto& [model, exponent, core, minorShare, cosine, sine, inner, outer] = row;
    const double growth = inner + random.uniform() * (outer - inner);
    const double square = exponent != 0 ? std::pow(growth, exponent) : std::exp(growth);
    // The square is 1 + (radius / core)^2. For beta 2/3 the exponent is -2, so a growth of 0.5
    // gives 4 and a radius of 1.73 cores. Rounding may leave it just below 1, where the root would
    // be NaN.
    const double radius = core * std::sqrt(std::max(square - 1, 0.0));
    const Vector circle = towards(fullTurn * random.uniform(), radius);
    return plane::Turn{cosine, sine}({circle.x, minorShare * circle.y});
}

Vector sampleFlat(const SpatialRow& row, Random& random) {
    const double inner = row[1], ring = row[2];
    const double angle = fullTurn * random.uniform();
    return towards(angle, std::sqrt(inner + random.uniform() * ring));
}

}  // namespace

Vector sample_extended_offsets(const SpatialRow& row, Random& random) {
    switch (modelOf(row)) {
        case gaussianDisc:
            return sampleGauss(row, random);
        case powerLawDisc:
            return samplePowerLaw(row, random);
        case ellipse:
            return sampleEllipse(row, random);
        case betaModel:
            return sampleBeta(row, random);
        case flatDisc:
            return sampleFlat(row, random);
        case pointSource:
        case imageSource:
            break;
    }
    return {};
}

SkyDirection sample_image_position(const SourceImage& image, Random& random) {
    const auto pixel = static_cast<long>(simulation::find_bin(image.cumulative, random.uniform()));
    // Pixel centres lie at whole numbers, so a pixel begins 0.5 before its own. With 5 rows from
    // column 11, index 7 is column 12, and x starts at 11.5. The rows must not be 0.
    const double x = static_cast<double>(image.firstColumn + pixel / image.rows) - 0.5;
    const double y = static_cast<double>(image.firstRow + pixel % image.rows) - 0.5;
    const double shareX = random.uniform();
    return image.projection.directionOf({x + shareX, y + random.uniform()});
}

}  // namespace tarnelc
