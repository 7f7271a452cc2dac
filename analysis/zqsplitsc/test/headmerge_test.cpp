/*
 * Runs both ways of merging the rows of three camera heads on small tables in memory. One keeps
 * the times that the heads have in common, the other goes through the times of all heads and
 * repeats the last row of those that have no new one. The helper turns lists of times into tables
 * and records what the merge hands out.
 */
#include "zqsplitsc/headmerge.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace zqsplitsc;
using testing::IsEmpty;

namespace {

using Times = std::array<std::vector<double>, headCount>;

/// Each merged row's time, followed by the times of the rows that the heads show.
std::vector<std::vector<double>> merged(const Times& times, decltype(mergeAllTimes)& merge) {
    HeadTables tables;
    for (int head = 0; head < headCount; ++head)
        tables[head] = {long(times[head].size()), [&times, head](long row) {
                            // Rows count from 1, as in FITS files. at() throws for a row outside
                            // the table, so a merge that reads too far fails the test.
                            HeadRow found;
                            found.time = times[head].at(row - 1);
                            return found;
                        }};
    std::vector<std::vector<double>> rows;
    merge(tables, [&](double time, const HeadRows& heads) {
        rows.push_back({time, heads[0].time, heads[1].time, heads[2].time});
    });
    return rows;
}

}  // namespace

TEST(HeadMerge, KeepsCommonTimes) {
    // 1.00000005 counts as equal to 1, but 2.1 not as equal to 2. An empty head leaves no common
    // time, and NAN matches nothing, not even another NAN.
    const struct {
        Times times;
        std::vector<double> common;
    } cases[] = {
        {{{{1, 2, 3, 5}, {1, 3, 4, 5}, {1, 2, 3, 4, 5, 6}}}, {1, 3, 5}},
        {{{{1, 2}, {1.00000005, 2.1}, {1, 2}}}, {1}},
        {{{{1, 2}, {}, {1, 2}}}, {}},
        {{{{1, NAN, NAN}, {1, NAN}, {1, NAN}}}, {1}},
    };
    for (const auto& [times, common] : cases) {
        std::vector<double> found;
        for (const auto& row : merged(times, mergeCommonTimes)) found.push_back(row[0]);
        EXPECT_EQ(found, common);
    }
}

TEST(HeadMerge, HoldsTheLastRowsOfOtherHeads) {
    using Rows = std::vector<std::vector<double>>;
    // Each expected row has the merged time and then the three heads' times: {2, 1, 2, 1} means
    // that at 2 only the second head has a new row. When the heads begin apart, at 1, 2 and 3, the
    // first merged time is 4. A head without rows shows the time 0.
    const struct {
        const char* what;
        Times times;
        Rows rows;
    } cases[] = {
        {"all begin together",
         {{{1, 3}, {1, 2, 3}, {1, 4}}},
         {{1, 1, 1, 1}, {2, 1, 2, 1}, {3, 3, 3, 1}, {4, 3, 3, 4}}},
        {"they begin apart", {{{1, 4}, {2, 4}, {3, 4.5}}}, {{4, 4, 4, 3}, {4.5, 4, 4, 4.5}}},
        {"one has no rows", {{{1, 2}, {}, {1, 3}}}, {{2, 2, 0, 1}, {3, 2, 0, 3}}},
        {"none has", {}, {}},
    };
    for (const auto& [what, times, rows] : cases)
        EXPECT_EQ(merged(times, mergeAllTimes), rows) << what;
}
