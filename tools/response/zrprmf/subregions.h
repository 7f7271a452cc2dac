#pragma once

#include <string>
#include <vector>

#include "weightmap.h"

namespace zrprmf {

/// The line profile in each subregion of the detector that meets a weighting map. Energies are in
/// keV; amplitudes are relative to the main peak's.
struct ResponseData {
    using Values = std::vector<std::vector<double>>;  ///< one list a subregion

    Values cornerDetx, cornerDety;  ///< four corners, in order around the subregion
    Values energy;                  ///< at which the others are given
    Values primaryFwhm;
    // Offsets are those below the photon's energy.
    Values secondaryOffset, secondaryAmp, secondaryFwhm;
    Values escapeOffset, escapeAmp, escapeFwhm;
    Values fluorOffset, fluorAmp, fluorFwhm;
    Values constAmp;  ///< of a flat shelf

    size_t size() const { return energy.size(); }
};

/// rmfparam is the parameter's value; "QUIRN" is replaced by the file that the calibration database
/// has for the observation.
ResponseData loadResponseData(std::string& rmfparam, const WeightMap& map);

}  // namespace zrprmf
