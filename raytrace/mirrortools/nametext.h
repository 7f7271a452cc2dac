#pragma once

#include <string>

#include "qorgen.h"
#include "qorlog.h"

inline bool isEqualNoCase(const std::string& a, const std::string& b) {
    return qorgen::strtoupper(a) == qorgen::strtoupper(b);
}

/// What follows the last slash or backslash.
inline std::string stripDirectory(const std::string& path) { return qorlog::strip_path(path); }
