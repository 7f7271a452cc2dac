/*
 * Checks that the search finds the right row and looks at few others on the way. Rows counts each
 * time the search asks for, and the tests hold that count against a limit, for steady and for
 * random intervals.
 */
#include "rowsearch.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {
/// Times of rows from 1, and how often they were looked at.
struct Rows {
    std::vector<double> times;
    int reads = 0;

    long find(double time) {
        const timedrows::RowTime low{1, times.front()},
            high{static_cast<long>(times.size()), times.back()};
        return timedrows::findRowBefore(time, low, high, [this](long row) {
            ++reads;
            return times.at(row - 1);
        });
    }
};
}  // namespace

TEST(FindRowBefore, NeedsFewRowsWhereIntervalsAreSteady) {
    Rows rows;
    for (int i = 0; i < 100'000; ++i) rows.times.push_back(1000 + 0.1 * i);
    for (const long row : {1, 2, 50'000, 99'999}) {
        rows.reads = 0;
        // Row r has the time 1000 + 0.1 (r - 1), so this is halfway from the row to the next.
        EXPECT_EQ(rows.find(1000 + 0.1 * (row - 0.5)), row);
        EXPECT_LE(rows.reads, 4) << row;
    }
}

TEST(FindRowBefore, AgreesWithAPlainSearchAcrossGapsAndEqualTimes) {
    std::mt19937 random(7);
    Rows rows;
    double time = 0;
    for (int i = 0; i < 3000; ++i) {
        rows.times.push_back(time);
        const unsigned kind = random() % 100;
        time += kind == 0 ? 1e5 : kind < 10 ? 0 : 1 + random() % 3;
    }
    // The last two times may be equal; this keeps the last one later than any asked for, as the
    // search requires.
    rows.times.back() += 1;
    for (int i = 0; i < 2000; ++i) {
        const double asked =
            i % 2 ? rows.times[random() % 2999] : rows.times.back() * (random() % 1000) / 1000.0;
        // Rows count from 1, so the number of times up to the asked one is also the number of the
        // last such row.
        const auto after = std::ranges::upper_bound(rows.times, asked);
        rows.reads = 0;
        ASSERT_EQ(rows.find(asked), after - rows.times.begin()) << asked;
        ASSERT_LE(rows.reads, 26);
    }
}
