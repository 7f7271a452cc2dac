#pragma once

#include <vector>

namespace flenzor {

/// When a pixel flickers, and how many events it has at other times.
struct FlickerInterval {
    double start, stop;
    int outsideCount = 0;
};

/// Takes the times of a pixel's events in their order.
/// Splits the times between events into those of one interval and the others, so that both groups
/// vary least. The interval, or what lies outside it, is where events follow each other quickly;
/// where the groups' means differ by less than sigma tells, it is the whole phase.
FlickerInterval find_flicker_interval(const std::vector<double>& times, double phaseStart,
                                      double phaseStop, double sigma);

}  // namespace flenzor
