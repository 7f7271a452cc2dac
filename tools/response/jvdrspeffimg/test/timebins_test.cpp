#include "timebins.h"

#include <gmock/gmock.h>

using namespace jvdrspeffimg;
using testing::ElementsAre;

TEST(GoodTimes, AreSharedAmongTheBinsInside) {
    const struct {
        const char* times;
        std::vector<intervals::Interval> goodTimes;
        std::vector<double> bins, exposures;
    } cases[] = {
        {"one interval", {{0, 40}}, {10, 20, 30}, {15, 10, 15}},
        {"a single bin", {{0, 40}}, {10}, {40}},
        {"bins outside", {{15, 25}}, {10, 20, 30}, {0, 10, 0}},
        {"intervals not in order", {{30, 60}, {0, 20}}, {10, 40, 50}, {20, 15, 15}},
        {"a bin on the edge of two", {{0, 10}, {10, 30}}, {10, 20}, {15, 15}},
        {"a bin whose share is cut", {{18, 40}}, {10, 20, 30}, {0, 7, 15}},
        {"no interval", {}, {10}, {0}},
    };
    for (const auto& [times, goodTimes, middles, exposures] : cases) {
        std::vector<TimeBin> bins;
        for (const double time : middles) bins.push_back({.time = time});
        shareGoodTimes({goodTimes}, bins);
        for (std::size_t i = 0; i < bins.size(); ++i)
            EXPECT_EQ(bins[i].exposure, exposures[i]) << times << ", bin " << i;
    }
}

TEST(OffAxisBins, HaveWhatLiesInTheirGoodTimes) {
    const std::vector<TimeBin> bins{{.time = 10}, {.time = 20}, {.time = 30}};
    using Shares = std::vector<std::pair<double, double>>;  // time and exposure
    const struct {
        const char* times;
        std::vector<intervals::Interval> goodTimes;
        Shares shares;
    } cases[] = {
        {"up to an edge", {{0, 22}}, {{10, 15}, {20, 7}}},
        {"from that edge on", {{22, 40}}, {{20, 3}, {30, 15}}},
        {"between two bins", {{12, 18}}, {{10, 3}, {20, 3}}},
        {"beyond the bins", {{33, 37}, {1, 2}}, {{30, 4}, {10, 1}}},
        {"a moment", {{20, 20}}, {}},
    };
    for (const auto& [times, goodTimes, expected] : cases) {
        const auto groups = binsByOffAxisBin({{}, goodTimes}, bins);
        ASSERT_EQ(groups.size(), 2);
        EXPECT_THAT(groups[0], ElementsAre());
        Shares shares;
        for (const TimeBin& bin : groups[1]) shares.emplace_back(bin.time, bin.exposure);
        EXPECT_EQ(shares, expected) << times;
    }
}
