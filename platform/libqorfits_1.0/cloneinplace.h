#pragma once

#include <string>

#include "qorfits.h"

#pragma GCC visibility push(default)
namespace qorfits {

/// As clone with room, for tools that edit in place: the output may be the input itself.
void cloneInPlace(const std::string& input, const std::string& output, FilePtr* file);

}  // namespace qorfits
#pragma GCC visibility pop
