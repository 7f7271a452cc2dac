/*
 * Checks that a material's optical constants are the sums of its elements' scattering factors,
 * weighted by their counts and divided by the formula's weight.
 */
#include "opticalconstants.h"

#include <gmock/gmock.h>

using namespace vmqreftable;

TEST(OpticalConstants, AddUpOverAFormula) {
    Scattering scattering;
    // The energies are equal because the three rows belong to different elements, and each
    // element's range covers just its own row.
    scattering.m_energy = {8048.79, 8048.79, 8048.79};
    scattering.m_f1 = {74.9851, 14.24, 8.05};
    scattering.m_f2 = {7.71688, 0.33, 0.03};
    const int gold = 79, silicon = 14, oxygen = 8;
    scattering.m_zRowsF1[gold] = scattering.m_zRowsF2[gold] = {0, 0};
    scattering.m_zRowsF1[silicon] = scattering.m_zRowsF2[silicon] = {1, 1};
    scattering.m_zRowsF1[oxygen] = scattering.m_zRowsF2[oxygen] = {2, 2};
    std::vector<Material> materials(2);
    materials[0].m_formula = {{{gold, 1}}, 196.96655};
    materials[1].m_formula = {{{silicon, 1}, {oxygen, 2}}, 60.0843};

    const std::vector<OpticalConstants> constants =
        calcsf1sf2materials(Photon(8048.79), scattering, materials);
    EXPECT_NEAR(constants[0].m_massAbsorption, 204.834, 5e-4);
    // r N lambda^2 (f1 + i f2) / (2 pi weight), with CODATA's r and N.
    const double perFactor = 2.8179403e-13 * 6.02214076e23 / 6.283185307 / 60.0843 *
                             (12398.42e-8 / 8048.79) * (12398.42e-8 / 8048.79);
    // Silicon and two oxygens give f1 = 14.24 + 2 * 8.05 = 30.34 and f2 = 0.33 + 2 * 0.03 = 0.39.
    // Ratios are compared since the constants themselves are tiny.
    EXPECT_NEAR(constants[1].m_delta / (perFactor * 30.34), 1, 2e-5);
    EXPECT_NEAR(constants[1].m_beta / (perFactor * 0.39), 1, 2e-5);
}
