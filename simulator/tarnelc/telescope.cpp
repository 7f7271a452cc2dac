/*
 * Follows a photon from its place in the sky through vignetting, blur and the field of view to its
 * pixels, and gives it up at the first step that loses it. Counts of the background pass no
 * mirrors: they are drawn evenly over the focal plane until one is seen, then share the last step,
 * land.
 */
#include "telescope.h"

#include <cmath>

#include "simulation/failure.h"

using plane::Vector;

namespace tarnelc {
namespace {

// The borders count as inside; a NaN is outside, as its comparisons fail.
bool isWithin(Vector place, Vector low, Vector high) {
    return low.x <= place.x && place.x <= high.x && low.y <= place.y && place.y <= high.y;
}

}  // namespace

// Keeps references, so the observation, the calibration and the generator must outlive the
// telescope.
Telescope::Telescope(const s_obs& observation, const s_mdb& mdb, const s_vig& vignetting,
                     const s_psf& psf, simulation::Random& random)
    : observation_(observation),
      mdb_(mdb),
      vignetting_(vignetting),
      psf_(psf),
      random_(random),
      frames_(mdb, observation.pointing, observation.roll),
      hasCoarsePixels_(mdb.resampx > 1.5 || mdb.resampy > 1.5) {}

std::optional<Landing> Telescope::trace(Vector skyOffset, double energy) {
    const bool skipsField = observation_.skipfov;
    if (!skipsField && !isWithin(skyOffset, {mdb_.xmin, mdb_.ymin}, {mdb_.xmax, mdb_.ymax}))
        return std::nullopt;
    Vector focal = frames_.focalPosition(skyOffset);
    const Vector offAxis = frames_.offAxis(focal);
    if (vignetting_.vigtype != noVignetting &&
        reject_by_vignetting(vignetting_, mdb_.plate_scale, offAxis, energy, random_))
        return std::nullopt;
    if (psf_.psftype != noPsf) {
        const Vector shift = sample_psf_offset(psf_, mdb_.plate_scale, offAxis, energy, random_);
        // With a pixel step of -0.05, a shift of 6 becomes 6 / (60 * 0.05) = 2 pixels. The
        // absolute value keeps a negative step from mirroring the shift.
        focal = focal + Vector{shift.x / (60 * std::abs(mdb_.cdltx_foc)),
                               shift.y / (60 * std::abs(mdb_.cdlty_foc))};
    }
    // Tested again because the blur may carry a photon over the border.
    if (!skipsField &&
        !isWithin(focal, {mdb_.xmin_foc, mdb_.ymin_foc}, {mdb_.xmax_foc, mdb_.ymax_foc}))
        return std::nullopt;
    if (!isSeenOrKept(focal)) return std::nullopt;
    return land(focal);
}

std::optional<Landing> Telescope::placeBackground() {
    constexpr long mostTries = 10'000'000;  // for one place, on a detector that fills a share of
                                            // the focal plane
    for (long tries = 0; tries < mostTries; ++tries) {
        const double x = uniform(mdb_.xmin_foc, mdb_.xmax_foc);
        const Vector focal{x, uniform(mdb_.ymin_foc, mdb_.ymax_foc)};
        // Only unseen places are drawn again. When land finds no pixel for a seen one, the count
        // is lost.
        if (isSeenOrKept(focal)) return land(focal);
    }
    throw simulation::Failure(-1, "ERROR: the field of view holds nothing of the focal plane\n");
}

/// At the photon's own place or, if asked for, anywhere in its detector pixel.
std::optional<Landing> Telescope::land(Vector focal) {
    const auto pixel = frames_.detectorPixel(focal);
    if (!pixel) return std::nullopt;
    if (observation_.resample && hasCoarsePixels_) {
        const double shareX = random_.uniform();
        focal = frames_.insidePixel(*pixel, {shareX, random_.uniform()});
        // A pixel may lie partly out of view, so the new place can be unseen though the old one
        // was not.
        if (!isSeenOrKept(focal)) return std::nullopt;
    }
    const auto sky = frames_.skyPixel(focal);
    if (!sky) return std::nullopt;
    if (observation_.dtpileup <= 0) return Landing{*sky};
    // Counts along the rows from 0: with 100 pixels in a row, pixel (3, 2) is 100 * 1 + 2 = 102.
    const auto number = wholeNumber(mdb_.DET_XNPIX * (pixel->y - 1.0) + (pixel->x - 1.0));
    if (!number) return std::nullopt;
    return Landing{*sky, *number};
}

}  // namespace tarnelc
