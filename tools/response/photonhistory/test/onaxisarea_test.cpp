/*
 * Checks how table points are matched to traced energies and when ratios follow a polynomial or
 * are interpolated instead. The cases for smoothRatios are chosen so that the two ways give
 * different values, which shows the way taken.
 */
#include "onaxisarea.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>

using testing::AllOf, testing::Each, testing::Ge, testing::HasSubstr, testing::Le;
using testing::ThrowsMessage;

namespace {

/// The ratios are those of so many photons each.
std::vector<double> smoothRatios(const std::vector<double>& traced,
                                 const std::vector<double>& ratios, int highestDegree,
                                 const std::vector<double>& energies, long long photons = 1000000) {
    // With the default of a million photons the scatter is about 0.1 %, so the limit of 5 %
    // decides whether a polynomial is accepted.
    return photonhistory::smoothRatios(
        {traced, ratios, std::vector<long long>(traced.size(), photons)}, highestDegree, energies);
}

}  // namespace

TEST(CoarseArea, IsThatOfTheTracedEnergies) {
    const photonhistory::AreaPoints table{{1, 2, 3, 4, 5, 6}, {10, 20, 30, 40, 50, 60}};
    const struct {
        std::vector<double> traced, areas;
    } cases[] = {{{2, 3, 4}, {20, 30, 40}},
                 {{2, 3, 4, 5}, {20, 30, 40, 50}},
                 {{5, 6}, {50, 60}},
                 {{2.0000001, 3, 3.9999999}, {20, 30, 40}},
                 {{1}, {10}}};
    // The comparison is exact: a traced energy of 2.0000001 yields the table's own area at 2, not
    // one interpolated.
    for (const auto& [traced, areas] : cases)
        EXPECT_EQ(photonhistory::pointsAtTraced(traced, table, "coarse.fits").areas, areas);
    // Energies are compared place by place, and the message names the first pair that differs. For
    // 2 and 4 the table has 2, 3 and 4 in that range, so 4 meets 3.
    const struct {
        std::vector<double> traced;
        const char* difference;
    } refused[] = {{{2, 4}, ": 4 keV, where it has 3 keV"},
                   {{2, 3.5, 4}, ": 3.5 keV, where it has 3 keV"},
                   {{2, 3.00001, 4}, ": 3.00001 keV, where it has 3 keV"},
                   {{5.5, 6}, ": 5.5 keV, where it has 6 keV"},
                   {{6, 7}, ": 7 keV, where it has none"},
                   {{4, 3, 2}, ": 4 keV, where it has 2 keV"}};
    for (const auto& [traced, difference] : refused)
        EXPECT_THAT(
            [&] { photonhistory::pointsAtTraced(traced, table, "coarse.fits"); },
            ThrowsMessage<std::runtime_error>(HasSubstr(
                "traced at other energies than coarse.fits has" + std::string(difference))));
}

TEST(Coverage, IsTold) {
    const std::vector<double> traced{1, 2.3};
    EXPECT_TRUE(photonhistory::isWithin(traced, 2300 * 0.001));  // a little more than 2.3
    // The response's energies lie on both sides of the traced range, but none lies inside it.
    EXPECT_THAT([&] { photonhistory::checkCoverage(traced, {0.9, 2.4}, "a.rmf"); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("cover 1 to 2.3 keV, where a.rmf has no energies")));
}

