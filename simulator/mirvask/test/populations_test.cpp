/*
 * Checks the random populations, positions and redshifts against the laws that they are drawn
 * from. Seeds are fixed, so a result repeats from run to run. The allowed deviations are mostly
 * about five standard deviations of the counts, so another order of random numbers should still
 * pass while a wrong law should not. The helpers give a common field and common fluxes, to which
 * each test adds its norms and slopes.
 */
#include "mirvask/populations.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "testing/captured.h"

using namespace mirvask;
using testing::AllOf;
using testing::Each;
using testing::Ge;
using testing::IsEmpty;
using testing::Le;

namespace {

// 40,000 sources above 1e-15 in a square degree.
s_logNS populations() {
    // The limit is ten times fluxmin, so there are sources on both sides of it. Norms and slope2
    // are left to the tests.
    s_logNS logNS;
    logNS.slopebright1 = 1.5;
    logNS.slopefaint1 = 0.6;
    logNS.fluxbreak = 1e-14;
    logNS.fluxmin = 1e-16;
    logNS.fluxmax = 1e-12;
    logNS.fluxlim = 1e-15;
    return logNS;
}

s_obs field() {
    s_obs obs;
    obs.ra = 10;
    // In arcmin: the radius is 33.85, and pi times its square is 3600 square arcmin, one square
    // degree. Norms per square degree are thus the expected counts.
    obs.radius = 60 / std::sqrt(3.14159265359);
    return obs;
}

// Begins with the same seed on each call, and keeps what the draw prints out of the test's output.
template <typename Draw>
Population draw(const Draw& population, const s_logNS& logNS) {
    simulation::Random random(7);
    Population drawn;
    outputOf([&] { drawn = population(logNS, field(), random); });
    return drawn;
}

double sum(const std::vector<double>& values) {
    return std::accumulate(values.begin(), values.end(), 0.);
}

double countAbove(const std::vector<double>& fluxes, double limit) {
    return static_cast<double>(
        std::ranges::count_if(fluxes, [=](double flux) { return flux > limit; }));
}

}  // namespace

TEST(BrokenPowerLaw, Integral) {
    // Starts below 1, so both pieces count: 2.7109 from 0.2 to 1 and 0.666 from 1 to 100.
    EXPECT_NEAR(brokenPowerLawIntegral(-0.6, -1.5, 100, 0.2), 3.376879674, 1e-8);
    // Starts above 1, where only the second piece is left.
    EXPECT_NEAR(brokenPowerLawIntegral(-0.6, -1.5, 100, 3), 0.127633393, 1e-8);
    // Exponents of 0 need the logarithm, as the usual formula would divide by zero.
    EXPECT_NEAR(brokenPowerLawIntegral(0, 0, 100, 0.01), std::log(1e4), 1e-12);
}

// By N(>S) = S^-slope up to the brightest source.
TEST(PowerLaw, NumbersAndFluxesFollowIt) {
    for (const double slope : {0., 0.6, 1., 1.5}) {
        s_logNS logNS = populations();
        logNS.slope2 = slope;
        // The number between a flux and the brightest source, but for a factor. 1e4 is fluxmax
        // over fluxmin. Slope 0 has its own case because the difference of powers would be 0.
        const auto above = [=](double flux) {
            return slope == 0 ? std::log(1e-12 / flux)
                              : std::pow(flux / 1e-16, -slope) - std::pow(1e4, -slope);
        };
        const double expected = 40000;
        // The norm counts from fluxmin, so it is raised to leave 40,000 above fluxlim. For slope 1
        // the ratio is 0.9999 / 0.0999, and the norm about 400,360.
        logNS.norm2 = expected * above(1e-16) / above(1e-15);
        const Population drawn = draw(drawPowerLaw, logNS);
        // Chance moves the count by about the root of 40,000, which is 200; this allows five times
        // that.
        EXPECT_NEAR(drawn.fluxes.size(), expected, 1000) << slope;
        const double bright = expected * above(3e-15) / above(1e-15);
        EXPECT_NEAR(countAbove(drawn.fluxes, 3e-15), bright, 5 * std::sqrt(bright)) << slope;
        EXPECT_THAT(drawn.fluxes, Each(AllOf(Ge(0.999e-15), Le(1.001e-12)))) << slope;
    }
}

