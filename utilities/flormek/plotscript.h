#pragma once

#include "parameters.h"

namespace flormek {

/// Writes vis.gnu in the current folder, which draws the input's and the output's intervals.
void writePlotScript(const InversionParams& par);

}  // namespace flormek
