/// Mission time: seconds since 1993-01-01 00:00:00 UTC, with every leap second.
///
/// Before the first conversion a tool reads a table of leap seconds: its third column is the MJD of
/// the first day after each, its fifth the seconds inserted. Without one that can be read the
/// process ends. The library also exports round, as the C library has it.
#pragma once

#include "attime.h"

#pragma GCC visibility push(default)
extern "C" {

void readLeapTable(const char* path);
/// Second 60 is the leap second itself.
double attime2volq(AtTime time);
/// To 0.1 ms.
void volq2attime(double seconds, AtTime* time);
double mjd2volq(double mjd);
/// A leap second is the next day's first moment.
double volq2mjd(double seconds);

/// The days of a year.
int daysyr_(const int* year);
/// Turns the day of a year, from 1 on, into that of a month.
void day2month_(const int* year, int* day, int* month);
/// Needs no table, but knows only the leap seconds until 1998.
void volq2ut_(const double* seconds, int* day, int* month, int* year, int* hour, int* minute,
              float* second);
}
#pragma GCC visibility pop
