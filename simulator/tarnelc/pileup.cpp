/*
 * Orders events by time and flags those that pile up in a detector pixel; countSettled tells how
 * many can't be touched by later events, so only the others must be passed to flag_pileup again.
 */
#include "pileup.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

void tarnelc::sort_events_by_time(std::span<Event> events) {
    std::ranges::stable_sort(events, {}, &Event::time);
}

long tarnelc::flag_pileup(std::span<Event> events, double window) {
    std::vector<std::pair<int, std::uint32_t>> order;  // pixels and their events' places
    for (std::size_t i = 0; i < events.size(); ++i)
        order.emplace_back(events[i].pixel, static_cast<std::uint32_t>(i));
    // Pairs sort by pixel, then by place, so a pixel's events stand together and keep their order
    // of time.
    std::ranges::sort(order);
    long flagged = 0;
    for (std::size_t first = 0, next = 0; first < order.size(); first = next) {
        const Event& earliest = events[order[first].second];
        next = first + 1;
        // What it piles up with is settled already, and out of reach for the next ones.
        if (earliest.hasEarlier) continue;
        // The window runs from the group's first event and isn't extended: with a window of 1,
        // times 0, 0.6 and 1.2 group the first two, and 1.2 starts anew.
        const auto belongs = [&](const Event& event) {
            return event.pixel == earliest.pixel && event.time - earliest.time < window;
        };
        while (next < order.size() && belongs(events[order[next].second])) ++next;
        if (next - first < 2) continue;
        for (std::size_t i = first; i < next; ++i) {
            Event& event = events[order[i].second];
            flagged += !event.isPiledUp;
            event.isPiledUp = true;
            event.hasEarlier = i > first;
        }
    }
    return flagged;
}

std::size_t tarnelc::countSettled(std::span<const Event> events, double time, double window) {
    const auto isSettled = [&](const Event& event) { return time - event.time >= window; };
    return std::ranges::partition_point(events, isSettled) - events.begin();
}
