#pragma once

#include <string>

namespace zrpflagpixlib {

/// What each STATUS flag means, as text for the header of flagged event files.
std::string statusDefinition();

}  // namespace zrpflagpixlib
