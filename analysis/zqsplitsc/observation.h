#pragma once

#include <optional>
#include <string>

#include "parameters.h"

namespace zqsplitsc {

/// What the events' header tells.
struct Observation {
    std::string instrument;
    std::string startDate, stopDate;
    std::optional<std::string> startTime, stopTime;  ///< where the dates don't hold them
};

void checkInputs(const Params& par);
Observation readObservation(const Params& par);
/// The file that the parameter names, or the one from the calibration database.
std::string findRangeFile(const Params& par, const Observation& observation);

}  // namespace zqsplitsc
