/*
 * Compares the functions with known values and checks the status for bad arguments and for a
 * series that is too long. An expected NAN means that the value is not compared, just the status.
 * The random numbers must start over when the seed is negative.
 */
#include "specialfunctions/specialfunctions.h"

#include <gmock/gmock.h>

#include <cmath>

TEST(SpecialFunctions, IncompleteGammaTellsItsTrouble) {
    // Expected values of another implementation.
    const struct {
        float a, x, expected;
        int status;
    } cases[] = {{1, 0, 1, 0},           {1, 2, 0.13533528F, 0}, {2.5F, 1.5F, 0.69998584F, 0},
                 {5, 9, 0.05496364F, 0}, {0, 1, NAN, 1000},      {1, -1, 1, 1000},
                 {1e6F, 1e6F, NAN, 1002}};
    for (const auto& [a, x, expected, status] : cases) {
        // No status has this value, so one that wasn't written would show.
        int found = -1;
        const float value = ft_gammq_(&a, &x, &found);
        if (!std::isnan(expected)) {
            EXPECT_NEAR(value, expected, 1e-6) << a << " " << x;
        }
        EXPECT_EQ(found, status) << a << " " << x;
    }
    const float half = 0.5F;
    EXPECT_FLOAT_EQ(ft_gammln_(&half), 0.57236494F);
}

TEST(SpecialFunctions, RandomNumbersRepeatFromTheirSeed) {
    for (int run = 0; run < 2; ++run) {
        // The second run starts after the first has used the generator, and must still give the
        // same numbers.
        int seed = -1;
        for (const float expected : {0.285381F, 0.253358F, 0.0934685F})
            EXPECT_NEAR(ft_ran2_(&seed), expected, 1e-6);
    }
}
