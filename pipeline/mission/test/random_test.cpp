/*
 * Checks the random stream against known values: its seeding, its uniform and normal deviates,
 * skipping and the count of draws. The stream is state shared by the whole process, so a test that
 * depends on its position seeds it first.
 */
#include "norvrandom.h"

#include <gmock/gmock.h>

#include <vector>

namespace {

std::vector<double> draw(unsigned n) {
    std::vector<double> values(n);
    norv_drndtsn(n, values.data());
    return values;
}

// First, since the process can't forget a seed.
TEST(RandomStream, HasOnlyZerosWithoutASeed) {
    EXPECT_EQ(norv_rndseed(), 0);
    EXPECT_EQ(norv_drndts(), 0);
    EXPECT_EQ(norv_drndtsg(), 0);
    norv_rndlcini(4);
    EXPECT_EQ(norv_rndseed(), 5);
}

TEST(RandomStream, FollowsFromItsSeed) {
    norv_rndtsini(7);
    const std::vector<double> values = draw(600);
    EXPECT_NEAR(values[0], 0.2765037038, 1e-10);
    EXPECT_NEAR(values[1], 0.0902531336, 1e-10);
    EXPECT_NEAR(values[2], 0.1692477613, 1e-10);
    // Behind two turns of the register.
    EXPECT_NEAR(values[499], 0.454498555893235, 1e-15);
    EXPECT_NEAR(values[599], 0.600476826900040, 1e-15);
}

TEST(RandomStream, SkipsAsIfItWereDrawn) {
    norv_rndtsini(7);
    const std::vector<double> all = draw(2000);
    for (const unsigned start : {0, 3, 250}) {
        // A skip of 3.7 after 3 draws moves on by 3 and gives back 0.7; the next draw is then
        // all[6] and the count is 7. The furthest index, 250 + 1234, stays below the 2000 values
        // drawn for comparison.
        for (const double skipped : {0.4, 3.7, 250.0, 1234.5}) {
            norv_rndtsini(7);
            draw(start);
            EXPECT_NEAR(norv_drndtsn_skipd(skipped), skipped - static_cast<int>(skipped), 1e-12);
            EXPECT_EQ(norv_drndts(), all[start + static_cast<int>(skipped)]);
            EXPECT_EQ(norv_drndtsn_gen(), start + static_cast<int>(skipped) + 1);
        }
    }
}

TEST(RandomStream, CountsBeyond32Bits) {
    norv_rndtsini(7);
    // As an int it is negative: it counts, but nothing is drawn.
    norv_drndtsn_skip(0xffffffffU);
    // This is still the first value of seed 7, while the count is 4294967295 + 1.
    EXPECT_NEAR(norv_drndts(), 0.2765037038, 1e-10);
    EXPECT_EQ(norv_drndtsn_gen(), 4294967296.0);
}

TEST(RandomStream, GivesNormalDeviatesInPairs) {
    norv_rndtsini(7);
    EXPECT_NEAR(norv_drndtsg(), 1.3524720896344657, 1e-12);
    norv_rndtsini(9);
    EXPECT_NEAR(norv_drndtsg(), 0.8613253578919905, 1e-12);
}

}  // namespace
