/*
 * Compares upper with closed forms and a tabulated value, and checks the convergence flag both
 * ways. The arguments lie on both sides of x = a + 1, so that the series and the fraction are both
 * run.
 */
#include "incompletegamma.h"

#include <gmock/gmock.h>

#include <cmath>

TEST(IncompleteGamma, HasItsKnownValues) {
    const struct {
        double a, x, upper;
    } cases[] = {
        {1, 0, 1},
        {1, 1, std::exp(-1)},
        {1, 30, std::exp(-30)},
        {2, 1, 2 * std::exp(-1)},
        {3, 8, 41 * std::exp(-8)},
        {0.5, 0.01, std::erfc(0.1)},
        {0.5, 4, std::erfc(2)},
        {5, 18.307038 / 2, 0.05},  // chi-square of 10 degrees of freedom, from the printed tables
    };
    for (const auto& [a, x, upper] : cases) {
        const auto [value, converged] = incompletegamma::upper(a, x);
        EXPECT_TRUE(converged);
        // The tolerance is relative, or else exp(-30) would pass as 0.
        EXPECT_NEAR(value, upper, 1e-6 * upper) << a << ", " << x;
    }
}

TEST(IncompleteGamma, TellsWhenItsTermsDidNotSuffice) {
    for (const double x : {1e6, 1e6 + 2}) EXPECT_FALSE(incompletegamma::upper(1e6, x).converged);
}
