/*
 * Checks on tiny images in memory how pixels are flagged, how times off make good pixels partial,
 * and which share of the exposure remains.
 */
#include "pixels.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace qorexpmap;
using testing::ThrowsMessage, testing::HasSubstr;

TEST(PixelFlags, FollowTheImage) {
    // 3 and NaN stand for no state and become inactive; the 1 of the calibration source is bad
    // only when it is masked.
    EXPECT_EQ(flagsOfBadPixels({{0, 1, 2, -1, 3, NAN}}, true),
              (FlagImage{{good, bad, bad, inactive, inactive, inactive}}));
    EXPECT_EQ(flagsOfBadPixels({{1}}, false), (FlagImage{{good}}));
    EXPECT_EQ(flagsOfInstrumentMap({{0, 1}, {2, 1}}),
              (FlagImage{{inactive, good}, {inactive, good}}));
}

TEST(PixelFlags, OnlyGoodPixelsBecomePartial) {
    FlagImage flags{{good, bad}, {inactive, good}};
    std::vector<PixelTime> times;
    // The first four lie in the 2 x 2 image, one pixel twice; the others miss it by x = 0, y = 3
    // and x = 3.
    for (const auto& [x, y] : {std::pair{1, 1}, {1, 1}, {2, 1}, {1, 2}, {0, 1}, {1, 3}, {3, 1}})
        times.push_back({x, y, {0, 1}});
    flagPartialPixels(flags, times);
    EXPECT_EQ(flags, (FlagImage{{partial, bad}, {inactive, good}}));
    EXPECT_EQ(times.size(), 4) << "those outside the image are gone";
}

TEST(ExposedShares, LackTheTimesWhenPixelsWereOff) {
    // 40 s in all, with a pause from 10 to 20 and two intervals that touch at 30.
    const std::vector<Interval> exposure{{0, 10}, {20, 30}, {30, 50}};
    const struct {
        std::vector<Interval> off;
        double share;
    } cases[] =
        {
            {{{0, 100}}, 0},          {{{-10, 5}}, 0.875}, {{{5, 25}}, 0.75},
            {{{10, 20}}, 1},          {{{60, 70}}, 1},     {{{22, 24}, {28, 32}}, 0.85},
            {{{0, 50}, {60, 70}}, 0},  // a later time off doesn't bring the pixel back
            {{{25, 25}}, 1},
        };
    // Off from 22 to 24 and 28 to 32, a pixel loses 2 + 4 of 40 s and keeps 0.85; the touching
    // intervals leave no gap.
    for (const auto& [off, share] : cases) {
        std::vector<PixelTime> times;
        for (const Interval& interval : off) times.push_back({2, 1, interval});
        const PixelRows<double> shares = exposedShares({{good, partial, bad}}, times, exposure);
        EXPECT_EQ(shares[0][0], 1);
        EXPECT_NEAR(shares[0][1], share, 1e-12) << off[0].start << " to " << off[0].stop;
        EXPECT_EQ(shares[0][2], 0);
    }
    // The second time lies within the first, so its 20 s count twice: 1 - 1 - 0.5 is below 0.
    EXPECT_THAT([&] { exposedShares({{partial}}, {{1, 1, {0, 50}}, {1, 1, {10, 40}}}, exposure); },
                ThrowsMessage<std::runtime_error>(HasSubstr("Partial pixel total is less than 0")));
}
