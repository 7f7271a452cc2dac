#include "goodtimes.h"

#include <algorithm>
#include <utility>

GoodTimes::GoodTimes(std::vector<Interval> intervals) : intervals_(std::move(intervals)) {
    std::sort(intervals_.begin(), intervals_.end(),
              [](const Interval& a, const Interval& b) { return a.start < b.start; });
}

GoodTimes::Place GoodTimes::locate(double time) {
    const size_t before = current_;
    while (current_ < intervals_.size() && time > intervals_[current_].stop) ++current_;
    const bool inside = current_ < intervals_.size() && time >= intervals_[current_].start;
    return {inside, current_ != before};
}

double GoodTimes::pausesBetween(double first, double last) const {
    double good = 0, covered = first;
    for (const Interval& interval : intervals_) {
        const double start = std::max(interval.start, covered);
        const double stop = std::min(interval.stop, last);
        if (stop <= start) continue;
        good += stop - start;
        covered = stop;
    }
    return last - first - good;
}

std::vector<Interval> readIntervals(qorfits::FilePtr table) {
    std::vector<Interval> intervals;
    Interval interval;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "START", interval.start);
    row.connectScalar(qorfits::readOnly, "STOP", interval.stop);
    for (qorfits::firstRow(table); qorfits::readOK(table); qorfits::nextRow(table)) {
        qorfits::readRow(table);
        if (interval.start <= interval.stop) intervals.push_back(interval);  // false for nulls
    }
    return intervals;
}
