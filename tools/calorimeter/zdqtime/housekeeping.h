#pragma once

#include <vector>

#include "libqormission/timfile.h"
#include "onperiods.h"
#include "parameters.h"
#include "qorfits.h"

namespace zdqtime {

/// The on-board clock as the tool uses it.
struct Clock {
    qormission::timfile::TimFileData table;
    double delay = 0;  ///< s, added to its times
};

/// Goes through the housekeeping table once. With calctime it turns the counters of the LEDs'
/// switches into times and writes these; with calcgti it follows the switches in histories, one for
/// each LED.
void followSwitches(const Par& par, qorfits::FilePtr housekeeping, Clock& clock,
                    std::vector<LedHistory>& histories);

}  // namespace zdqtime
