/*
 * Asks small tables for the row in force at time 25 and compares it with the expected one, counted
 * from 0, or with an empty optional where no time is 25 or earlier.
 */
#include "rowinforce.h"

#include <gmock/gmock.h>

#include <cmath>

TEST(RowInForce, IsTheLatestThatHasBegunWhateverTheOrder) {
    const struct {
        const char* rows;
        std::vector<double> times;
        std::optional<std::size_t> row;
    } cases[] = {
        {"in order", {10, 20, 30}, 1},
        {"the newest first", {30, 20, 10}, 1},
        {"equal ones", {20, 10, 20, 30}, 2},
        {"one that begins just then", {25, 20}, 0},
        {"without times", {NAN, 20, NAN}, 1},
        {"none has begun", {30, NAN}, {}},
        {"none", {}, {}},
    };
    for (const auto& [rows, times, row] : cases)
        EXPECT_EQ(timedrows::rowInForce(times, 25), row) << rows;
}
