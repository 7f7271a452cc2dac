#pragma once

#include <string>

#include "libzwutils_2.7/calibrationsearch.h"

namespace mirrortools {

/// The calibration file that a parameter's value stands for, which becomes its value: the value
/// itself or, for "QUIRN" in any case, what the calibration database holds, with its extension, as
/// in "surface.fits[1]". The query's date may also be a day alone, and "now" in any case.
std::string resolveLogged(const std::string& parameter, const std::string& value,
                          const calibration::Query& query);

}  // namespace mirrortools