// The expected values are integrals of the law.
TEST(BrokenPowerLaw, NumbersAndFluxesFollowIt) {
    s_logNS logNS = populations();
    // The integrals of the law from 0.01 and from 0.1 of the break up to 100 times it. Their
    // ratio, 4.51, makes a norm of about 180,420.
    logNS.norm1 = 40000 * 25.41422 / 5.634453;
    const Population drawn = draw(drawBrokenPowerLaw, logNS);
    EXPECT_NEAR(drawn.fluxes.size(), 40000, 1000);
    // 0.666 is the part of the integral above the break, for about 4728 sources.
    EXPECT_NEAR(countAbove(drawn.fluxes, 1e-14), 40000 * 0.666 / 5.634453, 350);
    // All of the flux but for what chance adds to the bright sources.
    EXPECT_NEAR((sum(drawn.fluxes) + drawn.unresolved) / 2.77136e-10, 1, 0.05);
}

TEST(Populations, NoSourceAboveTheBrightest) {
    s_logNS logNS = populations();
    logNS.norm1 = logNS.norm2 = 1000;
    logNS.slope2 = 1;
    // With the limit at the brightest flux, no source can be listed, and the whole flux must turn
    // up as unresolved.
    logNS.fluxlim = logNS.fluxmax;
    for (const Population& drawn : {draw(drawPowerLaw, logNS), draw(drawBrokenPowerLaw, logNS)}) {
        EXPECT_THAT(drawn.fluxes, IsEmpty());
        EXPECT_GT(drawn.unresolved, 0);
    }
}

TEST(Positions, FillTheFieldEvenly) {
    constexpr double degree = M_PI / 180;
    // Fields across right ascension 0 from either side, one around a point close to the north pole
    // and one at the south pole, where right ascensions spread over the full circle.
    for (const auto& [ra, dec] : {std::pair{0.1, 0.}, {359.9, -60.}, {120., 89.9}, {200., -90.}}) {
        s_obs obs;
        obs.ra = ra;
        obs.dec = dec;
        obs.radius = 30;
        simulation::Random random(3);
        int inner = 0;
        for (const Position& place : scatterPositions(4000, obs, random)) {
            EXPECT_TRUE(place.ra >= 0 && place.ra <= 360) << place.ra;
            const double cosine = std::sin(place.dec * degree) * std::sin(dec * degree) +
                                  std::cos(place.dec * degree) * std::cos(dec * degree) *
                                      std::cos((place.ra - ra) * degree);
            // Rounding can lift the cosine of a tiny distance just above 1, for which acos gives
            // no number.
            const double distance = std::acos(std::min(cosine, 1.)) / degree * 60;
            EXPECT_LE(distance, 30.001);
            // A circle of this radius has half of the field's area, so it should hold 2000 of the
            // 4000. Chance moves that by about 32.
            inner += distance < 30 / std::sqrt(2.);
        }
        EXPECT_NEAR(inner, 2000, 160) << ra;
    }
}

TEST(Redshifts, FollowTheirLaw) {
    simulation::Random random(5);
    std::vector<double> redshifts(20000);
    for (double& redshift : redshifts) redshift = drawRedshift(random);
    EXPECT_THAT(redshifts, Each(AllOf(Ge(0.), Le(10.001))));
    // The mean of 20,000 draws varies by about 0.01.
    EXPECT_NEAR(sum(redshifts) / 20000, 1.99546, 0.04);  // the mean of z exp(-z) up to 10
}
