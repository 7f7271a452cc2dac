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
};

void sort_events_by_time(std::span<Event> events);

/// Flags the events that share a detector pixel and come less than the window after the first of
/// them. Takes and leaves them in the order of time. A flag that is set stays. Returns how many
/// were flagged now.
long flag_pileup(std::span<Event> events, double window);

}  // namespace tarnelc
