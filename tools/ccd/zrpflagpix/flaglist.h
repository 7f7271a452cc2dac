#pragma once

#include <string>
#include <vector>

#include "pixelstatusmap.h"

namespace zrpflagpixlib {

/// Reads flag numbers and ranges of them, such as "1:3,7", and returns them less 1: the flags' bits
/// in a status word. Throws for what is no flag.
std::vector<int> parseNumberList(const std::string& text);

/// The word with the given bits.
StatusWord wordOfBits(const std::vector<int>& bits);

}  // namespace zrpflagpixlib
