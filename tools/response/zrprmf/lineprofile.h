#pragma once

#include <vector>

#include "responsematrix/component.h"
#include "responsematrix/energygrids.h"

namespace zrprmf {

/// A smaller peak below the main one, which has the amplitude 1.
struct LowerPeak {
    double offset = 0, amplitude = 0, fwhm = 0;  ///< keV
};

/// What photons of one energy look like in one subregion.
struct LineProfile {
    double primaryFwhm = 0;  ///< keV
    LowerPeak secondary, escape, fluor;
    double constAmp = 0;  ///< of a flat shelf from the lowest channel up to the energy
};

/// Adds the profile to the row, times the weight. A part without amplitude adds nothing. Throws for
/// a profile that can't be calculated.
void makeResponse(const responsematrix::Channels& channels, double energy,
                  const LineProfile& profile, double weight, std::vector<double>& row);

}  // namespace zrprmf
