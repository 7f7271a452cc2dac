/*
 * Keeps good-time intervals in order and answers where an event lies and how much time between two
 * events they leave out. locate moves a position through the list, while pausesBetween ignores
 * that position.
 */
#include "goodtimes.h"

#include <utility>

#include "fitscalls/times.h"
#include "libqorlog_1.0/report.h"

using intervals::Interval;
using missiontimes::GoodTimes;
using qorlog::fail;

GoodTimes::GoodTimes(std::vector<Interval> list) : intervals_(intervals::sorted(std::move(list))) {}

// The position never moves back, so times must not decrease from call to call. Both ends of an
// interval count as inside.
GoodTimes::Place GoodTimes::locate(double time) {
    const size_t before = current_;
    while (current_ < intervals_.size() && time > intervals_[current_].stop) ++current_;
    const bool inside = current_ < intervals_.size() && time >= intervals_[current_].start;
    return {inside, current_ != before};
}

double GoodTimes::pausesBetween(double first, double last) const {
    return last - first - intervals::overlap(intervals_, {first, last});
}

std::vector<Interval> missiontimes::readIntervals(qorfits::FilePtr table) {
    // Read so, the good times of an output don't count as changed.
    int status = 0;
    std::vector<Interval> list =
        fitscalls::readIntervals(qorfits::cfitsioForKeywords(table), &status);
    char reason[FLEN_STATUS] = "";
    fits_get_errstatus(status, reason);
    if (status) fail("can't read START and STOP of " + qorfits::fileName(table) + ": " + reason);
    // Negated because each comparison with NaN is false. Intervals that stop before they start go
    // too; those of zero length stay.
    std::erase_if(list, [](const Interval& each) {
        return !(each.start <= each.stop);  // true for nulls
    });
    return list;
}
