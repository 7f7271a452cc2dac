/// The mission time at which the on-board clock's counter had a value.
#pragma once

#include "libqormission/timfile.h"
#include "qormath.h"

namespace missiontimes {

/// The counter wraps, so a reading alone is ambiguous: a rough time selects the round.
using qormission::timfile::counterRound;
constexpr double highestCounter = counterRound - 1;
/// Neither rough times nor a clock without GPS are so far off: the counter began anew. s
constexpr double farOff = 3600;

/// The reading counted on or back by whole rounds, so that it lies nearest to the reference.
double bringNear(double reading, double reference, double round = counterRound);
/// The reading counted on or back into the counter's own range.
double withinRound(double reading);

struct ClockInterval {
    qormath::IndexType row;  ///< counted from 0; the reading lies between it and the next one
    bool extrapolated;       ///< the rough time lies outside the table
    bool usable;             ///< false when either row is marked as bad
};

/// Finds the reading in a table of at least two rows. hint is where the search starts, and becomes
/// the row found: that keeps a pass in time order fast. Throws a std::runtime_error where the table
/// has no such reading near the rough time, and leaves hint as it was.
ClockInterval findReading(qormission::timfile::TimFileData& clock, double roughTime, double reading,
                          double highest, qormath::IndexType& hint);

/// The mission time of the reading, by one of qormath's interpolation types.
double timeOfReading(qormission::timfile::TimFileData& clock, qormath::IndexType row,
                     double reading, int interpolationType);

}  // namespace missiontimes
