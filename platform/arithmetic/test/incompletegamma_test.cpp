/*
 * Compares the upper incomplete gamma function, as a fraction of the whole, with closed forms and
 * reference values, and tests its report of convergence.
 */
#include "incompletegamma.h"

#include <gmock/gmock.h>

#include <cmath>

TEST(IncompleteGamma, HasItsKnownValues) {
    // For a whole a the value is exp(-x) times the first a terms of the series of exp(x): with a =
    // 3 and x = 8 they are 1 + 8 + 32 = 41. For a = 0.5 it is erfc(sqrt(x)).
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
        // The tolerance is relative, so that even exp(-30) is tested to six digits.
        EXPECT_NEAR(value, upper, 1e-6 * upper) << a << ", " << x;
    }
}

// Values from an independent implementation.
TEST(IncompleteGamma, ReachesDoublePrecision) {
    const struct {
        double a, x, upper;
    } cases[] = {
        {0.3, 0.2, 0.3424932757302783},
        {3, 8, 0.013753967744002971},
        {29.5, 40, 0.03577704426887221},
        {31, 25, 0.8633088691526637},
        {400, 455, 0.0040284390562980825},
        {10000.0, 10000.0, 0.4986701916600448},
        {1000000.0, 1002000.0, 0.022804095898769836},
    };
    for (const auto& [a, x, upper] : cases) {
        const auto [value, converged] = incompletegamma::upper(a, x, incompletegamma::full);
        EXPECT_TRUE(converged);
        EXPECT_NEAR(value, upper, 1e-12 * upper) << a << ", " << x;
    }
}

// The default precision setting is used here, unlike the test above, where full converges for the
// same a.
TEST(IncompleteGamma, TellsWhenItsTermsDidNotSuffice) {
    for (const double x : {1e6, 1e6 + 2}) EXPECT_FALSE(incompletegamma::upper(1e6, x).converged);
}
