/// Lists of ranges, units and parts of numbers.
#pragma once

#include <fitsio.h>

#include <string_view>
#include <vector>

#include "arithmetic/intervals.h"

namespace qvz {

using intervals::Interval;
using Intervals = std::vector<Interval>;

/// Hands them to a caller, whose arrays have the room.
void deliver(const Intervals& list, double* starts, double* stops, int* count);

/// Ranges are "5", "3-8", "-8" and "3-", with commas between; an open one begins at 0 and ends at
/// the upper limit. A list that can't be read is reported; one empty range stands for it.
Intervals parseRanges(std::string_view list, double upper);

/// Seconds in the unit that a text names, such as "d" or "msec". One that isn't known is reported
/// and counts as a second.
double secondsIn(std::string_view unit);

/// The integer part of a number that isn't negative. Rounding errors just below an integer don't
/// count.
double wholePart(double value);
/// Up to 9 decimals.
double roundedTo(int decimals, double value);

struct TimeSpan {
    double start = 0, stop = 0;
    double mjdRef = 0;
};
/// From the header of the current HDU, in its unit. The first keyword that fails is reported; what
/// comes behind stays 0.
TimeSpan readTimeSpan(fitsfile* file);

}  // namespace qvz

#pragma GCC visibility push(default)
extern "C" {

/// Hands the ranges over, at most 15; the upper limit is for those without an end.
void str2real_(const char* list, const int* upper, int* count, double* starts, double* stops,
               int listLength);
/// Seconds in the unit. A status other than 0 gives 1.
void timeconvert_(const char* unit, double* factor, const int* status, int unitLength);
void startnstop_(const int* unit, const char* unused, double* start, double* stop, double* mjdRef,
                 const int* status, int unusedLength);
double dtruc_(const double* value);
/// The remainder of a / b.
double dremain_(const double* a, const double* b);

void dinitial_(const int* count, double* values);
/// Looks for a character among the first count ones. position, from 1, is left alone where there is
/// none.
void scnstrforchar_(const char* text, const int* count, const char* character, int* isFound,
                    int* position, int textLength, int characterLength);
}
#pragma GCC visibility pop
