#pragma once

#include <cstddef>
#include <vector>

#include "qorfits.h"

struct Interval {
    double start = 0, stop = 0;  // s; both ends belong to it
};

/// Good-time intervals, walked through once along with events in time order.
class GoodTimes {
public:
    explicit GoodTimes(std::vector<Interval> intervals);

    struct Place {
        bool inside;
        bool crossed;  ///< first time past the end of an interval
    };
    Place locate(double time);

    /// Seconds between two times that lie in no interval.
    double pausesBetween(double first, double last) const;

private:
    std::vector<Interval> intervals_;
    size_t current_ = 0;
};

/// The intervals in order, each without what an earlier one covers.
std::vector<Interval> withoutOverlaps(std::vector<Interval> intervals);

/// The START and STOP columns of the current table.
std::vector<Interval> readIntervals(qorfits::FilePtr table);
