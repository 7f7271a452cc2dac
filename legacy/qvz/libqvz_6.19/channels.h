/// Which channels an extraction takes, and how it bins them.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// A text tells bins as in "(0~4,5,6:8,9~20;4)": a range is one bin, with a step bins of that width;
// a colon gives single channels, with a step each so many. A dash serves for "~". The arrays have
// room for 512 bins.

/// The text may also be "@" and a file with such a text, or with a first and last channel on each
/// line; it becomes the text that stands for them. An unset limit becomes that of the bins. What
/// lies outside the limits is cut off; status is 1 when nothing is left. A text that can't be used
/// ends the program.
void gchninfo_(int* minimum, int* maximum, char* text, int* starts, int* stops, int* count,
               const int* isMinimumUnset, const int* isMaximumUnset, int* status, int textLength);
/// A blank text fills the arrays with 1 to capacity and has no bins. status becomes the FITS
/// library's for a text that can't be read.
void parsebd_(const char* text, int* count, const int* capacity, int* starts, int* stops,
              const int* isListed, int* status, int textLength);
}
#pragma GCC visibility pop
