/*
 * Compares fits with coefficients worked by hand, then a tenth-degree fit with the curve it was
 * made from, and last checks how a missing value is refused.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "zwutils.h"

using testing::DoubleNear;
using testing::Pointwise;
using Values = std::vector<double>;

TEST(PolynomialFit, FindsTheLeastSquares) {
    const struct {
        const char* what;
        Values x, y;
        // In the first case the means are 1 and 2/3 and the slope is 1/2, so the constant is 2/3 -
        // 1/2 = 1/6. In the last, the values at x = 1 average to 2, and (1, 2) and (3, 6) lie on
        // 2x; the powers that two different x can't determine are 0.
        Values coefficients;
    } cases[] = {
        {"a line through three points that aren't on one", {0, 1, 2}, {0, 1, 1}, {1. / 6, 0.5}},
        {"a parabola", {-1, 0, 1, 2}, {6, 1, 0, 3}, {1, -3, 2}},
        {"a mean", {5, 6, 7}, {1, 2, 6}, {3}},
        {"fewer different points than the degree needs", {1, 1, 3}, {1, 3, 6}, {0, 2, 0, 0}},
    };
    for (const auto& [what, x, y, coefficients] : cases) {
        Values fit(coefficients.size());
        EXPECT_EQ(ZWpoly_fit(x.data(), y.data(), fit.data(), static_cast<int>(x.size()),
                             static_cast<int>(fit.size()) - 1),
                  0);
        EXPECT_THAT(fit, Pointwise(DoubleNear(1e-14), coefficients)) << what;
    }
}

TEST(PolynomialFit, KeepsItsDigitsAtTheTenthDegree) {
    Values energies, ratios;  // a smooth curve over a hard X-ray band, in keV
    // Steps of 2.5 are exact in binary, so 80 is included. Its tenth power is about 1e19, which
    // puts the digits at risk.
    for (double energy = 5; energy <= 80; energy += 2.5) {
        energies.push_back(energy);
        ratios.push_back(1 / (1 + std::pow(energy / 60, 2)));
    }
    Values fit(11);
    EXPECT_EQ(ZWpoly_fit(energies.data(), ratios.data(), fit.data(),
                         static_cast<int>(energies.size()), 10),
              0);
    for (std::size_t i = 0; i < energies.size(); ++i) {
        double value = 0;
        for (int power = 10; power >= 0; --power) value = value * energies[i] + fit[power];
        EXPECT_NEAR(value, ratios[i], 1e-6) << energies[i] << " keV";
    }
}

TEST(PolynomialFit, RefusesMissingValues) {
    const Values x{1, 2, 3}, y{1, NAN, 3};
    Values fit(2);
    EXPECT_NE(ZWpoly_fit(x.data(), y.data(), fit.data(), 3, 1), 0);
    // The vector began as zeros, so a NaN shows that the refusing call wrote it.
    EXPECT_TRUE(std::isnan(fit[0]));
}
