#pragma once

#include <string>

/// The value itself or, where it is REFDATA in any letter case, the path of the named file in the
/// folder that the environment variable ZEMP_DATA tells.
std::string findReferenceFile(const std::string& value, const std::string& name);

/// The best file of the calibration database; kind is what messages call it.
std::string queryCalibrationFile(const std::string& kind, const std::string& telescope,
                                 const std::string& instrument, const std::string& codeName);
