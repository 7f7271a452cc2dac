#pragma once

#include <vector>

#include "parameters.h"
#include "pixelarray.h"

namespace branchlib {

struct SimulatedEvent {
    double m_time = 0;
    int m_pixel = 0;
    long long m_x = 0, m_y = 0, m_pi = 0;  ///< 0 for an event that isn't from a file
    int m_pileup = 0;                      ///< 1 for what was several events
    int m_itype = 0;
};
using simevents = std::vector<SimulatedEvent>;

// These merge the events of a pixel that follow each other within dtmerge, as long as all of them
// span less than dtmax. The result has the time of their first, and is in no order.

/// For events that aren't from a file, in time order.
simevents mergeNone(const Par& par, const simevents& events);
/// For events of a file. The result has the mean position and the energy of all; it is left out
/// when that reaches maxenergy.
simevents mergeSim(const Par& par, simevents events);

/// Puts merged events in time order.
void sortSim(simevents& events);

/// An event as a pixel sees it: an original one or the cross-talk of its neighbour's.
struct PixelEvent {
    double time;
    int original;  ///< its place among the simevents
    int pixel;
    bool isCrosstalk;
    int itype = 0;
};

/// All events and the cross-talk that they cause, in the order of the events.
std::vector<PixelEvent> addCrosstalk(const Par& par, const PixelNumbers& quadrant,
                                     const simevents& events);

/// Puts the events in time order and grades each by the intervals to the ones before and after it
/// in its pixel.
void grade(const Par& par, std::vector<PixelEvent>& events);

}  // namespace branchlib
