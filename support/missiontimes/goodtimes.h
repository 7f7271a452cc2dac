#pragma once

#include <cstddef>
#include <vector>

#include "arithmetic/intervals.h"
#include "qorfits.h"

namespace missiontimes {

/// Good-time intervals, walked through once along with events in time order.
class GoodTimes {
public:
    explicit GoodTimes(std::vector<intervals::Interval> list);

    struct Place {
        bool inside;
        bool crossed;  ///< first time past the end of an interval
    };
    Place locate(double time);

    /// Seconds between two times that lie in no interval.
    double pausesBetween(double first, double last) const;

private:
    std::vector<intervals::Interval> intervals_;
    size_t current_ = 0;
};

/// The START and STOP columns of the current table, in seconds, without intervals that lack one.
std::vector<intervals::Interval> readIntervals(qorfits::FilePtr table);

}  // namespace missiontimes
