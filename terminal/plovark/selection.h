/// Event files, and the events of good times in them.
#pragma once

#include <string>
#include <vector>

#include "arithmetic/intervals.h"

namespace plovark {

using intervals::Interval;

/// HDUs count from 1.
struct EventFile {
    std::string name;
    int events = 0;
    int goodTimes = 0;  ///< 0 when there is none
    /// The file's good times; without such a table, all of its time.
    std::vector<Interval> own;
    bool hasMoreGoodTimes = false;  ///< in further tables, which don't count
};

EventFile findEvents(const std::string& name);

struct GoodTimes {
    std::vector<Interval> list;
    bool isFirstOfSeveral;  ///< tables; the others don't count
};

/// The good times of another file, which must count from the same epoch.
GoodTimes readGoodTimes(const std::string& name, const EventFile& events);

struct EventCount {
    long long kept, all;
};

/// Writes a file with the events inside these intervals. They follow the events, as third HDU; then
/// come all others of the event file, if wanted.
EventCount saveEvents(const EventFile& file, const std::vector<Interval>& good, bool isComplete,
                      const std::string& output);

}  // namespace plovark
