/*
 * Checks how good times are split among time bins, once for the bins inside them and once with
 * their neighbours added. Each case lists good times, bin times and the expected pairs of time and
 * exposure, which expectShares compares exactly and in order.
 */
#include "timebins.h"

#include <gmock/gmock.h>

using namespace jvdrspeffimg;
using testing::ElementsAre;

namespace {

using Shares = std::vector<std::pair<double, double>>;  // time and exposure

struct Case {
    const char* times;
    std::vector<intervals::Interval> goodTimes;
    std::vector<double> bins;
    Shares shares;
};

/// Puts the good times into the second of two off-axis bins.
void expectShares(const auto& binsFor, const std::vector<Case>& cases) {
    for (const auto& [times, goodTimes, middles, expected] : cases) {
        std::vector<TimeBin> bins;
        for (const double time : middles) bins.push_back({.time = time});
        // The empty first group must come back empty rather than vanish, so that groups keep their
        // off-axis index.
        const std::vector<std::vector<TimeBin>> groups = binsFor(GoodTimes{{}, goodTimes}, bins);
        ASSERT_EQ(groups.size(), 2);
        EXPECT_THAT(groups[0], ElementsAre());
        Shares shares;
        for (const TimeBin& bin : groups[1]) shares.emplace_back(bin.time, bin.exposure);
        EXPECT_EQ(shares, expected) << times;
    }
}

}  // namespace

// Shares meet halfway between bins: with 10, 20 and 30 in 0 to 40 the borders are 15 and 25.
// Results follow the order of the intervals, and a bin on a common edge appears once for each of
// the two.
TEST(GoodTimes, AreSharedAmongTheBinsInside) {
    expectShares(
        binsInside,
        {{"one interval", {{0, 40}}, {10, 20, 30}, {{10, 15}, {20, 10}, {30, 15}}},
         {"a single bin", {{0, 40}}, {10}, {{10, 40}}},
         {"bins outside", {{15, 25}}, {10, 20, 30}, {{20, 10}}},
         {"intervals not in order",
          {{30, 60}, {0, 20}},
          {10, 40, 50},
          {{40, 15}, {50, 15}, {10, 20}}},
         {"a bin on the edge of two", {{0, 10}, {10, 30}}, {10, 20}, {{10, 10}, {10, 5}, {20, 15}}},
         {"a bin whose share is cut", {{18, 40}}, {10, 20, 30}, {{20, 7}, {30, 15}}},
         {"no interval", {}, {10}, {}}});
}

TEST(GoodTimes, AllCountWithTheBinsAround) {
    // The bin at 20 reaches to 25, so a cut at 22 leaves it 7 s before and 3 s after, 10 in all.
    // The bin at 30 is tried for the first interval too, but gets nothing and is dropped.
    const std::vector<double> bins{10, 20, 30};
    expectShares(binsAround, {{"up to an edge", {{0, 22}}, bins, {{10, 15}, {20, 7}}},
                              {"from that edge on", {{22, 40}}, bins, {{20, 3}, {30, 15}}},
                              {"between two bins", {{12, 18}}, bins, {{10, 3}, {20, 3}}},
                              {"beyond the bins", {{33, 37}, {1, 2}}, bins, {{30, 4}, {10, 1}}},
                              {"a moment", {{20, 20}}, bins, {}}});
}
