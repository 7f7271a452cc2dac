#pragma once

namespace qorgain {
/// Density at distance x from the centre of a Lorentzian (full width at half maximum fwhm, may be
/// 0) convolved with a Gaussian of sigma > 0. The area is 1; relative error below 1e-8 near the
/// centre.
double voigt(double x, double sigma, double fwhm);
}  // namespace qorgain
