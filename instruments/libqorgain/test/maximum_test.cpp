/*
 * Runs the maximum search on four curves between -2 and 2, checking that each top is found to
 * within 1e-3 and that the function isn't called too often.
 */
#include "maximum.h"

#include <cmath>

#include <gmock/gmock.h>

TEST(MaximumBetween, FindsTheTopInFewTrials) {
    const struct {
        const char* name;
        double (*value)(double);
        double top;
        // The smooth curves must do with 10 and 12 calls; the corner and the top at the interval's
        // end may take 25.
        int mostTrials;
    } cases[] = {
        {"parabola", [](double x) { return -(x - 0.3) * (x - 0.3); }, 0.3, 10},
        {"lopsided", [](double x) { return x - std::exp(x); }, 0, 12},
        {"corner", [](double x) { return -std::abs(x + 1.7); }, -1.7, 25},
        {"at the end", [](double x) { return x; }, 2, 25},
    };
    for (const auto& [name, value, top, mostTrials] : cases) {
        int trials = 0;
        const double found = qorgain::maximumBetween(-2, 2, 1e-3, [&](double x) {
            ++trials;
            return value(x);
        });
        EXPECT_NEAR(found, top, 1e-3) << name;
        EXPECT_LE(trials, mostTrials) << name;
    }
}
