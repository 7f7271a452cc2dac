#pragma once

#include <memory>
#include <string>

#include "teldef.h"

namespace trasvfits {

/// Throws a message that names the file and what is wrong with it.
std::unique_ptr<TELDEF2> readDefinition(const std::string& filename);
double readFormatVersion(const std::string& filename);

}  // namespace trasvfits
