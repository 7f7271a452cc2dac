/*
 * Draws at random how far a photon lands from its place, in arcmin. sample_psf_offset chooses by
 * the type of PSF; images and profiles go through nearest, which picks one entry by energy and
 * off-axis position and doesn't interpolate between entries. The numbers come from the caller's
 * Random, so a change in their count or order changes all later draws too.
 */
#include "psf.h"

#include <cmath>

#include "arithmetic/gridplace.h"
#include "simulation/numerics.h"

using plane::Vector;
using simulation::Random;

namespace tarnelc {
namespace {

// Runs from 0 for equal energies towards 1: 2 and 6 keV give 4 / 8 = 0.5. Two zeros give 1 instead
// of 0 / 0.
double relativeDifference(double a, double b) { return a + b != 0 ? std::abs(a - b) / (a + b) : 1; }

/// What is nearest in energy and place. Distances count in units of the largest angle that the file
/// has, if it has one.
template <typename Energy, typename Distance>
std::size_t nearest(std::size_t count, double energy, double largestAngle, const Energy& energyOf,
                    const Distance& distanceOf) {
    std::size_t best = 0;
    double lowest = HUGE_VAL;
    for (std::size_t i = 0; i < count; ++i) {
        const double distance = largestAngle > 0 ? distanceOf(i) / largestAngle : 0;
        const double score = relativeDifference(energy, energyOf(i)) + distance;
        // An energy difference of 0.5 weighs as much as half the largest angle. On a tie the first
        // entry stays.
        if (score < lowest) {
            lowest = score;
            best = i;
        }
    }
    return best;
}

Vector sampleGauss(double fwhm, Random& random) {
    constexpr double widthOfDeviation = 2.35482, arcsecPerArcmin = 60;
    const double deviation = fwhm / widthOfDeviation / arcsecPerArcmin;
    const double x = deviation * random.gaussian();
    return {x, deviation * random.gaussian()};
}

Vector sampleImage(const s_psf& psf, double plateScale, Vector offAxis, double energy,
                   Random& random) {
    const std::vector<PsfImage>& images = psf.images;
    const PsfImage& image = images[nearest(
        images.size(), energy, psf.largestAngle, [&](std::size_t i) { return images[i].energy; },
        [&](std::size_t i) {
            const Vector distance = offAxis - images[i].offAxis;
            return std::hypot(distance.x, distance.y);
        })];
    const auto pixel = static_cast<long>(simulation::find_bin(image.cumulative, random.uniform()));
    // FITS pixels are centred on whole numbers from 1 on, so pixel 0 spans 0.5 to 1.5.
    const double x = static_cast<double>(pixel % image.nx) + 0.5 + random.uniform();
    const double y = static_cast<double>(pixel / image.nx) + 0.5 + random.uniform();
    const SkyGrid& grid = image.grid;
    const Vector place{grid.reference.ra + grid.pixelSize.x * (x - grid.referencePixel.x),
                       grid.reference.dec + grid.pixelSize.y * (y - grid.referencePixel.y)};
    // The image has its source at its own off-axis place, which is subtracted to leave the spread
    // alone.
    return 60 * plateScale * place - image.offAxis;
}

Vector sampleProfile(const s_psf& psf, Vector offAxis, double energy, Random& random) {
    const Profiles& profiles = psf.profiles;
    const double angle = std::hypot(offAxis.x, offAxis.y);
    const std::size_t profile = nearest(
        profiles.columns.size(), energy, psf.largestAngle,
        [&](std::size_t i) { return profiles.energies[i]; },
        [&](std::size_t i) { return std::abs(angle - profiles.angles[i]); });
    // Looks up the cumulative shares backwards: a random share gives the radius that holds it, in
    // arcsec until the division.
    const double radius =
        gridplace::interpolated(profiles.columns[profile], profiles.axis, random.uniform()) / 60;
    const double direction = simulation::fullTurn * random.uniform();
    return {radius * std::sin(direction), radius * std::cos(direction)};
}

}  // namespace

Vector sample_psf_offset(const s_psf& psf, double plateScale, Vector offAxis, double energy,
                         Random& random) {
    switch (psf.psftype) {
        case noPsf:
            return {};
        case gaussianPsf:
            return sampleGauss(psf.fwhm, random);
        case imagePsf:
            return sampleImage(psf, plateScale, offAxis, energy, random);
    }
    return sampleProfile(psf, offAxis, energy, random);
}

}  // namespace tarnelc
