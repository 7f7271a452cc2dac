/*
 * Checks averageInBins on five points with known means, and on none.
 */
#include "temperaturebins.h"

#include <gmock/gmock.h>

using namespace qortrendtemp;
using testing::DoubleEq;

// 20.5 is exactly width above 20, so it begins the second bin. The temperatures and the width are
// exact in binary, so rounding can't move a point across an edge.
TEST(AverageInBins, BeginsABinWithTheFirstPointLeftOver) {
    const auto bins =
        averageInBins({{20, 64}, {20.25, 65}, {20.5, 66}, {20.875, 67}, {22, 70}}, 0.5);
    const struct {
        size_t first, count;
        double temperature, frequency;
    } expected[] = {{0, 2, 20.125, 64.5}, {2, 2, 20.6875, 66.5}, {4, 1, 22, 70}};
    ASSERT_EQ(bins.size(), std::size(expected));
    for (size_t i = 0; i < bins.size(); ++i) {
        EXPECT_EQ(bins[i].first, expected[i].first);
        EXPECT_EQ(bins[i].count, expected[i].count);
        EXPECT_THAT(bins[i].mean.temperature, DoubleEq(expected[i].temperature));
        EXPECT_THAT(bins[i].mean.frequency, DoubleEq(expected[i].frequency));
    }
    EXPECT_TRUE(averageInBins({}, 0.5).empty());
}
