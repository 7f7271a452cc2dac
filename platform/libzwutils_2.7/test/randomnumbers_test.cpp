#include <cmath>
#include <gmock/gmock.h>

#include "zwutils.h"

namespace {
std::vector<double> draw(unsigned long seed, int count) {
    ZWmt_state* state = ZWmt_srand(seed);
    std::vector<double> numbers(count);
    for (double& number : numbers) number = ZWmt_drand(state);
    ZWmt_destroy_state(state);
    return numbers;
}
}  // namespace

TEST(RandomNumbers, FollowTheSeed) {
    // The C++ standard gives 9981545732273789042 as the generator's 10,000th number at its default
    // seed, 5489.
    EXPECT_EQ(draw(5489, 10000).back(), 9981545732273789042. / 0x1p64);
    EXPECT_NE(draw(1, 1), draw(2, 1));
}

TEST(RandomNumbers, FillTheirRangeEvenly) {
    const int count = 100000;
    double sum = 0, squares = 0;
    for (int i = 0; i < count; ++i) {
        const double number = get_random();
        ASSERT_GE(number, -0.5);
        ASSERT_LT(number, 0.5);
        sum += number;
        squares += number * number;
    }
    // Five standard errors around the mean 0 and the variance 1/12.
    EXPECT_NEAR(sum / count, 0, 5 * std::sqrt(1. / 12 / count));
    EXPECT_NEAR(squares / count, 1. / 12, 5 * std::sqrt(1. / 180 / count));
}
