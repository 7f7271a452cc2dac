/// Selection of events by their phase in a period.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Reference dates are a fraction and an integer. Epochs count from them, in seconds, as do periods.
// A file without all that belongs into it ends the program.

/// Takes the windows from a list of ranges, or else from a file, which also tells epoch and period.
/// "INDEF" stands for none; without both there is one window of the whole period. The windows go
/// behind the first offset1 + offset2 places. genphase_ tells whether phases are selected.
void gphaseinfo_(const void* unused1, const void* unused2, const double* mjdRef,
                 const int* mjdRefInteger, double* epoch, double* period, const char* ranges,
                 const void* unused3, const char* file, double* starts, double* stops,
                 const int* offset1, const int* offset2, int* count, int rangesLength,
                 int fileLength);
void rphasefile_(const char* file, const double* mjdRef, const int* mjdRefInteger, double* epoch,
                 double* period, int* count, double* starts, double* stops, int fileLength);
/// Writes a file of windows for the analysis of time series. It is named by the parameter outroot.
/// The epoch counts from the start of the modified Julian dates, in seconds.
void wrtphasefile_(const double* epoch, const double* period, const int* count,
                   const double* starts, const double* stops);
}
#pragma GCC visibility pop
