#include <algorithm>
#include <cmath>
#include <numeric>

#include "qormath.h"

namespace qormath {
namespace {

/// The part that point j has in a trapezoid sum over n points.
double trapezoidFactor(IndexType j, IndexType n) { return j == 0 || j == n - 1 ? 0.5 : 1; }

/// The Gaussian at 0, 1, 2 ... steps, down to 1e-25. What it is below that would add nothing that
/// shows beside the rest of a profile, but take three times as long.
std::vector<double> gaussianSteps(double step, double sigma, IndexType count) {
    std::vector<double> kernel;
    for (IndexType k = 0; k < count; ++k) {
        const double distance = static_cast<double>(k) * step / sigma;
        const double weight = std::exp(-0.5 * distance * distance);
        if (weight <= 1e-25) break;
        kernel.push_back(weight);
    }
    return kernel;
}

/// sums[k] is the sum of the first k values.
std::vector<double> partialSums(const std::vector<double>& values) {
    std::vector<double> sums(values.size() + 1);
    std::partial_sum(values.begin(), values.end(), sums.begin() + 1);
    return sums;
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
    const IndexType reach = kernel.size();
    std::fill_n(out, n, 0.0);
    for (IndexType j = 0; j < n; ++j) {
        if (y[j] == 0) continue;
        const double value = trapezoidFactor(j, n) * y[j];
        const IndexType below = std::min(j + 1, reach), above = std::min(n - j, reach);
        for (IndexType k = 1; k < below; ++k) out[j - k] += value * kernel[k];
        for (IndexType k = 0; k < above; ++k) out[j + k] += value * kernel[k];
    }

    const std::vector<double> sums = partialSums(kernel);
    const auto weightAt = [&](IndexType k) { return k < reach ? kernel[k] : 0; };
    for (IndexType i = 0; i < n; ++i) {
        const IndexType below = i, above = n - 1 - i;  // points on either side
        out[i] /= sums[std::min(below + 1, reach)] + sums[std::min(above + 1, reach)] - kernel[0] -
                  0.5 * (weightAt(below) + weightAt(above));
    }
}

double convertsigma2FWHM(double sigma) { return 2.3548200450309493 * sigma; }

double convertFWHM2sigma(double fwhm) { return 0.42466090014400953 * fwhm; }

}  // namespace qormath
