/// The columns of the event table that the search uses.
#pragma once

#include <string>

#include "parameters.h"
#include "qorfits.h"

namespace flenzor {

/// A column and the range of its values. One that isn't used has the number 0, and its only value
/// is 0.
struct RangedColumn {
    std::string name;
    int number = 0, minimum = 0, maximum = 0;

    bool isUsed() const { return number != 0; }
    long long size() const { return static_cast<long long>(maximum) - minimum + 1; }
    bool holds(int value) const { return minimum <= value && value <= maximum; }
};

struct ColumnInfo {
    double tstart = 0, tstop = 0;
    std::string time, grade;  ///< names, empty for a column that isn't used
    RangedColumn chip, x, y, channel;
    long long channelElement = 0;  ///< of a vector column, from 0 on
    GradeSelection grades{};

    bool isSelected(int channelValue, int gradeValue) const {
        return (!channel.isUsed() || channel.holds(channelValue)) &&
               (grade.empty() || (gradeValue >= 0 && gradeValue < static_cast<int>(grades.size()) &&
                                  grades[gradeValue]));
    }
};

/// Throws for a column that is missing or has no range.
ColumnInfo findColumns(qorfits::FilePtr events, const FlickParams& par);

}  // namespace flenzor
