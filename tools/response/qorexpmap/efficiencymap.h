#pragma once

#include "instruments.h"
#include "keywordvalues.h"
#include "merzoq.h"
#include "parameters.h"

namespace qorexpmap {

/// The share of photons that each pixel detects, averaged over the spectrum: [x][y] in DET pixels.
/// par gets the calibration files that were found.
merzoq::Image<double> calcEfficiencyMap(Params& par, const KeywordValues& values,
                                        const Instrument& instrument);

}  // namespace qorexpmap
