#pragma once

#include <optional>

#include "arithmetic/intervals.h"
#include "qorqmv.h"

/// Values of the counter that numbers the samples of the calorimeter's signals. The signals run
/// through a ring buffer, and what happens in them is recorded as a position there: 18 bits of
/// samples within a lap, then the laps, of which six bits count.
namespace qmvsamcnt {

/// The buffer when a row was recorded.
struct Buffer {
    long long writePosition = 0;
    long long sampleCount = 0;  ///< at the start of the lap that is written
};

/// How many laps ago a position was written, from 0 to 63.
int lapsSince(long long position, const Buffer& buffer);
/// The counter at a position. Nothing when it lies more than four laps back or one ahead.
std::optional<double> countAt(long long position, const Buffer& buffer);

/// A pulse, as far as its start depends on it.
struct Pulse {
    int pixel = 0, grade = 0;
    double riseTime = 0, steepest = 0;
};
/// Samples from a pulse's start to its trigger. Other grades than 0 to 4 have none.
double triggerDelay(const Pulse& pulse, const qorqmv::samcntcoeff::Coefficients& coefficients);

/// In 1/16 of a sample.
struct Verniers {
    int start, stop;
};
/// An interval in which events were lost, from the positions of its ends. One that is too short for
/// its verniers is a single moment. Nothing when the positions can't be right.
std::optional<intervals::Interval> lostInterval(long long start, long long stop,
                                                const Buffer& buffer, const Verniers& verniers);

constexpr double vernierUnit = 0.0625;  ///< samples

}  // namespace qmvsamcnt
