#pragma once

#include <string>

#include "pranzel.h"

namespace zhvevents {

/// Takes the table of leap seconds from a file, if one is named and no module has done so yet.
inline void startLeapSeconds(const std::string& file) {
    if (!file.empty() && !mission_time_init(nullptr)) mission_time_init(file.c_str());
}

}  // namespace zhvevents
