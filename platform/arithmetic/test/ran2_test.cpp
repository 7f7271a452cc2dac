/*
 * Tests the generator against known numbers, then its treatment of first seeds and of extreme
 * ones.
 */
#include "ran2.h"

#include <gmock/gmock.h>

TEST(Ran2, GivesThePublishedSequence) {
    ran2::Generator generator;
    std::int32_t seed = -1;
    for (const float expected : {0.2853809F, 0.2533582F, 0.0934685F, 0.6084969F})
        EXPECT_NEAR(generator.uniform(seed), expected, 1e-7);
    // A positive seed is what makes the next call continue the sequence instead of restarting it.
    EXPECT_GT(seed, 0);
    // Worked out apart, with plain modular multiplication.
    const std::pair<std::int64_t, std::int64_t> thousandth[] = {{-1, 1881317040},
                                                                {-12345, 1235542587}};
    for (const auto& [start, expected] : thousandth) {
        std::int64_t state = start, number = 0;
        for (int i = 0; i < 1000; ++i) number = generator.next(state);
        EXPECT_EQ(number, expected);
    }
}

TEST(Ran2, StartsWithItsFirstSeedWhateverTheSign) {
    // Each generator has its own shuffle table, so the two can run side by side.
    ran2::Generator generator, other;
    std::int32_t negative = -20160301, positive = 20160301;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(generator.next(negative), other.next(positive));
}

// The smallest 64-bit number has no positive counterpart, so the remainder has to be taken before
// std::abs. The negated modulus and 0 both leave 0, which a restart raises to 1.
TEST(Ran2, TakesAnySeed) {
    for (const std::int64_t start :
         {std::numeric_limits<std::int64_t>::min(), std::numeric_limits<std::int64_t>::max(),
          -ran2::Generator::modulus, std::int64_t{0}, std::int64_t{20160301}}) {
        ran2::Generator generator;
        std::int64_t seed = start;
        double sum = 0;
        for (int i = 0; i < 10000; ++i) {
            const float number = generator.uniform(seed);
            ASSERT_TRUE(number > 0 && number < 1) << start;
            sum += number;
        }
        // The mean of 10000 such numbers scatters by about 0.0029, so the tolerance is some five
        // times that.
        EXPECT_NEAR(sum / 10000, 0.5, 0.015) << start;
    }
}
