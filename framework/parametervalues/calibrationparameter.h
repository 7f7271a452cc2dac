#pragma once

#include <string>

#include "libzwutils_2.7/calibrationsearch.h"

namespace parametervalues {

inline const calibration::Query leapSecondQuery{
    .fileType = "leap second", .instrument = "INS", .codeName = "LEAPSECS", .telescope = "GEN"};

/// The file that the parameter names or, where it says "QUIRN", the calibration database. Its name
/// becomes the parameter's value.
std::string resolveParameter(const std::string& parameter, const std::string& value,
                             const calibration::Query& query);

/// The best file of the calibration database, without its extension.
std::string queryCalibrationFile(const calibration::Query& query);

}  // namespace parametervalues
