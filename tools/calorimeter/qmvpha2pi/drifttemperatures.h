#pragma once

#include <array>
#include <string>
#include <vector>

#include "qorqmv.h"

namespace qorqmv {

/// How a pixel's temperature (K) went; times (s) rise.
struct TempDataPixel {
    std::vector<double> times, temperatures;
};

/// A drift table.
struct TempDataAllPixels {
    std::string calibrationType;
    long long temperatureIndex = 0;  ///< gain temperature that the table was made with, from 1
    std::array<TempDataPixel, pixelCount> pixels;  ///< without times where the table has no pixel
};

/// Reads the table of a file by qmvgain. method, FIT or AVERAGE, chooses between its temperatures.
TempDataAllPixels loadTempData(const std::string& file, const std::string& method);

/// Looks up a pixel's temperature event by event.
class TemperatureSearch {
public:
    /// Beyond the first and the last entry the temperature stays the same, or with extrapolate
    /// follows the line through the nearest two.
    TemperatureSearch(const TempDataPixel& history, bool extrapolate)
        : times_(history.times), temperatures_(history.temperatures), extrapolate_(extrapolate) {}

    bool isEmpty() const { return times_.empty(); }
    struct Place {
        double temperature;  ///< K
        double gap;          ///< s to the nearer of the two entries around the time
    };
    /// The search goes on from the last event, which makes it fast for events in time order.
    Place locate(double time);

private:
    const std::vector<double>& times_;
    const std::vector<double>& temperatures_;
    bool extrapolate_;
    size_t entry_ = 0;  ///< the one before the last event
};

}  // namespace qorqmv
