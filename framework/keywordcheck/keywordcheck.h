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

/// Throws in the caller's name when the times of two tables can't be compared, because they count
/// from different dates (MJDREF and TIMEZERO). A table that tells no date is trusted. The message
/// names the file of the second one: the first may be the output, a copy of an input.
void requireSameEpoch(qorfits::FilePtr table, qorfits::FilePtr joined,
                      std::source_location where = std::source_location::current());

/// As messages name them: "A", "A or B", "A, B, or C".
std::string alternatives(const std::vector<std::string>& names);
