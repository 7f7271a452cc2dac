/*
 * Checks the Voigt density against a convolution summed by brute force and, for a Lorentzian of
 * zero width, against the Gaussian itself.
 */
#include "voigt.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <numbers>

using qorgain::voigt;

namespace {
constexpr double pi = std::numbers::pi;

double gaussian(double x, double sigma) {
    return std::exp(-x * x / (2 * sigma * sigma)) / (sigma * std::sqrt(2 * pi));
}

double lorentzian(double x, double fwhm) { return fwhm / (2 * pi) / (x * x + fwhm * fwhm / 4); }

// Beyond 12 sigma the Gaussian is below e^-72 of its peak, so the sum stops there. The step is a
// fiftieth of the narrower width: 0.002 for sigma 3 and fwhm 0.1.
double convolved(double x, double sigma, double fwhm) {
    double sum = 0;
    const double step = std::min(sigma, fwhm) / 50;
    for (double y = -12 * sigma; y <= 12 * sigma; y += step)
        sum += gaussian(y, sigma) * lorentzian(x - y, fwhm) * step;
    return sum;
}
}  // namespace

TEST(Voigt, IsTheConvolutionOfGaussianAndLorentzian) {
    const struct {
        double x, sigma, fwhm;
    } cases[] = {{0, 2, 1.7},  {1.5, 2, 4.5}, {-8, 2, 1.7},
                 {30, 2, 1.7}, {0.3, 0.5, 3}, {5, 3, 0.1}};
    for (const auto& [x, sigma, fwhm] : cases) {
        const double expected = convolved(x, sigma, fwhm);
        EXPECT_NEAR(voigt(x, sigma, fwhm), expected, 1e-8 * expected) << x << " " << fwhm;
    }
}

TEST(Voigt, IsAGaussianWithoutNaturalWidth) {
    // Compared as a ratio, because at x = -20 the density is of the order of e^-89 and an absolute
    // tolerance would accept 0.
    for (const double x : {0.0, 3.0, -20.0})
        EXPECT_NEAR(voigt(x, 1.5, 0) / gaussian(x, 1.5), 1, 1e-12) << x;
}
