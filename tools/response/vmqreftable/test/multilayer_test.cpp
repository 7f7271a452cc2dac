/*
 * Checks the reflection and transmission of layer stacks in three ways: against fixed numbers for
 * thick gold, against a separate matrix calculation for smooth layers, and at the limit of angle
 * zero. The tests share one photon energy and gold's optical constants, which are derived from
 * scattering factors when the program starts. Constants are per unit of density, so a layer's own
 * density scales them.
 */
#include "multilayer.h"

#include <array>
#include <cmath>
#include <complex>

#include <gmock/gmock.h>

using namespace vmqreftable;
using testing::Each;
using testing::ElementsAre;

namespace {

using Complex = std::complex<double>;

const Photon copperLine(8048.79);

OpticalConstants findGoldConstants() {
    Scattering scattering;
    scattering.m_energy = {copperLine.m_energy};
    scattering.m_f1 = {74.9851};
    scattering.m_f2 = {7.71688};
    // First and last row are both 0: a range of a single row, which suffices because the photon
    // has exactly that row's energy.
    scattering.m_zRowsF1[79] = scattering.m_zRowsF2[79] = {0, 0};
    Material gold;
    gold.m_formula = {{{79, 1}}, 196.96655};
    return calcsf1sf2materials(copperLine, scattering, {gold})[0];
}
// Objects at namespace scope are initialized in the order of their definitions within a file, so
// copperLine must stay above this one.
const OpticalConstants gold = findGoldConstants();

// The first numFilms layers are films and the rest is the substrate, so numFilms must be less than
// the number of layers.
Surface surfaceOf(size_t numFilms, const std::vector<Layer>& layers) {
    Surface surface;
    surface.m_groups = {{layers, numFilms}};
    return surface;
}

// With the model none, a roughness of 5 has to give the same numbers as a smooth surface. The
// other two models lower the reflection, by more at steeper angles.
TEST(Multilayer, ThickGoldReflectsAsFresnelSays) {
    const Angle angle{{0.005, 0.01, 0.02}};
    const struct {
        RoughnessModel model;
        double roughness;
        std::array<double, 3> reflection;
    } cases[] = {
        {RoughnessModel::nc, 0, {0.884521, 0.310762, 0.00453500}},
        {RoughnessModel::none, 5, {0.884521, 0.310762, 0.00453500}},
        {RoughnessModel::nc, 5, {0.880254, 0.295996, 0.00253436}},
        {RoughnessModel::dw, 5, {0.848485, 0.263133, 0.00233129}},
    };
    for (const auto& [model, roughness, expected] : cases) {
        const Surface surface = surfaceOf(0, {{0, 19.3, 1e6, roughness}});
        const Probabilities result = multilayerRefl(copperLine, 0, surface, angle, model, {gold});
        for (size_t i = 0; i < expected.size(); ++i) {
            // The ratio is compared because the values run from 0.88 down to 0.0023. An absolute
            // tolerance would hardly test the small ones.
            EXPECT_NEAR(result.m_reflection[i] / expected[i], 1, 2e-6)
                << angle.m_angle[i] << " rad, roughness " << roughness;
            // The only group has no films here, and transmission then means everything that isn't
            // reflected.
            EXPECT_EQ(result.m_transmission[i], 1 - result.m_reflection[i]);
        }
    }
}

/// Reflection and transmission by the characteristic matrices of the layers, without roughness.
struct MatrixProduct {
    double reflection = 0, transmission = 0;

