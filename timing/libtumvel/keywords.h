#pragma once

#include <string>

#include "fitscalls/fitscalls.h"

namespace tumvel {

/// A keyword of the current HDU as text; empty when it is missing.
inline std::string keywordText(fitsfile* file, const std::string& key) {
    return fitscalls::readKey<std::string>(file, key).value_or("");
}

}  // namespace tumvel
