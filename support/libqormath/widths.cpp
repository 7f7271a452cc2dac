/*
 * Converts a Gaussian's width both ways; 0.4246609 is 1 / fwhmPerSigma.
 */
#include "qormath.h"

namespace {
constexpr double fwhmPerSigma = 2.3548200450309493;  // 2 sqrt(2 ln 2)
}

double qormath::convertsigma2FWHM(double sigma) { return fwhmPerSigma * sigma; }

double qormath::convertFWHM2sigma(double fwhm) { return 0.42466090014400953 * fwhm; }
