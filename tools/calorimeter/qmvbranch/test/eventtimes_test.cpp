/*
 * Checks the random event times against light curves whose areas are known. Each test draws many
 * times after setting the seed, then compares the share of them before some moment with the share
 * of the area up to it. Both ways of drawing a burst are held to the same shares. The table search
 * is checked with fixed numbers.
 */
#include "eventtimes.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <numbers>

#include "libqorgen_1.0/qorrandom.h"

namespace {

constexpr int count = 100000;
// A share of 0.5 has the largest deviation, sqrt(0.25 / 100000) = 0.0016.
constexpr double tolerance = 0.0065;  // more than four standard deviations of a share

// Divides by count, so it is a share only for a list of that many times.
double shareBefore(double time, const std::vector<double>& times) {
    return std::ranges::count_if(times, [=](double t) { return t < time; }) / double(count);
}

branchlib::Par burst(double exposure, double ratio, double start, double rise, double decay) {
    branchlib::Par par;
    par.exposure = exposure;
    par.ratburst = ratio;
    par.tburst = start;
    par.trise = rise;
    par.tdecay = decay;
    return par;
}

}  // namespace

TEST(EventTimes, FollowTheBurst) {
    // The steady rate is 1 and the burst's peak is ratburst. The first case has 1000 + 10000 * 0.1
    // / 2 + 10000 * 0.2 = 3500 in all.
    const double e = std::numbers::e;
    // The shares are areas under the light curve: a rectangle, a triangle, an exponential.
    const struct {
        const char* kind;
        branchlib::Par par;
        std::vector<std::pair<double, double>> shares;
        bool isLong;
    } cases[] = {
        {"a thousandth of the exposure",
         burst(1000, 10000, 500, 0.1, 0.2),
         {{500, 500 / 3500.}, {500.1, 1000.1 / 3500}, {500.3, (1000.3 + 2000 - 2000 / e) / 3500}},
         false},
        {"outlasts the exposure",
         burst(1000, 20, 100, 1, 300),
         {{100, 100 / 6710.3}, {401, (411 + 6000 - 6000 / e) / 6710.3}, {1000.001, 1}},
         true},
        {"ends while it rises",
         burst(100, 4, 50, 100, 10),
         {{50, 50 / 150.}, {75, 87.5 / 150}},
         true},
        {"sudden end", burst(100, 10, 40, 20, 0), {{40, 0.2}, {50, 75 / 200.}, {60, 0.8}}, true},
        {"sudden rise at the start", burst(100, 10, 0, 0, 10), {{10, (110 - 100 / e) / 200}}, true},
        {"after the exposure", burst(100, 10, 100, 5, 10), {{30, 0.3}, {60, 0.6}}, true},
        {"no burst", burst(100, 0, 40, 20, 10), {{30, 0.3}, {60, 0.6}}, true},
    };
    qorgen::seedRandom(1);
    for (const auto& [kind, par, shares, isLong] : cases) {
        // For the short burst the second list is empty and isn't compared.
        const std::vector<double> times = branchlib::timeset_burst(count, par),
                                  even = timeset_burst_uniform(isLong ? count : 0, par);
        EXPECT_THAT(times,
                    testing::Each(testing::AllOf(testing::Ge(0), testing::Le(par.exposure))));
        for (const auto& [time, share] : shares) {
            EXPECT_NEAR(shareBefore(time, times), share, tolerance) << kind << ", " << time;
            if (isLong) {
                EXPECT_NEAR(shareBefore(time, even), share, tolerance) << kind << ", " << time;
            }
        }
    }
}

TEST(EventTimes, SwingWithThePeriod) {
    constexpr double exposure = 25, period = 10, amplitude = 0.8;
    qorgen::seedRandom(2);
    const std::vector<double> times = timeset(count, exposure, period, amplitude);
    EXPECT_LE(std::ranges::max(times), exposure);
    EXPECT_NEAR(shareBefore(20, times), 2 * shareBefore(10, times), 2 * tolerance);
    double sine = 0, cosine = 0, inPeriods = 0;
    for (const double time : times) {
        // The last 5 s are half a period, which would pull the mean of the sine upwards.
        if (time >= 20) continue;
        ++inPeriods;
        sine += std::sin(2 * std::numbers::pi * time / period);
        cosine += std::cos(2 * std::numbers::pi * time / period);
    }
    // For a rate of 1 + a * sin, the mean of the sine over whole periods is a / 2, here 0.4. The
    // hypotenuse makes the result independent of the phase.
    EXPECT_NEAR(std::hypot(sine, cosine) / inPeriods, amplitude / 2, tolerance);
}

TEST(SearchAscending, FindsTheFirstValueNotBelow) {
    const std::vector<double> table = {1, 2, 4, 8};
    // A value above the whole table gives the last place, as 9 does.
    const std::pair<double, int> cases[] = {{0, 0}, {1, 0}, {1.5, 1}, {4, 2}, {4.5, 3}, {9, 3}};
    for (const auto& [x, place] : cases) EXPECT_EQ(searchAscending(table, x), place) << x;
}
