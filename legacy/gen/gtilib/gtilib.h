/// Lists of good-time intervals for older callers, with their starts and stops in two arrays. Our
/// own code calls those of arithmetic/intervals.h.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// The results are in order, without empty intervals; those that touch are joined. status is 10 when
// there are more than the capacity, which are then left out, and 20 for a wrong mode.

/// What either ("OR") or both ("AND") of two lists cover.
void gtimerge_(const char* mode, double* starts, double* stops, int* count, const int* capacity,
               const double* starts1, const double* stops1, const int* count1,
               const double* starts2, const double* stops2, const int* count2, int* status,
               int modeLength);
/// The same for the ends of the intervals: times, and kinds 0 and 1 for a start and stop of the
/// first list, 2 and 3 of the second. order receives their places, from 1, in the order of time.
void gtimrg1_(double* starts, double* stops, int* count, const int* capacity, const double* times,
              const short* kinds, int* order, const int* eventCount, const char* mode, int* status,
              int modeLength);
/// Orders and joins one list. The results may take the place of the list.
void gticlean_(double* starts, double* stops, int* count, const int* capacity,
               const double* oldStarts, const double* oldStops, const int* oldCount, int* status);

/// How much of the time from one moment to a later one a list covers; all of it for an empty list.
/// status is 30 when the second isn't later.
double gtiexp_(const double* from, const double* to, const double* starts, const double* stops,
               const int* count, int* status);
}
#pragma GCC visibility pop
