#pragma once

#include <string>
#include <vector>

namespace zqsplitsc {

/// A row of the range calibration: a condition on a column, and what joins it to the next one.
struct RangeRow {
    std::string column, condition;
    std::string joinInGroup;  ///< to the next row of its group
    int group;                ///< neighbours of one number belong together
    std::string joinGroups;   ///< to the next group, in a group's last row
};

/// The groups in parentheses, with what joins them.
std::string expressionOf(const std::vector<RangeRow>& rows);

/// The expression for a combination of camera heads, from the range calibration.
std::string readExpression(const std::string& rangeFile, int combination);

}  // namespace zqsplitsc
