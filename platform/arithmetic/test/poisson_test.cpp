/*
 * Draws many deviates for several means and judges their counts by a chi-square test, then tries
 * means that need no distribution at all.
 */
#include "poisson.h"

#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <random>

#include "incompletegamma.h"

namespace {

/// The probability that chance alone takes the counts of the deviates as far from a Poisson
/// distribution.
double chanceOf(const std::map<double, int>& counts, double mean, int total) {
    double chiSquare = 0;
    int bins = 0;
    for (const auto& [value, count] : counts) {
        // Going through logarithms keeps the power and the factorial from overflowing.
        const double expected =
            total * std::exp(value * std::log(mean) - mean - std::lgamma(value + 1));
        // The chi-square distribution fits poorly where few counts are expected, so such values
        // are left out.
        if (expected < 10) continue;
        chiSquare += (count - expected) * (count - expected) / expected;
        ++bins;
    }
    return incompletegamma::upper(bins / 2.0, chiSquare / 2).value;
}

}  // namespace

TEST(PoissonDeviates, AreDistributedAsTheyShould) {
    poisson::Deviates deviates;
    std::mt19937_64 generator(1);
    // The top 53 bits fit a double exactly, which gives numbers from 0 to just below 1.
    const auto uniform = [&] { return static_cast<double>(generator() >> 11) * 0x1p-53; };
    constexpr int total = 100000;
    for (const double mean : {0.2, 3.0, 11.9, 12.0, 50.0}) {
        std::map<double, int> counts;
        for (int i = 0; i < total; ++i) ++counts[deviates.draw(mean, uniform)];
        // The fixed seed makes the outcome repeatable.
        EXPECT_GT(chanceOf(counts, mean, total), 0.001) << mean;
    }
}

TEST(PoissonDeviates, EndForEveryMean) {
    poisson::Deviates deviates;
    // With a constant source, a draw that waited for a different number would not end.
    const auto uniform = [] { return 0.25; };
    EXPECT_EQ(deviates.draw(0, uniform), 0);
    EXPECT_EQ(deviates.draw(INFINITY, uniform), INFINITY);
    EXPECT_TRUE(std::isnan(deviates.draw(NAN, uniform)));
}