TEST(SmoothRatios, FollowAPolynomialUpToItsDegree) {
    const auto polynomial = [](double energy) { return 1 - 0.1 * energy + 0.01 * energy * energy; };
    std::vector<double> traced{1, 2}, ratios{polynomial(1), polynomial(2)};
    // Two points allow only a line, whatever the highest degree: midway between 0.91 and 0.84 it
    // gives 0.875, where the polynomial has 0.8725.
    EXPECT_NEAR(smoothRatios(traced, ratios, 10, {1.5})[0], 0.875, 1e-12);  // a line
    for (int energy = 3; energy <= 12; ++energy) {
        traced.push_back(energy);
        ratios.push_back(polynomial(energy));
        EXPECT_NEAR(smoothRatios(traced, ratios, 10, {1.5})[0], polynomial(1.5), 1e-8) << energy;
    }
    // With more points than coefficients, one that is off doesn't draw the curve through itself.
    ratios.back() += 0.1;
    // The last ratio is now 1.34. The curve has to miss it by more than 0.02, but may miss it by 5
    // %, or 0.067, before the ratios are interpolated, which would return 1.34 itself.
    EXPECT_LT(smoothRatios(traced, ratios, 2, {12})[0], ratios.back() - 0.02);
    // One through a ratio of 0 is off by its rounding alone.
    const auto falling = [](double energy) { return std::pow(1 - energy / 70.5, 2); };
    traced = {14, 28, 45.3, 70.5};
    // The output still has its 12 elements here, enough for the four written, and is cut to them
    // afterwards.
    std::ranges::transform(traced, ratios.begin(), falling);
    ratios.resize(traced.size());
    // Interpolating between 14 and 28 keV would give about 0.523 instead of 0.513, so this fails
    // if the ratio of 0 makes the polynomial be refused.
    EXPECT_NEAR(smoothRatios(traced, ratios, 10, {20})[0], falling(20), 1e-8);
}

TEST(SmoothRatios, KeepAStepThatNoPolynomialFollows) {
    // Off the axis the outer mirrors, which reflect only low energies, lose more.
    const std::vector<double> traced{10, 20, 30, 40, 50, 60}, ratios{0.9, 0.9, 0.9, 0.5, 0.4, 0.4};
    // Midway between 0.9 at 30 keV and 0.5 at 40 keV, so the value is interpolated.
    EXPECT_NEAR(smoothRatios(traced, ratios, 2, {35})[0], 0.7, 1e-12);
}

TEST(SmoothRatios, AreNotDrawnThroughTheScatterOfFewPhotons) {
    const std::vector<double> traced{1, 2, 3, 4, 5, 6}, ratios{0.9, 0.8, 0.9, 0.8, 0.9, 0.8};
    // The constant 0.85 misses 0.8 by 6.25 %. Three times the scatter is about 9.5 % for 1000
    // photons, which allows that, but 3 % for 10000, so there the known ratio is returned.
    EXPECT_NEAR(smoothRatios(traced, ratios, 0, {2}, 1000)[0], 0.85, 1e-12);
    EXPECT_NEAR(smoothRatios(traced, ratios, 0, {2}, 10000)[0], 0.8, 1e-12);
}

TEST(SmoothRatios, DontSwingBetweenTracedEnergies) {
    // The ratios are those of a telescope traced at energies in logarithmic steps, with the scatter
    // of its photons.
    const std::vector<double> traced{0.3, 0.42, 0.6, 0.84, 1.2, 1.7, 2.3, 3.3, 4.6, 6.5, 9.1, 12.8};
    const std::vector<double> ratios{0.932, 0.928, 0.935, 0.931, 0.927, 0.933,
                                     0.924, 0.929, 0.921, 0.926, 0.915, 0.910};
    std::vector<double> energies;
    for (double energy = 0.2; energy < 14; energy += 0.05) energies.push_back(energy);
    // The limits are the lowest and the highest known ratio. The energies reach past both ends,
    // where the end ratios have to hold.
    EXPECT_THAT(smoothRatios(traced, ratios, 10, energies), Each(AllOf(Ge(0.91), Le(0.935))));
    // 10.95 is midway between 9.1 and 12.8. In the case after it, the cubic through the points is
    // -0.056 at 2.5 but +0.056 at 3.5, so cutting off negative values alone wouldn't give 0 at
    // both.
    EXPECT_NEAR(smoothRatios(traced, ratios, 10, {10.95})[0], 0.9125, 1e-12);
    // A polynomial that falls below 0 between its points
    EXPECT_THAT(smoothRatios({1, 2, 3, 4}, {0.9, 0, 0, 0}, 3, {2.5, 3.5}), Each(0));
}
