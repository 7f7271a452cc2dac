/*
 * Feeds interleaved events of two pixels to a Regrader and checks which earlier event each one
 * settles, and with what grade.
 */
#include "regrader.h"

#include <gmock/gmock.h>

TEST(Regrader, GradesWhatHasNeighboursOnItsPixel) {
    qmvsecid::Regrader regrader({.primary = 0.07, .lowMid = 0.0175, .midHigh = 0.07});
    const struct {
        double time;
        int pixel;
        // Row 4, for example, settles row 3, which lies 1 s after row 1 and 0.02 s before row 4:
        // more than lowMid but less than midHigh, hence grade 1.
        std::optional<std::pair<long long, int>> regraded;  ///< row and grade
    } events[] = {
        {1.00, 0, {}},       {1.01, 5, {}},       {2.00, 0, {}},
        {2.02, 0, {{3, 1}}}, {2.03, 5, {}},       {2.03, 0, {{4, 4}}},
        {9.00, 0, {{6, 4}}}, {9.50, 5, {{5, 0}}}, {9.50, 0, {{7, 0}}},
    };
    long long row = 0;
    for (const auto& [time, pixel, regraded] : events) {
        const auto change = regrader.add(++row, time, pixel, 3);
        ASSERT_EQ(change.has_value(), regraded.has_value()) << row;
        if (!change) continue;
        EXPECT_EQ(change->row, regraded->first) << row;
        EXPECT_EQ(change->after, regraded->second) << row;
        EXPECT_EQ(change->before, 3) << row;
    }
}
