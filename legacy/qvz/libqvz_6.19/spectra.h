/// Spectra as outputs.
///
///     wrtphafile_ or wrtmultphafile_, once for each table of spectra; the first call creates the
///     file wrtphagti_, which adds the good times and closes it
///
/// The file has its name only then.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Problems are reported. Without a file, isCreated stays 0. type is SUM, RATE or MEAN, the first
// two also behind EVENT_. A value above nullAbove becomes null, as does its error. channels tells
// how they are binned, or is "INDEF" for otherChannels. Each keyword is the mean or the sum of a
// column.

/// One spectrum, from the element behind offset on.
void wrtphafile_(const char* files, const char* root, int* unit, const int* channelCount,
                 const int* fileCount, const char* type, const char* extension, const int* hasNull,
                 const float* null, const double* startTime, const double* stopTime,
                 const double* timeStep, const double* exposure, const double* counts,
                 const double* divisors, const double* nullAbove, const int* offset,
                 const int* columnCount, const char* columns, const char* channels,
                 const char* otherChannels, const float* keyValues, const int* keyCount,
                 const char* keyNames, const int* keysAreMeans, const void* unused, int* isCreated,
                 int filesLength, int rootLength, int typeLength, int extensionLength,
                 int columnsLength, int channelsLength, int otherChannelsLength,
                 int keyNamesLength);

/// A row for each spectrum, all of the same length. rowNames keep 20 characters.
void wrtmultphafile_(const char* files, const char* root, int* unit, const int* channelCount,
                     const int* spectrumCount, const int* fileCount, const char* type,
                     const char* extension, const int* hasNull, const float* null,
                     const double* startTime, const double* stopTime, const double* timeStep,
                     const double* exposures, const double* counts, const double* divisors,
                     const double* nullAbove, const void* unused1, const void* unused2,
                     const char* rowNames, const int* offsets, const void* unused3,
                     const void* unused4, const void* unused5, const char* channels,
                     const char* otherChannels, const float* keyValues, const int* keyCount,
                     const char* keyNames, const int* keysAreMeans, const void* unused6,
                     int* isCreated, int filesLength, int rootLength, int typeLength,
                     int extensionLength, int rowNamesLength, int channelsLength,
                     int otherChannelsLength, int keyNamesLength);

/// Joins the intervals that touch, adds their table and closes the file. A failure ends the
/// program.
void wrtphagti_(const int* unit, int* count, double* starts, double* stops, const double* startTime,
                const double* stopTime, const double* onTime);
/// The same with a capacity of its own. The work arrays aren't needed any more.
void wrtphagti_root_(const int* unit, int* count, double* starts, double* stops,
                     const double* startTime, const double* stopTime, const double* onTime,
                     const int* capacity, double* unused1, double* unused2);
}
#pragma GCC visibility pop
