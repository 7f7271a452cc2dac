#pragma once

#include <vector>

#include "grids.h"
#include "scattering.h"
#include "surface.h"

namespace vmqreftable {

/// What a material has at one energy and a density of 1 g/cm^3.
struct OpticalConstants {
    double m_delta, m_beta;   ///< the refractive index is 1 - delta + i beta
    double m_massAbsorption;  ///< cm^2/g
};

/// The constants of all materials, in their order. Throws when the scattering factors of an element
/// are missing or don't reach the energy.
std::vector<OpticalConstants> calcsf1sf2materials(const Photon& photon,
                                                  const Scattering& scattering,
                                                  const std::vector<Material>& materials);

}  // namespace vmqreftable
