#pragma once

#include <initializer_list>
#include <string>

#include "editdescriptors/editdescriptors.h"
#include "zwio.h"

namespace quicklook {

inline void echo(const std::string& text) { zwecho_(text.data(), static_cast<int>(text.size())); }
inline void reportError(const std::string& text) {
    zwerr_(text.data(), static_cast<int>(text.size()));
}

/// Values as texts, in the fixed widths that line up below each other.
inline std::string written(const char* format,
                           std::initializer_list<editdescriptors::Value> values) {
    return editdescriptors::write(format, values).value_or("");
}

}  // namespace quicklook
