#pragma once

#include <memory>
#include <string>
#include <vector>

#include "eventrow.h"

namespace qmvflagpix {

/// The LEDs, 1 to 4, whose pulses a file of good times lists, in its order. Sets start and stop to
/// the span of all, or leaves them below 0. Their times must count from the events' date.
std::vector<int> findLeds(const std::string& gtifile, qorfits::FilePtr events, double& start,
                          double& stop);

/// Flags the events that came while one of these LEDs shone, or within the afterglow (s) after it.
std::unique_ptr<EventCheck> checkSource(const std::string& gtifile, const std::vector<int>& leds,
                                        double afterglow);

}  // namespace qmvflagpix
