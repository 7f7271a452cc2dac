#pragma once

#include <string>
#include <vector>

namespace arf {

struct EnergyBin {
    double low, high;  ///< keV
};

/// The bins of a response matrix. kind names the sensor in the message for a file that can't be
/// opened.
std::vector<EnergyBin> readEnergyGrid(const std::string& name, const char* kind);

}  // namespace arf
