/*
 * Collects events in one queue for each split value and hands groups of them to a fit callback. An
 * added event can first end a group at a gap and then complete a regular one; the ends of an
 * interval and of the data fit what is left. The callback gets the whole queue and the number of
 * events to use from its front.
 */
#include "eventgroups.h"

#include <algorithm>
#include <utility>

#include "libqorlog_1.0/report.h"

namespace gaingroups {

int GroupRules::eventsLeaving() const {
    // Returns early, as 100 - overlap would be above 100 here and take out more than the group.
    if (overlap < 0) return eventCount;
    // The fraction is cut off: an overlap of 99.5 leaves 0 percent, which the minimum of 1 turns
    // into one event, so that each regular group shortens the queue.
    const long long percentage = static_cast<long long>(std::max(100 - overlap, 0.0));
    return static_cast<int>(std::max(eventCount * percentage / 100, 1LL));
}

EventGroups::EventGroups(GroupRules rules, Words words, Fit fit)
    : rules_(rules), words_(std::move(words)), fit_(std::move(fit)) {}

void EventGroups::fitGroup(const std::vector<qorgain::EventData>& queue, int count) {
    logInfo(3) << "Processing group: " << words_.splitValue << "=" << queue[0].splitValue
               << ", npoints=" << count << std::endl;
    fit_(queue, count);
}

bool EventGroups::gapBefore(const qorgain::EventData& event) const {
    const auto queue = queues_.find(event.splitValue);
    return rules_.gap > 0 && queue != queues_.end() && !queue->second.empty() &&
           event.time - queue->second.back().time > rules_.gap;
}

void EventGroups::add(const qorgain::EventData& event) {
    std::vector<qorgain::EventData>& queue = queues_[event.splitValue];
    if (gapBefore(event)) {
        logInfo(3) << std::endl;
        // A gap has all waiting events fitted, even when they are fewer than fewest.
        fitGroup(queue, static_cast<int>(queue.size()));
        queue.clear();
    }
    queue.push_back(event);
    // With eventCount 10 and fewest 5 the 16th event starts a fit of the first 10, and without
    // overlap 6 stay, enough for a last group. The sum of two ints may not fit an int.
    const long long enough = static_cast<long long>(rules_.eventCount) + rules_.fewest;
    if (static_cast<long long>(queue.size()) <= enough) return;
    logInfo(3) << std::endl;
    fitGroup(queue, rules_.eventCount);
    queue.erase(queue.begin(), queue.begin() + rules_.eventsLeaving());
}

void EventGroups::endInterval() {
    logInfo(3) << std::endl;
    logInfo(3) << "GTI boundary crossed, processing all " << words_.everyQueue << std::endl;
    for (auto& [splitValue, queue] : queues_) {
        const int count = static_cast<int>(queue.size());
        if (count < rules_.fewest) {
            logInfo(3) << "Skipping group; too few events: " << words_.splitValue << "="
                       << splitValue << ", " << words_.skippedSize << "=" << count << std::endl;
        } else if (count > 0) {
            // The queue can't be empty here, even if fewest is 0; fitGroup needs that, because it
            // reads queue[0].
            fitGroup(queue, count);
            queue.clear();
        }
    }
}

void EventGroups::endData() {
    logInfo(3) << std::endl;
    logInfo(3) << "Finished reading file; process remaining non-empty queues" << std::endl;
    logInfo(3) << std::endl;
    for (auto& [splitValue, queue] : queues_) {
        const int count = static_cast<int>(queue.size());
        if (count == 0 || count < rules_.fewest) continue;
        logInfo(3) << std::endl;
        fitGroup(queue, count);
        queue.clear();
    }
}

}  // namespace gaingroups
