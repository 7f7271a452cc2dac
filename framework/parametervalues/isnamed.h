#pragma once

#include <strings.h>

#include <string>

/// Whether a text is the name, in any case of letters.
inline bool isNamed(const std::string& text, const char* name) {
    return strcasecmp(text.c_str(), name) == 0;
}

/// Whether a parameter says that there is no such file.
inline bool isNone(const std::string& value) { return isNamed(value, "NONE"); }
