/*
 * Checks the functions that spread a photon energy over 1024 channels, blur a point into an image
 * and give the transmission and efficiency of the materials in the way. The tests work out most
 * expected values from the model's own constants, so a change to such a constant has to be made
 * here too. PH_Mn and Xe_thick are shared globals: one test changes them and puts them back, and
 * its EXPECT checks let it reach those lines even after a mismatch.
 */
#include "gasresponse.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

using testing::DoubleNear;
using testing::Each;

namespace {

// The fill of 9 exposes channels that kzh_total_spectrum leaves alone, so a comparison with 0 also
// proves that they were written.
std::vector<double> spectrum(double energy, double x = 0) {
    std::vector<double> channels(1024, 9);
    kzh_total_spectrum(x, 0, energy, channels.data());
    return channels;
}

double peakChannel(const std::vector<double>& channels) {
    return static_cast<double>(std::ranges::max_element(channels) - channels.begin());
}

}  // namespace

TEST(GasResponse, TurnsALineIntoAPeak) {
    const std::vector<double> line = spectrum(5.9);
    EXPECT_NEAR(std::accumulate(line.begin(), line.end(), 0.), 1, 1e-9);
    // The charge-loss tail draws the peak down by a percent.
    const double height = 500 * 1.005 * 5.84 / 5.83;
    EXPECT_NEAR(peakChannel(line), 0.99 * height, 2);
    // The first escape line leaves 1.79 keV, and 1 percent of the photons.
    const double escape = height * 1.79 / 5.9,
                 sigma = 0.08 * height * 1.79 / 5.9 * std::sqrt(5.9 / 1.79) / 2.3548;
    // The escape peak lies at 503.4 * 1.79 / 5.9 = 152.7, so channel 153 is read. A Gaussian of
    // area 0.01 and sigma 9.42 is 0.01 / 9.42 / 2.5066 = 0.00042 high, and 90 percent of that must
    // be reached.
    EXPECT_GT(line[std::lround(escape)], 0.9 * 0.01 / sigma / 2.5066);
}

TEST(GasResponse, IsEmptyWhereNothingWasMeasured) {
    // A real line comes first, so that anything kept from it would show up in the empty spectra.
    spectrum(5.9);
    for (const double energy : {-1., 0., 0.2, 15.1})
        EXPECT_THAT(spectrum(energy), Each(0)) << energy;
    EXPECT_EQ(kzh_psf(0, 0, 15.1, 0, 0), 0);
    for (const double energy : {-1., 0.}) EXPECT_EQ(kzh_eff(0, energy), 0) << energy;
}

TEST(GasResponse, KeepsNothingOfOtherSettings) {
    const double before = peakChannel(spectrum(3));
    PH_Mn = 250;
    EXPECT_NEAR(peakChannel(spectrum(3)), before / 2, 2);
    PH_Mn = 500;

    const double corrected = Get_kzh_eff(0, 1.8, 2, 10);
    EXPECT_LT(Get_kzh_eff(1, 1.8, 2, 10), corrected);
    EXPECT_EQ(Get_kzh_eff(0, 1.8, 2, 10), corrected);
    Xe_thick = 0.01;
    EXPECT_LT(Get_kzh_eff(0, 1.8, 2, 10), corrected / 2);
    Xe_thick = 1;
    EXPECT_DOUBLE_EQ(Be_thick, 0.001);
}

TEST(GasResponse, SpreadsAPointsLight) {
    // Farther outside, the image is wider by half at 22.
    for (const double x : {0., 22.}) {
        double weights[6], sigmasX[6], sigmasY[6], total = 0;
        EXPECT_EQ(kzh_psf_sigma(x, 0, 6, weights, sigmasX, sigmasY), 6);
        // The grid reaches 40 / 4 = 10 of the first sigma to each side. Each sample stands for a
        // cell of step * step, so the sum approximates the integral.
        const double step = sigmasX[0] / 4;
        for (int i = -40; i <= 40; ++i)
            for (int j = -40; j <= 40; ++j)
                total += kzh_psf(x, 0, 6, i * step, j * step) * step * step;
        EXPECT_NEAR(total, 1, 1e-3) << x;
        EXPECT_DOUBLE_EQ(weights[0], 1);
    }
    double tail = 0, absorption = 0, resolution = 0;
    EXPECT_DOUBLE_EQ(kzh_kappa(5.9, &tail, &absorption, &resolution), 1.005 * 5.84 / 5.83);
    EXPECT_DOUBLE_EQ(resolution, 0.08);
    kzh_kappa(2, &tail, &absorption, &resolution);
    EXPECT_NEAR(absorption, 2166, 1e-9);
    EXPECT_NEAR(tail, 2166 / 50000. * 0.69, 1e-9);
}

TEST(GasResponse, KnowsItsMaterials) {
    EXPECT_NEAR(kzh_eff_correction(1.9), 1 + 0.012 / 0.2 / std::sqrt(2 * std::acos(-1)), 1e-12);
    const double inEv = 1000;
    // The exponent has to stay a float: as a double it differs by 4e-8, which moves the result of
    // about 2884 by nearly 1e-3.
    EXPECT_NEAR(myler_(&inEv), 2.655e11 * std::exp(-2.6547F * std::log(1000.)), 1e-6);
    double shield = 0, window = 0, gas = 0;
    const double efficiency = kzh_elements_trans(3, &shield, &window, &gas);
    // 0.1 cm of xenon at 1.152 atmospheres; the little helium hardly counts.
    EXPECT_THAT(gas, DoubleNear(std::exp(-805.6 * 0.1152 * 131.3 / 22400), 1e-5));
    // The tenth power turns the transmission of 0.1 cm into that of 1 cm: 0.58 becomes 0.0043.
    EXPECT_NEAR(
        efficiency,
        0.84 * 0.9 * 0.942 * shield * window * (1 - std::pow(gas, 10)) * kzh_eff_correction(3),
        1e-9);
    const double none = 0;
    const int set = 2;
    EXPECT_EQ(trns_(&none, &set), 1e-20);
    const float middle = 0, edge = 12, energy = 4;
    EXPECT_EQ(eef_(nullptr, &middle, &energy), 0);
    EXPECT_FLOAT_EQ(eef_(nullptr, &edge, &energy), 1);
}

TEST(LineProfile, HoldsAllPhotons) {
    for (const double power : {0.02, 0.3}) {
        double total = 0;
        for (int channel = 1; channel < 1000; ++channel)
            total += calc_obunpu(channel, 500, 15, power);
        EXPECT_NEAR(total, 1, 0.02) << power;
    }
    EXPECT_EQ(calc_obunpu(0, 500, 15, 0.3), 0);
}
