/// From pulse heights to energies, as several modules do it.
#pragma once

#include <cstdlib>
#include <memory>
#include <string>

#include "gainfile.h"

namespace zhvgain {

/// Pulse heights are whole numbers. They are spread evenly over their unit, by the process's random
/// numbers, so that no energy is favoured.
class Spread {
public:
    int seed = 7;  ///< 0 takes the middle of each unit
    double skipped = 0;

    /// Unless another module has done it.
    void start(const char* module) const;
    double operator()(int pulseHeight) const;
};

using Gains = std::unique_ptr<zhv_gains, decltype(&std::free)>;
/// What a gain file holds, with its times as the events count theirs. Throws after a failure.
Gains readGains(const std::string& file);

/// The gain's polynomial, which is one of the pulse height plus 1: files are made for that. Throws
/// where a coefficient is missing; files needn't have those of pixels without events.
double evaluate(const zhv_gain& gain, double pulseHeight);

}  // namespace zhvgain
