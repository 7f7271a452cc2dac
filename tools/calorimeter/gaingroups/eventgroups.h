#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "qorgain.h"

namespace gaingroups {

struct GroupRules {
    int eventCount = 1;  ///< events of a regular group
    int fewest = 0;      ///< events worth fitting at the end of an interval or of the data
    double gap = 0;      ///< seconds without an event that end a group; 0 or less: none does
    double overlap = 0;  ///< percentage of a regular group that the next one keeps; negative: none

    /// Events that leave the queue after a regular group, at least 1.
    int eventsLeaving() const;
};

/// Queues of events by their split value, each fitted in groups.
///
/// Events come in time order. A group is complete when its queue holds eventCount + fewest events
/// and one more, when the next event comes after a gap, at the end of a good-time interval, and at
/// the end of the data.
class EventGroups {
public:
    /// Fits the first count events; count is at least 1.
    using Fit = std::function<void(const std::vector<qorgain::EventData>& events, int count)>;
    /// What the log calls a split value, a group's size and all queues.
    struct Words {
        std::string splitValue, skippedSize, everyQueue;
    };

    EventGroups(GroupRules rules, Words words, Fit fit);

    /// Whether adding this event will first end a group because of a gap.
    bool gapBefore(const qorgain::EventData& event) const;
    void add(const qorgain::EventData& event);
    /// Fits all queues with events enough; the others go on into the next interval.
    void endInterval();
    void endData();

private:
    void fitGroup(const std::vector<qorgain::EventData>& queue, int count);

    GroupRules rules_;
    Words words_;
    Fit fit_;
    std::map<int, std::vector<qorgain::EventData>> queues_;
};

}  // namespace gaingroups
