#pragma once

#include <array>

#include "callines.h"
#include "parameters.h"
#include "qorgain.h"
#include "qorqmv.h"

namespace qmvgain {

/// The range of pulse heights in which each pixel looks for the feature, and what it should see
/// there.
struct PixelMeshes {
    std::array<qorgain::CalProfile, qorqmv::pixelCount> profiles;
    std::array<double, qorqmv::pixelCount> sigmas{};  ///< of the broadening, in channels
    double first = 0;                                 ///< of the mesh that covers all pixels
    int count = 0;                                    ///< its points, one a channel
    int longest = 0;                                  ///< most points of a pixel

    double last() const { return first + count - 1; }
};

PixelMeshes buildMeshes(const Par& par, const callines::CalLines& lines,
                        const qorqmv::engain::AllEnergyGainData& gain);

}  // namespace qmvgain
