#pragma once

#include "parameters.h"
#include "simulation/random.h"

namespace mirvask {

/// Computes what the parameters ask for and writes all outputs. Returns whether there are point
/// sources; without any, they have no lists. Throws a Failure.
bool buildBackground(Params& par, simulation::Random& random);

}  // namespace mirvask
