#pragma once

#include <vector>

namespace flenzor {

/// The events of one pixel in the order of their rows.
struct PixelEvents {
    std::vector<double> times;
    std::vector<int> channels;
};

/// When a pixel flickers, and its events at other times.
struct FlickerInterval {
    double start, stop;
    int outsideCount = 0;
    long long outsideChannels = 0;  ///< sum of their channels
};

/// Splits the times between events into those of one interval and the others, so that both groups
/// vary least. The interval, or what lies outside it, is where events follow each other quickly;
/// where the groups' means differ by less than sigma tells, it is the whole phase.
FlickerInterval find_flicker_interval(const PixelEvents& events, double phaseStart,
                                      double phaseStop, double sigma);

}  // namespace flenzor
