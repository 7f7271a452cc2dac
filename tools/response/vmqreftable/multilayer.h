#pragma once

#include <string>
#include <vector>

#include "grids.h"
#include "opticalconstants.h"
#include "surface.h"

namespace vmqreftable {

/// How the roughness of a boundary weakens its reflection: by the wave vectors on both sides (NC),
/// or by that above it (DW).
enum class RoughnessModel { none, nc, dw };
/// The model so called, in any case; none, which is logged, for other names.
RoughnessModel findRoughnessModel(const std::string& name);

/// For each angle.
struct Probabilities {
    std::vector<double> m_reflection, m_transmission;
};

/// What happens to unpolarised photons that meet a group of foils. The substrate counts as
/// infinitely deep; constants are those of the surface's materials at the photon's energy.
Probabilities multilayerRefl(const Photon& photon, size_t group, const Surface& surface,
                             const Angle& angle, RoughnessModel model,
                             const std::vector<OpticalConstants>& constants);

}  // namespace vmqreftable
