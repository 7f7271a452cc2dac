#pragma once

#include <optional>

#include "model/scattering.h"

namespace engine {

/// Draws what scattering adds to the grazing angle, never leading below the surface. Takes one
/// random number, or none where the profile has no probabilities: then the photon doesn't scatter.
std::optional<double> getScatteredDirection(double incidentAngle,
                                            const model::ScatteringProfile& profile, int energyIdx);

}  // namespace engine
