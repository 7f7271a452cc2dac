#pragma once

#include <array>
#include <string>
#include <vector>

namespace wkzarfgen {

inline constexpr int unitCount = 3;
/// In a row of a matrix; also the most energies.
inline constexpr long long maxElements = 2048;

/// The response file of each camera unit that is to be processed; the other names are empty.
struct ResponseFiles {
    std::array<std::string, unitCount> units;
    long long energyCount = 0;
};

/// Reads of each file which unit it is for, and checks its matrix. unit is 1 to 3, or 0 for all.
ResponseFiles findResponseFiles(const std::vector<std::string>& files, int unit);

}  // namespace wkzarfgen
