#pragma once

#include <functional>

namespace timedrows {

struct RowTime {
    long row;
    double time;
};

/// The last of the rows from low to high that isn't later than time, where
/// low.time <= time < high.time and times rise with the rows. timeOfRow is asked for as few rows as
/// possible, most of them side by side: for rows at steady intervals two or three.
long findRowBefore(double time, RowTime low, RowTime high,
                   const std::function<double(long)>& timeOfRow);

}  // namespace timedrows
