/// What the input files tell of an observation.
#pragma once

#include <string>
#include <vector>

namespace qvz {

/// What the observation block has no place for.
struct Observation {
    std::string telescope;
    std::string timeReference = "LOCAL", assignment = "SATELLITE";
    bool isGainApplied = false, isClockApplied = false;
    bool isBarycentric = false, hasCorrectedColumn = false;
    double relativeError = 0, absoluteError = 0;  ///< of the times
};

enum class Product { lightCurve, spectrum };

/// Reads the first input, and the last one for the end. Also fills the observation block; its time
/// system and unit keep what they have where the file doesn't know them. Missing keywords are
/// reported. Throws cfaces::Failure for a file that can't be opened.
Observation readObservation(const std::vector<std::string>& inputs, Product product);

}  // namespace qvz
