#include "voigt.h"

#include <array>
#include <cmath>
#include <numbers>

namespace {

// J. A. C. Weideman, SIAM J. Numer. Anal. 31 (1994) 1497: the Faddeeva function in the upper half
// plane as a polynomial in (L + iz) / (L - iz), whose coefficients are those of a Fourier series.
constexpr int terms = 24;
const double halfWidth = std::sqrt(terms / std::numbers::sqrt2);  // L

std::array<double, terms> seriesCoefficients() {
    std::array<double, terms> coefficients{};
    constexpr int samples = 2 * terms;
    for (int k = 1 - samples; k < samples; ++k) {
        const double angle = k * std::numbers::pi / samples;
        const double t = halfWidth * std::tan(angle / 2);
        const double value = std::exp(-t * t) * (halfWidth * halfWidth + t * t) / (2 * samples);
        for (int n = 0; n < terms; ++n) coefficients[n] += value * std::cos((n + 1) * angle);
    }
    return coefficients;
}

/// Real part of the Faddeeva function of x + iy, y >= 0.
double realFaddeeva(double x, double y) {
    static const std::array<double, terms> coefficients = seriesCoefficients();
    // (L + iz) / (L - iz) and 1 / (L - iz), with iz = -y + ix.
    const double below = 1 / ((halfWidth + y) * (halfWidth + y) + x * x);
    const double inverseReal = (halfWidth + y) * below, inverseImaginary = x * below;
    const double real = 2 * halfWidth * inverseReal - 1;
    const double imaginary = 2 * halfWidth * inverseImaginary;

    // The coefficients are real, so the polynomial needs real arithmetic only.
    const double twiceReal = 2 * real, square = real * real + imaginary * imaginary;
    double next = 0, afterNext = 0;
    for (int n = terms - 1; n > 0; --n) {
        const double value = coefficients[n] + twiceReal * next - square * afterNext;
        afterNext = next;
        next = value;
    }
    const double sumReal = coefficients[0] + real * next - square * afterNext;
    const double sumImaginary = imaginary * next;
    return 2 * (sumReal * (inverseReal * inverseReal - inverseImaginary * inverseImaginary) -
                sumImaginary * 2 * inverseReal * inverseImaginary) +
           std::numbers::inv_sqrtpi * inverseReal;
}

}  // namespace

double qorgain::voigt(double x, double sigma, double fwhm) {
    // Without a Lorentzian the series' absolute error would spoil the far wings.
    const double toUnit = 1 / (std::numbers::sqrt2 * sigma);
    const double height =
        fwhm > 0 ? realFaddeeva(x * toUnit, fwhm / 2 * toUnit) : std::exp(-std::pow(x * toUnit, 2));
    return height * toUnit * std::numbers::inv_sqrtpi;
}
