/// Events and their pile-up.
#pragma once

#include <span>

#include "geometry.h"

namespace tarnelc {

struct Event {
    double time;  ///< seconds from the start of the exposure
    Pixel sky;    ///< in the event list's image
    int pixel;    ///< the detector pixel's number
    int channel;
    bool isPiledUp = false;
    bool hasEarlier = false;  ///< it piles up with one before it
};

void sort_events_by_time(std::span<Event> events);

/// Flags the events that share a detector pixel and come less than the window after the first of
/// them. Takes and leaves them in the order of time. A flag that is set stays. Returns how many
/// were flagged now.
long flag_pileup(std::span<Event> events, double window);

/// How many of the first events are so early that none from a time on piles up with them. The
/// others are to be flagged again with those that follow.
std::size_t countSettled(std::span<const Event> events, double time, double window);

}  // namespace tarnelc
