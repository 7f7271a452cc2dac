/*
 * Turns positions in the ring buffer into values of the sample counter. countAt finds how many
 * laps lie between a position and the write position, then moves the count known for the written
 * lap by that many laps. lostInterval applies this to both ends of an interval. triggerDelay works
 * apart from the buffer, on a pulse's shape and its pixel's coefficients.
 */
#include "samplecount.h"

#include <cmath>

namespace {

constexpr int lapBits = 18;
constexpr long long lapLength = 1LL << lapBits, laps = 64;

/// The counted bits of the lap.
long long lapOf(long long position) { return (position >> lapBits) & (laps - 1); }

}  // namespace

int qmvsamcnt::lapsSince(long long position, const Buffer& buffer) {
    // The mask wraps negative differences: written lap 0 less lap 63 is -63, which becomes 1.
    return static_cast<int>((lapOf(buffer.writePosition) - lapOf(position)) & (laps - 1));
}

std::optional<double> qmvsamcnt::countAt(long long position, const Buffer& buffer) {
    constexpr long long oneAhead = laps - 1, longestAgo = 4;
    long long lapsBack = lapsSince(position, buffer);
    // A position one lap ahead shows up as 63 laps back.
    if (lapsBack == oneAhead)
        lapsBack = -1;
    else if (lapsBack > longestAgo)
        return {};
    // Converting before adding keeps a huge count in a damaged row from overflowing an integer.
    return static_cast<double>(buffer.sampleCount) - static_cast<double>(lapsBack * lapLength) +
           static_cast<double>(position & (lapLength - 1));
}

double qmvsamcnt::triggerDelay(const Pulse& pulse,
                               const qorqmv::samcntcoeff::Coefficients& coefficients) {
    const int pixel = pulse.pixel;
    const auto delay = [&](double a, double b, double c) {
        // Seven bits hold the rise time.
        const double riseTime = std::fmod(pulse.riseTime, 128);
        // With a = 4, b = 10, c = 1000, rise time 130 and steepness 5 this is 1000 + 2 * 1 + 50 =
        // 1052.
        return c + (riseTime * (a * 0.25) + b * pulse.steepest);
    };
    switch (pulse.grade) {
        case qorqmv::highPrimary:
            return delay(coefficients.aHigh[pixel], coefficients.bHigh[pixel],
                         coefficients.cHigh[pixel]);
        case qorqmv::midPrimary:
        case qorqmv::midSecondary:
            return delay(coefficients.aMid[pixel], coefficients.bMid[pixel],
                         coefficients.cMid[pixel]);
        case qorqmv::lowPrimary:
        case qorqmv::lowSecondary:
            return delay(coefficients.aLow[pixel], coefficients.bLow[pixel],
                         coefficients.cLow[pixel]);
        default:
            return 0;
    }
}

std::optional<intervals::Interval> qmvsamcnt::lostInterval(long long start, long long stop,
                                                           const Buffer& buffer,
                                                           const Verniers& verniers) {
    const std::optional<double> startCount = countAt(start, buffer),
                                stopCount = countAt(stop, buffer);
    if (!startCount || !stopCount) return {};
    // Wrapping at 64 laps gives a positive length even if the laps began anew in between.
    const long long length = (stop - start) & (laps * lapLength - 1);
    // Verniers 23 and -8 give 31 / 16 + 1 = 2, so a single sample is too short.
    const long long shortest = (static_cast<long long>(verniers.start) - verniers.stop) / 16 + 1;
    if (length < shortest) return intervals::Interval{*stopCount, *stopCount};
    // The start may exceed the stop only when it lies in laps 61 to 63 and the stop in laps 0 to
    // 2.
    const bool lapsBeganAnew = lapOf(start) >= laps - 3 && lapOf(stop) <= 2;
    if (start > stop && !lapsBeganAnew) return {};
    return intervals::Interval{*startCount + verniers.start * vernierUnit,
                               *stopCount + verniers.stop * vernierUnit};
}
