/// Extensions with good-time intervals, in the seconds of the mission. The intervals are written as
/// they are given, in the order of their times. All return 0, or 1 after a message.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
extern "C" {

struct GtiInterval {
    double start, stop;
};

/// Appends an extension with n intervals to out. in is an event file, for the keywords.
int WriteGTIExt(fitsfile* in, fitsfile* out, int n, const GtiInterval* gti);
/// Replaces the intervals of the extension GTI. Without new ones its keywords stay.
int UpdateGTIExt(fitsfile* fp, int n, const GtiInterval* gti);

// Keywords of the current HDU.

/// Says that the HDU holds good times, and whose.
int WriteGTIKeywords(fitsfile* fp);
/// Copies the keywords about the observation from the second HDU of an event file.
int CopyGTIKeywords(fitsfile* in, fitsfile* out);
/// Writes start, stop and sums of the intervals. Without any the sums are 0.
int UpdateGTIKeywords(fitsfile* fp, int n, const GtiInterval* gti);
}
#pragma GCC visibility pop
