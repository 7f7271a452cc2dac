#pragma once

#include <string>

#include "parametervalues/calibrationparameter.h"

/// The calibration file to open: the name itself, or for "QUIRN", in any case, what the calibration
/// database holds for the other arguments, with its extension, as in "surface.fits[1]". fileType is
/// for messages. "-" stands for any value; datetime is "now", "-", a date, or a date and time
/// joined by "T".
std::string resolve(const std::string& filename, const std::string& filetype,
                    const std::string& instrument, const std::string& detnam,
                    const std::string& codename, const std::string& datetime,
                    const std::string& expression, const std::string& telescope);

/// The same for the value of a parameter, which takes the file's name.
std::string resolveLogged(const std::string& parameter, const std::string& value,
                          const CalibrationQuery& query);
