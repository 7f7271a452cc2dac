#pragma once

#include <array>
#include <string>
#include <vector>

#include "qorqmv.h"

namespace qmvseccor {

constexpr int timeBins = 1024;

/// What a pulse leaves for those that follow it, for a range of its height.
struct PulseInfo {
    int lowestPha = 0, highestPha = 0;
    int offset = 0;                     ///< added to the number of the time bin
    std::array<int, timeBins> pulse{};  ///< by time since the pulse, in 1/32767 of its height
};

/// By pixel, in the order of the file.
using AllPulseInfo = std::array<std::vector<PulseInfo>, qorqmv::pixelCount>;

/// Reads the extension that the name selects, else SECPULSE.
void loadPulseFile(const std::string& file, AllPulseInfo& pulses);

}  // namespace qmvseccor
