#include "timebins.h"

#include <gmock/gmock.h>

using namespace jvdrspeffimg;
using testing::ElementsAre;

TEST(GoodTimes, AreSharedAmongTheBinsInside) {
    const struct {
        const char* times;
        std::vector<GoodTime> goodTimes;
        std::vector<double> bins, exposures;
    } cases[] = {
        {"one interval", {{0, 40, 0}}, {10, 20, 30}, {15, 10, 15}},
        {"a single bin", {{0, 40, 0}}, {10}, {40}},
        {"bins outside", {{15, 25, 0}}, {10, 20, 30}, {0, 10, 0}},
        {"intervals not in order", {{30, 60, 0}, {0, 20, 0}}, {10, 40, 50}, {20, 15, 15}},
        {"a bin on the edge of two", {{0, 10, 0}, {10, 30, 0}}, {10, 20}, {15, 15}},
        {"no interval", {}, {10}, {0}},
    };
    for (const auto& [times, goodTimes, middles, exposures] : cases) {
        std::vector<TimeBin> bins;
        for (const double time : middles) bins.push_back({.time = time});
        shareGoodTimes(goodTimes, 1, bins);
        for (std::size_t i = 0; i < bins.size(); ++i)
            EXPECT_EQ(bins[i].exposure, exposures[i]) << times << ", bin " << i;
    }
}

TEST(GoodTimes, TellTheBinsOfEachOffAxisBin) {
    std::vector<TimeBin> bins{{.time = 5}, {.time = 10}, {.time = 15}, {.time = 25}};
    const auto groups = shareGoodTimes({{10, 20, 1}, {0, 10, 0}, {20, 30, 1}}, 3, bins);
    EXPECT_THAT(groups, ElementsAre(ElementsAre(0, 1), ElementsAre(1, 2, 3), ElementsAre()));
}
