/*
 * Runs the general Gaussian smoothing and its variant for evenly spaced points through the same
 * cases, on even grids that both accept. The expected values come from theory, from hand-made sums
 * or from the other variant. A last test ties the conversion between sigma and full width at half
 * maximum to the curve itself.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "qormath.h"

using namespace qormath;

namespace {

using Smoothing = void (*)(double*, double*, IndexType, double, double*);

std::vector<double> smooth(Smoothing convolve, std::vector<double> x, std::vector<double> y,
                           double sigma) {
    // The functions get a bare pointer for the result, so the room must be there before the call.
    std::vector<double> out(y.size());
    convolve(x.data(), y.data(), x.size(), sigma, out.data());
    return out;
}

double gaussian(double x, double sigma) {
    return std::exp(-0.5 * x * x / (sigma * sigma)) / (std::sqrt(2 * M_PI) * sigma);
}

}  // namespace

TEST(Smoothing, WidensAGaussian) {
    std::vector<double> x, y;
    for (int i = -200; i <= 200; ++i) {
        x.push_back(0.1 * i);
        y.push_back(gaussian(x.back(), 0.6));
    }
    // Convolving two Gaussians adds their variances: 0.6^2 + 0.8^2 = 1, so the result has sigma 1.
    for (const Smoothing convolve : {convolveWithGaussian, convolveWithGaussianFixed}) {
        const std::vector<double> out = smooth(convolve, x, y, 0.8);
        for (size_t i = 0; i < x.size(); ++i)
            ASSERT_NEAR(out[i], gaussian(x[i], 1), 1e-12) << "at " << x[i];
    }
}

TEST(Smoothing, IsTheSameOnAnEvenGrid) {
    std::vector<double> x, y;
    for (int i = 0; i < 300; ++i) {
        x.push_back(5 + 0.5 * i);
        y.push_back(i % 7 == 0 || (i > 100 && i < 180) ? 0 : i % 13);
    }
    // The widths run from a fifth of the 0.5 step to several times the table's length of 149.5, so
    // both a kernel that hardly reaches a neighbour and one that covers the whole table are
    // compared.
    for (const double sigma : {0.1, 2., 30., 1000.})
        EXPECT_THAT(smooth(convolveWithGaussianFixed, x, y, sigma),
                    testing::Pointwise(testing::DoubleNear(1e-12),
                                       smooth(convolveWithGaussian, x, y, sigma)))
            << sigma;
}

TEST(Smoothing, KeepsAConstantUpToTheEnds) {
    std::vector<double> x(50), y(50, 7);
    for (int i = 0; i < 50; ++i) x[i] = 3 * i;
    for (const Smoothing convolve : {convolveWithGaussian, convolveWithGaussianFixed})
        for (const double sigma : {0.01, 2., 40., 1e4})
            EXPECT_THAT(smooth(convolve, x, y, sigma),
                        testing::Each(testing::DoubleNear(7, 1e-13)));
}

TEST(Smoothing, CountsTheEndsHalf) {
    // An even weight leaves the trapezoid sum: (1/2 + 4 + 7/2) / 2.
    for (const Smoothing convolve : {convolveWithGaussian, convolveWithGaussianFixed})
        EXPECT_NEAR(smooth(convolve, {0, 1, 2}, {1, 4, 7}, 1e9)[0], 4, 1e-12);
    // The values above can't tell the trapezoid from a plain mean, as (1 + 4 + 7) / 3 is 4 too.
    // Here the trapezoid gives (1/2 + 4 + 13/2) / 2 = 5.5 and the mean 6.
    for (const Smoothing convolve : {convolveWithGaussian, convolveWithGaussianFixed})
        EXPECT_NEAR(smooth(convolve, {0, 1, 2}, {1, 4, 13}, 1e9)[0], 5.5, 1e-12);
}

TEST(Smoothing, CopiesWhatThereIsNothingToDoTo) {
    for (const Smoothing convolve : {convolveWithGaussian, convolveWithGaussianFixed}) {
        // Sigma 0 would be a division by zero in the kernel, and a single point has no neighbour
        // to be averaged with.
        EXPECT_THAT(smooth(convolve, {0, 1, 2}, {1, 5, 2}, 0), testing::ElementsAre(1, 5, 2));
        EXPECT_THAT(smooth(convolve, {3}, {5}, 1), testing::ElementsAre(5));
    }
}

TEST(Width, AtHalfMaximumHoldsHalfTheHeight) {
    const double fwhm = convertsigma2FWHM(1.7);
    EXPECT_NEAR(gaussian(fwhm / 2, 1.7) / gaussian(0, 1.7), 0.5, 1e-15);
    EXPECT_DOUBLE_EQ(convertFWHM2sigma(fwhm), 1.7);
}
