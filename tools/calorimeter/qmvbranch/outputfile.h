#pragma once

#include "qorfits.h"
#include "ratios.h"

namespace branchlib {

/// Creates par.outfile with the tables BRANCHEST and BRANCHCALC. It takes its place when the caller
/// closes it.
void writeOutput(const Par& par, const PixelArray& pixels, const outputVars& results,
                 qorfits::FilePtr& output);

}  // namespace branchlib
