/// Light curves as outputs.
///
///     wrtlcfile_ for each chunk of bins, with the same variables; the first call creates the file
///     wrtlcgti_ beside it, and once with isLast
///
/// The file has its name when wrtlcgti_ has closed it.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Writes a row for each bin with exposure. Problems are reported; status is 1 when there can't be
/// a file, whose unit is then 0. A status other than 0 does nothing.
///
/// mode is SUM, RATE or MEAN, the first two also behind EVENT_. counts has countsRoom bins for each
/// band, at most 84. binNumbers count from 1, whose bin starts at zeroTime.
void wrtlcfile_(const char* files, const char* root, int* unit, const int* binCount,
                const int* fileCount, const char* mode, const char* extension,
                const double* zeroTime, const double* startTime, const double* stopTime,
                double* onTime, const double* binSize, const int* bandCount, const int* countsRoom,
                const int* hasNull, const float* null, const int* columnCount, const char* columns,
                const double* counts, const double* exposures, const double* divisors,
                const double* binNumbers, const void* unused1, const int* minChannel,
                const int* maxChannel, const char* otherChannels, const char* channels,
                const int* rowCount, const void* unused2, const int* shallCreate, double* firstBin,
                int* writtenRows, int* status, int filesLength, int rootLength, int modeLength,
                int extensionLength, int columnsLength, int otherChannelsLength,
                int channelsLength);

/// Collects a good time for each run of successive bins in starts and stops, which the caller sets
/// to 0 before the first call, as count and lastBin. With isLast, which may bring no bins, it adds
/// their table and closes the file.
void wrtlcgti_(const int* unit, const void* unused1, const double* startTime,
               const double* stopTime, const double* zeroTime, const double* binSize,
               const double* onTime, const void* unused2, const int* binCount, double* binNumbers,
               const int* isFirst, const int* isLast, double* starts, double* stops, int* count,
               double* lastBin, const int* status);

/// Plans how often the inputs must be read when binRoom bins have to serve all light curves. The
/// cycles' starts and stops are times; cycleEnds has the last bin of cycle c, from 0, at c + 1.
/// intervals holds pairs, the bins to skip before an interval and those in it.
void timeinterval_(const int* binRoom, int* cycleCount, double* cycleEnds, double* cycleStarts,
                   double* cycleStops, double* binCount, const double* intervals,
                   const int* curveCount, const double* intervalStops, const double* startTime,
                   const double* binSize, const int* lastInterval);
}
#pragma GCC visibility pop
