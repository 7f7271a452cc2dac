#pragma once

#include <string>

#include "libzwutils_2.7/outputs.h"
#include "parametervalues/referencefile.h"
#include "pranzel.h"

namespace zhvevents {

/// Takes the table of leap seconds from a file, if one is named and no module has done so yet.
inline void startLeapSeconds(const std::string& parameter) {
    if (parameter.empty() || mission_time_init(nullptr)) return;
    const std::string file = parametervalues::findReferenceFile(parameter, "leapsec.fits");
    zwutils::noteInput(file);
    mission_time_init(file.c_str());
}

}  // namespace zhvevents
