#pragma once

#include <string>
#include <vector>

#include "inputtables.h"
#include "quantities.h"

namespace dravel {

/// One row for each of the ephemeris, with the housekeeping and status that belong to it.
void writeFilterFile(const std::string& infile, const std::string& outfile,
                     const AncillaryData& data, const std::vector<FilterRow>& rows);

/// The name that later tools know the good times' table by.
std::string goodTimesName(const std::string& infile);

}  // namespace dravel
