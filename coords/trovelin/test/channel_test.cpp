#include "channel.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace trovelin;

TEST(Channel, IsClippedAsTheGradeSays) {
    const ChannelGrid grid{0.5, 0.5, -9, -5, 20000};
    constexpr int high = 0, baseline = 5;
    const struct {
        double energy;
        int grade;
        long long channel;
    } cases[] = {
        {3000.2, high, 6000}, {0.5, high, 1},       {0.49, high, 0},     {-0.1, high, -9},
        {1e6, high, 20000},   {1e300, high, 20000}, {NAN, high, -9},     {-0.1, baseline, -1},
        {-2.4, baseline, -5}, {-2.6, baseline, -9}, {1e6, baseline, -9},
    };
    for (const auto& [energy, grade, channel] : cases)
        EXPECT_EQ(findChannel(grid, energy, grade), channel) << energy << " " << grade;
}
