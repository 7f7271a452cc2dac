#pragma once

#include <optional>

#include "parameters.h"
#include "psf.h"
#include "vignetting.h"

namespace tarnelc {

/// Where a photon or a count of the background ends.
struct Landing {
    Pixel sky;      ///< in the event list's image
    int pixel = 0;  ///< the detector pixel's number; 0 without pile-up
};

/// Carries photons through the mirrors to the detector.
class Telescope {
public:
    Telescope(const s_obs& observation, const s_mdb& mdb, const s_vig& vignetting, const s_psf& psf,
              simulation::Random& random);

    const Frames& frames() const { return frames_; }
    /// Nothing for a photon that is lost. The place is in pixels from the pointing direction.
    std::optional<Landing> trace(plane::Vector skyOffset, double energy);
    /// A count that may be anywhere on the detector. Throws a Failure when nothing can be seen.
    std::optional<Landing> placeBackground();
    /// Whether events that should be spread over their detector pixel aren't, as it is too small.
    bool skipsResampling() const { return observation_.resample && !hasCoarsePixels_; }

private:
    std::optional<Landing> land(plane::Vector focal);
    bool isSeenOrKept(plane::Vector focal) const {
        return observation_.skipfov || isSeen(mdb_, focal);
    }
    /// Between two numbers.
    double uniform(double low, double high) { return low + random_.uniform() * (high - low); }

    const s_obs& observation_;
    const s_mdb& mdb_;
    const s_vig& vignetting_;
    const s_psf& psf_;
    simulation::Random& random_;
    const Frames frames_;
    const bool hasCoarsePixels_;
};

}  // namespace tarnelc
