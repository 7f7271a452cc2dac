#pragma once

#include <vector>

#include "simulation/random.h"
#include "spectralfiles/spectralfiles.h"

namespace tarnelc {

/// Draws the detector's channels of photons from a response matrix.
class ChannelSampler {
public:
    /// Throws a Failure for a matrix with channels that it doesn't have.
    explicit ChannelSampler(const RmfRecord& response);

    /// A channel's number, or undetected. The energy is in keV.
    long draw(float energy, simulation::Random& random) const;

    static constexpr long undetected = -1;

private:
    std::vector<float> lowEnergy_, highEnergy_;
    std::vector<std::size_t> firstElement_;  ///< of each energy row, and the end
    // For each element its channel, and the probability of this or a lower one.
    std::vector<long> channels_;
    std::vector<float> cumulative_;
};

}  // namespace tarnelc
