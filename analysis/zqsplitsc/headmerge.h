#pragma once

#include <array>
#include <functional>

namespace zqsplitsc {

constexpr int headCount = 3, statusCount = 13;

/// What a camera head tells at one time: its attitude, and its status, counters and levels.
struct HeadRow {
    double time = 0;
    std::array<double, 4> quaternion{};
    std::array<int, statusCount> status{};
};

/// A head's rows, in the order of their times.
struct HeadTable {
    long count;
    std::function<HeadRow(long)> read;  ///< rows count from 1
};

using HeadTables = std::array<HeadTable, headCount>;
using HeadRows = std::array<HeadRow, headCount>;
/// Receives a merged row's time and what each head tells then.
using WriteMerged = std::function<void(double, const HeadRows&)>;

/// Merges the times that all heads have.
void mergeCommonTimes(const HeadTables& tables, const WriteMerged& write);

/// Merges the times that any head has; the others show their last rows before. The heads' first
/// rows only make one of their own when all have the same time.
void mergeAllTimes(const HeadTables& tables, const WriteMerged& write);

}  // namespace zqsplitsc