    MatrixProduct(const Photon& photon, const std::vector<Layer>& layers, double angle,
                  const std::vector<OpticalConstants>& constants) {
        // Both polarizations are calculated and averaged, hence the halves in the sums below.
        for (const bool isP : {false, true}) {
            Complex m[2][2] = {{1, 0}, {0, 1}};
            Complex admittance;
            for (const Layer& layer : layers) {
                const OpticalConstants& material = constants[layer.m_materialindex];
                const Complex index(1 - layer.m_density * material.m_delta,
                                    layer.m_density * material.m_beta);
                // By Snell's law the part of the wave vector along the surface, cos(angle), is the
                // same in all layers. This is what remains across them. In the vacuum above it is
                // sin(angle).
                const Complex q = std::sqrt(index * index - std::pow(std::cos(angle), 2));
                admittance = isP ? q / (index * index) : q;
                // The last layer gives only its admittance and is taken as endlessly deep, so its
                // thickness doesn't matter and the cases can set it to 0. The test compares
                // addresses, so the loop must run over references.
                if (&layer == &layers.back()) break;
                const Complex phase = 2 * M_PI * layer.m_thickness / photon.m_lambda * q;
                const Complex c = std::cos(phase), s = Complex(0, -1) * std::sin(phase);
                for (auto& [left, right] : m) {
                    // Both new entries need the old left one, which the next line overwrites.
                    const Complex oldLeft = left;
                    left = left * c + right * s * admittance;
                    right = oldLeft * s / admittance + right * c;
                }
            }
            const double above = std::sin(angle);
            // For a bare substrate m is still the unit matrix, so field is 1, flow is the
            // admittance, and the reflection becomes Fresnel's formula.
            const Complex field = m[0][0] + m[0][1] * admittance,
                          flow = m[1][0] + m[1][1] * admittance, sum = above * field + flow;
            reflection += std::norm((above * field - flow) / sum) / 2;
            transmission += std::norm(2 * above / sum) * admittance.real() / above / 2;
        }
    }
};

TEST(Multilayer, SmoothLayersAgreeWithTheirMatrixProduct) {
    const std::vector<OpticalConstants> constants{gold, {2.1e-6, 3.3e-9, 0}, {3.2e-6, 7.4e-8, 0}};
    const struct {
        const char* name;
        std::vector<Layer> layers;
    } cases[] = {
        {"bare", {{2, 2.33, 0, 0}}},
        {"a film", {{0, 19.3, 300, 0}, {2, 2.33, 0, 0}}},
        {"10 micrometres of carbon", {{1, 2.2, 1e5, 0}, {2, 2.33, 0, 0}}},
        {"pairs",
         {{0, 19.3, 21, 0},
          {1, 2.2, 33, 0},
          {0, 19.3, 23, 0},
          {1, 2.2, 35, 0},
          {0, 19.3, 25, 0},
          {1, 2.2, 37, 0},
          {2, 2.33, 0, 0}}},
    };
    // Angles are measured from the surface, so 1.5 rad is almost perpendicular.
    const Angle angle{{0.004, 0.0095, 0.014, 0.03, 0.1, 1.5}};
    for (const auto& [name, layers] : cases) {
        // The group under test moves to index 1. The one put before it claims a film, so
        // transmission is what enters the substrate and can be compared with the matrices.
        Surface surface = surfaceOf(layers.size() - 1, layers);
        // The first group decides how transmission is meant.
        surface.m_groups.insert(surface.m_groups.begin(), {{}, 1});
        const Probabilities result =
            multilayerRefl(copperLine, 1, surface, angle, RoughnessModel::nc, constants);
        for (size_t i = 0; i < angle.m_angle.size(); ++i) {
            const MatrixProduct expected(copperLine, layers, angle.m_angle[i], constants);
            EXPECT_NEAR(result.m_reflection[i], expected.reflection, 1e-5)
                << name << ", " << angle.m_angle[i] << " rad";
            EXPECT_NEAR(result.m_transmission[i], expected.transmission, 1e-5)
                << name << ", " << angle.m_angle[i] << " rad";
        }
    }
}

// MatrixProduct can't serve here, since its transmission would be 0 / 0 at angle zero. The results
// must be exactly 1 and 0 in every model, also with rough layers of differing densities.
TEST(Multilayer, ReflectsAllAlongTheSurface) {
    const Surface surface =
        surfaceOf(4, {{0, 21, 30, 4}, {0, 2, 35, 4}, {0, 21, 50, 4}, {0, 2, 35, 3}, {0, 10, 1, 3}});
    for (const RoughnessModel model :
         {RoughnessModel::none, RoughnessModel::nc, RoughnessModel::dw}) {
        const Probabilities result = multilayerRefl(copperLine, 0, surface, {{0}}, model, {gold});
        EXPECT_THAT(result.m_reflection, ElementsAre(1));
        EXPECT_THAT(result.m_transmission, Each(0));
    }
}

// The whole name has to match: "NCX" isn't taken for nc. An unknown name gives none and no error.
TEST(RoughnessModelName, IsKnownInAnyCase) {
    EXPECT_EQ(findRoughnessModel("nc"), RoughnessModel::nc);
    EXPECT_EQ(findRoughnessModel("Dw"), RoughnessModel::dw);
    EXPECT_EQ(findRoughnessModel("none"), RoughnessModel::none);
    EXPECT_EQ(findRoughnessModel("NCX"), RoughnessModel::none);
}

}  // namespace
