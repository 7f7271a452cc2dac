#pragma once

#include <source_location>
#include <string>
#include <vector>

namespace occurrencefiles {

/// Throws in the caller's name unless a keyword of the occurrences has one of the legal values.
void checkKeyword(const std::string& keyword, const std::string& value,
                  const std::vector<std::string>& legal,
                  std::source_location where = std::source_location::current());

}  // namespace occurrencefiles
