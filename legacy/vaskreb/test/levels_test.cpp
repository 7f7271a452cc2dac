/*
 * Checks the scales on small examples worked out by hand, without any image files. The highest
 * level is mostly 31, as with base 32, and results such as 15 for half the range show that
 * fractions are cut off.
 */
#include "levels.h"

#include <gmock/gmock.h>

using namespace vaskreb;
using testing::ElementsAre;

namespace {

TEST(EqualiseHistogram, SharesThePositivePixels) {
    const std::vector<int> pixels{-5, 0, 1, 2, 3, 4, 5, 6, 7, 8};
    // Eight positive pixels make shares of two; -5 and 0 don't count.
    EXPECT_THAT(equaliseHistogram(pixels, 9, 4), ElementsAre(0, 2, 4, 6, 9));
    const std::vector<int> uneven{1, 1, 1, 1, 1, 2, 3, 4};
    // Shares would be two pixels, but level 1 takes all five 1s and level 2 the 2 and 3. The
    // single 4 is less than a share, so level 3 already gets the highest boundary.
    EXPECT_THAT(equaliseHistogram(uneven, 4, 4), ElementsAre(0, 1, 3, 4, 4));
    const std::vector<int> dark{0, 0, -1};
    EXPECT_THAT(equaliseHistogram(dark, 9, 3), ElementsAre(0, 0, 0, 9));
    // With level 0 alone, just the last boundary remains.
    EXPECT_THAT(equaliseHistogram(pixels, 9, 0), ElementsAre(9));
}

TEST(Levels, FollowTheIntensity) {
    const struct {
        double intensity;
        Cuts cuts;
        int linear, logarithmic;
    } cases[] = {{5, {10, 110}, 0, 0},    {10, {10, 110}, 0, 0},    {20, {10, 110}, 3, 15},
                 {60, {10, 110}, 15, 26}, {110, {10, 110}, 31, 31}, {500, {10, 110}, 31, 31},
                 {5, {5, 5}, 0, 0}};
    for (const auto& [intensity, cuts, linear, logarithmic] : cases) {
        EXPECT_EQ(linearLevel(intensity, cuts, 31), linear) << intensity;
        EXPECT_EQ(logarithmicLevel(intensity, cuts, 31), logarithmic) << intensity;
    }
}

/// In another order of the division, many colours would fall short of the highest level.
TEST(Levels, GiveTheBrightestColourTheHighest) {
    // The second fraction is always half of the first, so 15.5 is cut to 15 whatever the
    // brightness.
    for (int tenths = 1; tenths <= 30; ++tenths)
        EXPECT_THAT(relativeLevels({tenths / 10., 0, tenths / 20.}, 31), ElementsAre(31, 0, 15));
    EXPECT_THAT(relativeLevels({0, 0, 0}, 31), ElementsAre(0, 0, 0));
}

}  // namespace
