#pragma once

#include <string>

/// What the calibration database is asked for; "-" fits everything.
struct CalibrationQuery {
    std::string fileType;  ///< for messages
    std::string instrument, codeName;
    std::string date = "-";
    std::string expression = "-";
    std::string telescope = "QORVAN";
    std::string detector = "-";
};

inline const CalibrationQuery leapSecondQuery{
    .fileType = "leap second", .instrument = "INS", .codeName = "LEAPSECS", .telescope = "GEN"};

/// The file that the parameter names or, where it says "QUIRN", the calibration database. Its name
/// becomes the parameter's value.
std::string resolveParameter(const std::string& parameter, const std::string& value,
                             const CalibrationQuery& query);
