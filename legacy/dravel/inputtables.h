/// The ancillary file: ephemeris, aspect, housekeeping, rates and status. Rows without a time or a
/// pointing are left out.
#pragma once

#include <climits>
#include <string>
#include <vector>

#include "quantities.h"

namespace dravel {

/// Columns behind the time of a housekeeping table, by name and value.
struct Housekeeping {
    static constexpr int undefined = INT_MIN;
    std::vector<std::string> names;
    std::vector<std::vector<int>> rows;
};

struct AncillaryData {
    Tables tables;
    Housekeeping hkp, hksta;
    double mjdRef;  ///< what times in the file count from
    std::string telescop, instrume, detnam;
};

/// What fails throws a taskrun::Failure.
AncillaryData readTables(const std::string& infile);

}  // namespace dravel
