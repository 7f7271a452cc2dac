#pragma once

#include "eventfile.h"
#include "simevents.h"

namespace branchlib {

/// The events of an open simulated file, each on its pixel.
simevents readSimulated(qorfits::FilePtr events, infileData& input);

/// The name of the copy that gets the graded events.
std::string copyName(qorfits::FilePtr input);
/// Creates the copy with the events in their order.
void writeSim(const Par& par, qorfits::FilePtr input, const simevents& events,
              qorfits::FilePtr& output);

}  // namespace branchlib
