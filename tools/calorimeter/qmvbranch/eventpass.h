#pragma once

#include "eventfile.h"
#include "ratios.h"
#include "simevents.h"

namespace branchlib {

/// Events of a source without an input file, in time order.
simevents drawEvents(const Par& par, const PixelValues& cumFrac);

/// Adds cross-talk to simulated events and grades and counts all. The events get their grades.
Nevtgr gradeEvents(const Par& par, const PixelNumbers& quadrant, simevents& events);

/// Counts the events of an open real file by the grades that they have.
Nevtgr countReal(const Par& par, qorfits::FilePtr events, infileData& input);

enum class EventClass { good, bad, crosstalk };
EventClass classifyStatus(const char* status);

void logCounts(const Nevtgr& counts);

}  // namespace branchlib
