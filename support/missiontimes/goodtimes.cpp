#include "goodtimes.h"

#include <utility>

#include "libqorfits_1.0/readtable.h"

using intervals::Interval;
using missiontimes::GoodTimes;

GoodTimes::GoodTimes(std::vector<Interval> list) : intervals_(intervals::sorted(std::move(list))) {}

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
    std::vector<Interval> list;
    Interval interval;
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "START", interval.start);
    row.connectScalar(qorfits::readOnly, "STOP", interval.stop);
    qorfits::forEachRow(table, [&] {
        if (interval.start <= interval.stop) list.push_back(interval);  // false for nulls
    });
    return list;
}
