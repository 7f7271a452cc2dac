/// Which ray-traced photons reach the moving detector: each one is tried at every time that the
/// source spent at the photon's place off the axis.
#pragma once

#include <span>
#include <vector>

#include "merzoq.h"
#include "parameters.h"
#include "photonhistory/detposition.h"
#include "photonhistory/photonhistory.h"
#include "photonhistory/regions.h"
#include "rawgrid.h"
#include "timebins.h"

namespace jvdrspeffimg {

/// The places of the optical axis on the detector and of the baffle's middle for a while, mm.
struct Moment {
    double axisx, axisy;
    double bafflex, baffley;
    double exposure;  ///< s
};

/// The moments of each off-axis bin, whose time bins groups tells.
std::vector<std::vector<Moment>> momentsOf(const std::vector<std::vector<TimeBin>>& groups,
                                           const RawGrid& raw, const Baffle& baffle);
/// The exposure of all moments together, s.
double exposureOf(const std::vector<Moment>& moments);

struct Imager {
    RawGrid raw;
    photonhistory::DetTransform toRegion;    ///< to the pixels of regions
    photonhistory::DetTransform toDetector;  ///< to mm from the optical axis
    std::array<Aperture, 2> apertures;
    std::span<const merzoq::Region> regions = {};  ///< the source's, one for each direction
};

/// Each pair counts the exposure of its moment, divided by the photons that were traced from its
/// direction at its energy: then it doesn't matter how many photons stand for a direction.
class PhotonPairs {
public:
    /// moments has those of each off-axis bin, which the directions stand for.
    PhotonPairs(const Imager& imager, std::vector<std::vector<Moment>> moments,
                std::vector<photonhistory::TracedDirection> directions, std::size_t blocks);

    /// Whether the photon took the regular way and lies in the region.
    bool add(const photonhistory::ArrivedPhoton& photon,
             const photonhistory::TracedPhotons::Origin& origin);

    struct AtEnergy {
        double fromTelescope = 0;   ///< pairs on the regular way, whether they arrive or not, s
        long long photonCount = 0;  ///< how many photons these have
        std::vector<double> hits;   ///< pairs that arrive in each RAW pixel, row by row, s
        long long hitCount = 0;     ///< how many pairs these are
    };
    const std::vector<AtEnergy>& sums() const { return sums_; }
    /// The photons of each direction and energy that were added and reached the detector at some
    /// time. Where there was no time to reach it, they count without.
    const std::vector<long long>& blocks() const { return blocks_; }

private:
    /// Returns at how many moments the photon reaches the detector; each counts by its share.
    long long hit(const photonhistory::ArrivedPhoton& photon, const std::vector<Moment>& moments,
                  double share, std::vector<double>& hits) const;

    Imager imager_;
    std::vector<std::vector<Moment>> moments_;
    std::vector<double> exposures_;  ///< of each direction's moments
    std::vector<photonhistory::TracedDirection> directions_;
    std::vector<AtEnergy> sums_;
    std::vector<long long> blocks_;
};

}  // namespace jvdrspeffimg
