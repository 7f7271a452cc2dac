/*
 * Turns elemental scattering factors into the optical constants of each material at one photon
 * energy. The factors of a material's elements are interpolated, weighted by their counts in the
 * formula and summed; wavelength and formula weight then scale the sums. Density doesn't enter, so
 * the results still have to be scaled with it.
 */
#include "opticalconstants.h"

#include <optional>

namespace vmqreftable {
namespace {

// With the classical radius r of the electron and Avogadro's number N, in cm/mol.
constexpr double refraction = 27008760000.0;   // r N / 2 pi
// It is 4 pi times the factor above, so m_massAbsorption equals 4 pi m_beta / lambda.
constexpr double absorption = 339402097000.0;  // 2 r N

}  // namespace

std::vector<OpticalConstants> calcsf1sf2materials(const Photon& photon,
                                                  const Scattering& scattering,
                                                  const std::vector<Material>& materials) {
    // Shared by all materials, so an element is interpolated once per call.
    std::array<std::optional<ScatteringFactors>, numZ> known;
    std::vector<OpticalConstants> constants;
    for (const Material& material : materials) {
        ScatteringFactors sum;
        for (const auto& [z, count] : material.m_formula.m_elements) {
            if (!known[z]) known[z] = interpolatef1f2(z, photon.m_energy, scattering);
            sum.f1 += count * known[z]->f1;
            sum.f2 += count * known[z]->f2;
        }
        const double weight = material.m_formula.m_weight;
        constants.push_back({.m_delta = refraction * photon.m_lambdaCmSq * sum.f1 / weight,
                             .m_beta = refraction * photon.m_lambdaCmSq * sum.f2 / weight,
                             .m_massAbsorption = absorption * photon.m_lambdaCm * sum.f2 / weight});
    }
    return constants;
}

}  // namespace vmqreftable
