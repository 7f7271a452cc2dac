#pragma once

#include <string>
#include <string_view>

#include "imagefile.h"
#include "profiles.h"
#include "simulation/random.h"

namespace tarnelc {

enum PsfType { noPsf, oneTablePsf, tablesPsf, imagePsf, textPsf, gaussianPsf };

/// An image of a point source, with lengths in the focal plane.
struct PsfImage {
    long nx = 0;
    SkyGrid grid;
    double energy = 0;               ///< keV
    plane::Vector offAxis;           ///< where its source is, arcmin
    std::vector<double> cumulative;  ///< the share of photons up to each pixel
};

/// How a telescope spreads the photons of a point.
struct s_psf {
    int psftype = noPsf;
    std::string type_desc = "none";
    double fwhm = 0;  ///< of a Gaussian, arcsec
    /// By radius (arcsec) the share of photons within it, from 0 to 1.
    Profiles profiles;
    std::vector<PsfImage> images;
    double largestAngle = 0;  ///< off-axis, of all profiles or images, arcmin
};

/// Whether a name such as "GAUSSIAN" stands for the mission database's Gaussian, and not for a
/// file.
bool isGaussian(std::string_view name);

/// The width is for a Gaussian. Throws a Failure.
s_psf read_psf(const std::string& path, double fwhm, bool debug);

/// What the photon lands away from its place, in arcmin. The latter is its offset from the optical
/// axis, in arcmin.
plane::Vector sample_psf_offset(const s_psf& psf, double plateScale, plane::Vector offAxis,
                                double energy, simulation::Random& random);

}  // namespace tarnelc
