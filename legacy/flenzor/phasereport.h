#pragma once

#include <string>
#include <vector>

#include "search.h"

namespace flenzor {

/// A table with a column for each chip and, for several of them, their total.
std::vector<std::string> describeResults(const std::vector<ChipResult>& chips,
                                         const std::string& chipName, int firstChip);

/// Such a line in pieces that a HISTORY card can hold.
std::vector<std::string> brokenForHistory(const std::string& line);

}  // namespace flenzor
