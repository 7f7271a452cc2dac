/*
 * Draws a scattering offset by inverting a table of summed probabilities. Energy and grazing angle
 * select a run of sums, the random number a height within it, and interpolation between two
 * neighbouring sums the angle.
 */
#include "scatteringdraw.h"

#include <algorithm>

#include "libqorgen_1.0/qorrandom.h"

namespace engine {
namespace {
// Angles beyond the table use its nearest end bin.
long binOf(double angle, const model::AngleBins& bins) {
    return std::clamp<double>((angle - bins.m_first) / bins.m_delta, 0, bins.m_count - 1);
}
}  // namespace

std::optional<double> getScatteredDirection(double incidentAngle,
                                            const model::ScatteringProfile& profile,
                                            int energyIdx) {
    const model::AngleBins& angles = profile.m_scatteringAngles;
    const long run = energyIdx * profile.m_incidentAngles.m_count +
                     binOf(incidentAngle, profile.m_incidentAngles);
    const int firstPositive = profile.m_firstNonZeroScatProb[run];
    if (firstPositive < 0) return {};

    // The bin before the first probability holds the sum 0.
    const double* const sums = &profile.m_cumScatProb[run * angles.m_count];
    const double* const first = sums + firstPositive - 1;
    const double* const last = sums + profile.m_lastNonZeroScatProb[run];
    // Scaled by the last sum, so the sums needn't end at 1.
    const double drawn = *last * qorgen::getRandom();
    const double* const high = std::min(std::upper_bound(first, last, drawn), last);
    const double* const low = high - 1;
    const double bins = low - sums + (drawn - *low) / (*high - *low);
    // Bin k is centred on m_first + k m_delta: halfway from sum 4 to sum 5 gives exactly bin 5.
    const double offset = angles.m_first + angles.m_delta * (bins + 0.5);
    return std::max(offset, -incidentAngle);
}

}  // namespace engine
