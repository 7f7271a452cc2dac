/*
 * Checks the draw of a scattering offset and the reflected direction against values worked out by
 * hand. The scattering tests share one small profile and the generator's state, so they seed it
 * before they draw and can run in any order. The reflection test needs neither.
 */
#include "scatteringdraw.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foilinteraction.h"
#include "libqorgen_1.0/qorrandom.h"

using engine::getScatteredDirection;
using model::DirectionVector, model::ScatteringProfile;

namespace {

/// Two energies and two incident angles; only the last run has probabilities, of 1 and 3 in the
/// bins from 0.02 and 0.04 on.
ScatteringProfile testProfile() {
    ScatteringProfile profile;
    profile.m_scatteringAngles = {-0.02, 0.02, 5};
    profile.m_incidentAngles = {0.1, 0.1, 2};
    // Four runs of five bins, with the energy's index counting first: entry 17 is 1 * 10 + 1 * 5 +
    // 2, so bin 2 of the last run, which starts at -0.02 + 2 * 0.02 = 0.02. The runs marked -1
    // have no probabilities.
    profile.m_cumScatProb.assign(20, 0);
    profile.m_cumScatProb[17] = 1;
    profile.m_cumScatProb[18] = 4;
    profile.m_firstNonZeroScatProb = {-1, -1, -1, 2};
    profile.m_lastNonZeroScatProb = {-1, -1, -1, 3};
    return profile;
}

}  // namespace

TEST(ScatteringDraw, FollowsTheProfileHalfABinLower) {
    qorgen::seedRandom(1);
    const ScatteringProfile profile = testProfile();
    double sum = 0;
    const int draws = 20000;
    for (int i = 0; i < draws; ++i) {
        const auto offset = getScatteredDirection(0.5, profile, 1);
        ASSERT_TRUE(offset);
        ASSERT_GE(*offset, 0.01);
        ASSERT_LE(*offset, 0.05);
        sum += *offset;
    }
    // Bin centres 0.03 and 0.05, weighted 1 to 3, give 0.045, and half a bin less is 0.035. With
    // 20000 draws the standard error is about 0.00007, so the tolerance spans some four of them.
    const double mean = (1 * 0.03 + 3 * 0.05) / 4;
    EXPECT_NEAR(sum / draws, mean - 0.01, 0.0003);
}

TEST(ScatteringDraw, LeavesTheGeneratorAloneWithoutProbabilities) {
    const ScatteringProfile profile = testProfile();
    qorgen::seedRandom(1);
    EXPECT_FALSE(getScatteredDirection(0.05, profile, 1));
    EXPECT_FALSE(getScatteredDirection(0.5, profile, 0));
    // Had either call drawn a number, this would be a later one than the first after the same
    // seed.
    const double next = qorgen::getRandom();
    qorgen::seedRandom(1);
    EXPECT_EQ(next, qorgen::getRandom());
}

TEST(ScatteringDraw, NeverLeadsBelowTheSurface) {
    qorgen::seedRandom(1);
    ScatteringProfile profile = testProfile();
    // The bins with probabilities now start at -0.86 and -0.84, so a draw would lead far below the
    // surface; the offset is cut to minus the incident angle.
    profile.m_scatteringAngles.m_first = -0.9;
    EXPECT_EQ(getScatteredDirection(0.25, profile, 1), -0.25);
}

TEST(Reflection, TakesTheAngleAskedFor) {
    const DirectionVector normal{0, 0, 1};
    const double incident = 0.01;
    const DirectionVector direction{std::sqrt(1 - incident * incident), 0, -incident};
    for (const double reflected : {0.01, 0.02, 0.0}) {
        const DirectionVector result =
            engine::getReflectionDirection(direction, normal, incident, reflected);
        // The angle stands for its sine here: the sine of 0.02 is 0.0000013 less, far outside the
        // tolerance.
        EXPECT_NEAR(result.z, reflected, 1e-15);
        EXPECT_NEAR(std::hypot(result.x, result.y, result.z), 1, 1e-15);
        EXPECT_GT(result.x, 0);
    }
}
