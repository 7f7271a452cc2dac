#pragma once

#include <vector>

#include "testing/testevents.h"

// Observations from TIME 1000 to 2000.

/// Events of the calorimeter's pixels. An ordinary one is a good high resolution event of pixel 0
/// with a pulse height of 12000 and no energy yet.
FitsTable calorimeterEvents(const std::vector<EventValues>& events);

/// Events of the anti-coincidence detector. An ordinary one is a good pulse on board A, 900 above
/// its pedestal, without PHA and PI yet.
FitsTable anticoEvents(const std::vector<EventValues>& events);
