#pragma once

#include <source_location>
#include <string>
#include <vector>

#include "qorfits.h"

/// Returns the keyword's value. Throws in the caller's name unless it is one of the legal ones;
/// place is what the message calls the file.
std::string requireKeyword(qorfits::FilePtr file, const std::string& keyword,
                           const std::vector<std::string>& legal, const std::string& place,
                           std::source_location where = std::source_location::current());

/// As messages name them: "A", "A or B", "A, B, or C".
std::string alternatives(const std::vector<std::string>& names);
