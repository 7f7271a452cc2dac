/*
 * Keeps tallies of what happened to events in an array that the enumerators index.
 */
#pragma once

#include <array>

namespace vendasklib {

/// How many events were read, and what became of them.
class Counts {
public:
    enum Counter {
        read,
        processed,
        nulls,
        badProcStatus,
        nullTime,
        belowEventThreshold,
        badCcdId,
        badSegment,
        badReadNode,
        badRawx,
        badActy,
        nullAdcAve,
        nullStartColumn,
        belowMinimum,
        nullFromEvenOdd,
        nullFromChargeTrail,
        nullFromCti,
        nullFromGrading,
        nullFromGain,
        noVideoTemperature,
        // Has to stay last: its value is the number of counters before it and sizes counts_, so it
        // must not be passed to add().
        counters
    };

    void add(Counter counter) { ++counts_[counter]; }
    long long operator[](Counter counter) const { return counts_[counter]; }
    void log() const;

private:
    std::array<long long, counters> counts_{};
};

}  // namespace vendasklib
