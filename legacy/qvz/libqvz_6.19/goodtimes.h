/// Tables of good times, as inputs.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ranges.h"

namespace qvz {

/// Where tables tell their times under other names than START, STOP, TSTART and TSTOP.
struct GoodTimeNames {
    std::string startKey, stopKey, startColumn, stopColumn;
};

/// From when to when the current table of a file lasts, by its header, in seconds with the zero
/// point. What it doesn't tell counts as 0.
Interval readSpan(fitsfile* file, const GoodTimeNames& names);

/// Everything in seconds, the zero point included.
struct GoodTimes {
    double start = 0, stop = 0;  ///< of the file; 0 for one that can't be read
    Intervals intervals;         ///< in order, apart from each other, within start and stop
};
/// Problems are reported. Intervals out of order end the program.
GoodTimes readGoodTimes(const std::string& file, const GoodTimeNames& names);

/// The names of the files' own tables of good times. An extension of 0 is that of each name, or
/// wherever they are. Nothing when a file has none, which is reported.
std::optional<std::vector<std::string>> findGoodTimeTables(const std::vector<std::string>& files,
                                                           int extension);

}  // namespace qvz

#pragma GCC visibility push(default)
extern "C" {

/// The caller's arrays must have a place for each row.
void rgtifile_(const char* file, const char* startKey, const char* stopKey, const char* startColumn,
               const char* stopColumn, double* start, double* stop, double* starts, double* stops,
               int* count, int fileLength, int startKeyLength, int stopKeyLength,
               int startColumnLength, int stopColumnLength);
/// isMissing becomes 1 when a file has no such table; the caller sets it to 0 before.
void gtisetup_(const char* files, char* tables, int* count, const int* extension, int* isMissing,
               int fileLength, int tableLength);
}
#pragma GCC visibility pop
