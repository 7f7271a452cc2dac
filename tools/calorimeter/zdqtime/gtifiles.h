#pragma once

#include <string>

#include "onperiods.h"
#include "parameters.h"
#include "qorfits.h"
#include "qortime.h"

namespace zdqtime {

/// A coarse file holds the times in which an LED was switched on, a fine one those of its pulses.
enum class GtiKind { coarse, fine };

/// A file with a table for each LED, which take over what the housekeeping says of the observation.
void create_gti_file(const std::string& name, GtiKind kind, qorfits::FilePtr housekeeping,
                     qorfits::FilePtr& file);

/// What turns mission times into dates.
struct Calendar {
    qortime::QorDateTime epoch;
    qortime::leapsec::LeapSecTable leapSeconds;
};

/// Fills the LED's table.
void writeGti(const Par& par, GtiKind kind, int led, const std::vector<OnPeriod>& periods,
              Calendar& calendar, qorfits::FilePtr file);

}  // namespace zdqtime
