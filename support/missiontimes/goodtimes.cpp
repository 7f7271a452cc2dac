#include "goodtimes.h"

#include <algorithm>
#include <utility>

#include "libqorfits_1.0/readtable.h"

GoodTimes::GoodTimes(std::vector<Interval> intervals) : intervals_(std::move(intervals)) {
    std::ranges::sort(intervals_, {}, &Interval::start);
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

std::vector<Interval> withoutOverlaps(std::vector<Interval> intervals) {
    std::ranges::sort(intervals, {}, &Interval::start);
    std::vector<Interval> rest;
    for (Interval interval : intervals) {
        if (!rest.empty()) {
            if (interval.stop <= rest.back().stop) continue;
            interval.start = std::max(interval.start, rest.back().stop);
        }
        rest.push_back(interval);
    }
    return rest;
}

std::vector<Interval> readIntervals(qorfits::FilePtr table) {
    std::vector<Interval> intervals;
    Interval interval;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "START", interval.start);
    row.connectScalar(qorfits::readOnly, "STOP", interval.stop);
    qorfits::forEachRow(table, [&] {
        if (interval.start <= interval.stop) intervals.push_back(interval);  // false for nulls
    });
    return intervals;
}
