#pragma once

#include <vector>

#include "testing/fitstable.h"

/// A free-running clock whose frequency follows its temperature, which swings by 5 degrees around
/// 20, once in 40,000 s.
struct DriftingClock {
    double counterAtZero = 0;  ///< at mission time 0

    static double temperature(double time);
    static double frequency(double temperature);  ///< Hz
    /// Ticks with the fraction of the next one, counted on past 2^32.
    double counter(double time) const;
};

/// The frequency that the quartz clock measures at whole seconds.
FitsTable quartzHousekeeping(const std::vector<double>& times);
/// The temperature of the clock.
FitsTable temperatureHousekeeping(const std::vector<double>& times);
