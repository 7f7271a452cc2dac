/// Which ray-traced photons reach the moving detector: each one is tried at every time that the
/// source spent at the photon's place off the axis.
#pragma once

#include <vector>

#include "merzoq.h"
#include "parameters.h"
#include "photonhistory/detposition.h"
#include "photonhistory/photonhistory.h"
#include "rawgrid.h"
#include "timebins.h"

namespace jvdrspeffimg {

/// The places of the optical axis on the detector and of the baffle's middle for a while, mm.
struct Moment {
    double axisx, axisy;
    double bafflex, baffley;
};

/// The moments of each off-axis bin, whose time bins groups tells.
std::vector<std::vector<Moment>> momentsOf(const std::vector<TimeBin>& bins,
                                           const std::vector<std::vector<std::size_t>>& groups,
                                           const RawGrid& raw, const Baffle& baffle);

struct Imager {
    RawGrid raw;
    photonhistory::DetTransform toRegion;    ///< to the pixels of regions
    photonhistory::DetTransform toDetector;  ///< to mm from the optical axis
    std::array<Aperture, 2> apertures;
    SAORegion* region = nullptr;  ///< the source's, if it has one
};

class PhotonPairs {
public:
    /// moments has those of each off-axis bin, which the photons' directions stand for.
    PhotonPairs(const Imager& imager, std::vector<std::vector<Moment>> moments,
                std::size_t energies, std::size_t blocks);

    /// Whether the photon took the regular way and lies in the region.
    bool add(const photonhistory::ArrivedPhoton& photon,
             const photonhistory::TracedPhotons::Origin& origin);

    struct AtEnergy {
        double fromTelescope = 0;  ///< pairs on the regular way, whether they arrive or not
        std::vector<double> hits;  ///< pairs that arrive in each RAW pixel, row by row
    };
    const std::vector<AtEnergy>& sums() const { return sums_; }
    /// The photons of each direction and energy that were added and reached the detector at some
    /// time. Where there was no time to reach it, they count without.
    const std::vector<long long>& blocks() const { return blocks_; }

private:
    /// Whether it reaches the detector at any of the moments.
    bool hit(const photonhistory::ArrivedPhoton& photon, const std::vector<Moment>& moments,
             std::vector<double>& hits) const;

    Imager imager_;
    std::vector<std::vector<Moment>> moments_;
    std::vector<AtEnergy> sums_;
    std::vector<long long> blocks_;
};

}  // namespace jvdrspeffimg
