#pragma once

#include <string>

#include "qorfits.h"

namespace occurrencefiles {

/// Opens a copy of an occurrence file, for update at the occurrences, and logs what it is:
/// TELESCOP, INSTRUME, DETNAM and, if lastKeyword names one, another keyword. Throws when there are
/// no occurrences, they aren't this mission's, or some of their lists are lost.
void copyOccurrences(const std::string& infile, const std::string& outfile, qorfits::FilePtr& file,
                     const std::string& lastKeyword = "");

/// Prepares the occurrences for lists that may take so many times as many bytes.
void letListsGrow(qorfits::FilePtr file, long long factor);

/// "JVD" or "WKZ", for an INSTRUME and DETNAM. Only the strip imager's DETNAM must be in upper
/// case. Throws for other instruments and detectors.
std::string familyOf(const std::string& instrument, const std::string& detector);

}  // namespace occurrencefiles
