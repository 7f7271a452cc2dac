#include <algorithm>
#include <cmath>

#include "qormath.h"

namespace qormath {
namespace {

/// The part that point j has in a trapezoid sum over n points.
double trapezoidFactor(IndexType j, IndexType n) { return j == 0 || j == n - 1 ? 0.5 : 1; }

/// The Gaussian at 0, 1, 2 ... steps, as far as a double can hold it.
std::vector<double> gaussianSteps(double step, double sigma, IndexType count) {
    std::vector<double> kernel;
    for (IndexType k = 0; k < count; ++k) {
        const double distance = static_cast<double>(k) * step / sigma;
        const double weight = std::exp(-0.5 * distance * distance);
        if (weight == 0) break;
        kernel.push_back(weight);
    }
    return kernel;
}

}  // namespace

void convolveWithGaussian(double* x, double* y, IndexType n, double sigma, double* out) {
    if (sigma == 0) {
        std::copy_n(y, n, out);
        return;
    }
    for (IndexType i = 0; i < n; ++i) {
        double sum = 0, total = 0;
        for (IndexType j = 0; j < n; ++j) {
            const double distance = (x[i] - x[j]) / sigma;
            const double weight = trapezoidFactor(j, n) * std::exp(-0.5 * distance * distance);
            sum += weight * y[j];
            total += weight;
        }
        out[i] = sum / total;
    }
}

void convolveWithGaussianFixed(double* x, double* y, IndexType n, double sigma, double* out) {
    if (sigma == 0 || n < 2) {
        std::copy_n(y, n, out);
        return;
    }
    const std::vector<double> kernel = gaussianSteps(x[1] - x[0], sigma, n);
    for (IndexType i = 0; i < n; ++i) {
        const IndexType first = i < kernel.size() ? 0 : i + 1 - kernel.size();
        const IndexType end = std::min(n, i + kernel.size());
        double sum = 0, total = 0;
        for (IndexType j = first; j < end; ++j) {
            const double weight = trapezoidFactor(j, n) * kernel[i > j ? i - j : j - i];
            sum += weight * y[j];
            total += weight;
        }
        out[i] = sum / total;
    }
}

double convertsigma2FWHM(double sigma) { return 2.3548200450309493 * sigma; }

double convertFWHM2sigma(double fwhm) { return 0.42466090014400953 * fwhm; }

}  // namespace qormath
