/// The output: the events that are kept, a table of the flickering pixels, and the good times.
#pragma once

#include <vector>

#include "columns.h"
#include "phase.h"
#include "qorfits.h"

namespace flenzor {

/// Numbers of the columns in PIXELS; 0 for one that isn't there.
struct PixelsColumns {
    int start = 0, stop = 0, chip = 0, x = 0, y = 0, counts = 0, fraction = 0, channel = 0;
};

/// Throws, naming the keyword, unless the x and y columns have all that PIXELS gets from them.
void requireColumnKeywords(qorfits::FilePtr events, const ColumnInfo& columns);

/// Makes the output with an empty event table.
void create_flickering_file(qorfits::FilePtr events, const FlickParams& par,
                            qorfits::FilePtr& output);

/// Adds PIXELS, without rows. It comes when the event table is complete: it would move whenever
/// that grows.
PixelsColumns addPixelsTable(qorfits::FilePtr events, const ColumnInfo& columns,
                             const FlickParams& par, qorfits::FilePtr output);

/// Appends rows to PIXELS, the current table.
void writePixels(fitsfile* table, const PixelsColumns& numbers, const ColumnInfo& columns,
                 const std::vector<FlickeringPixel>& pixels);

/// Appends the input's good times, where any can be found: rates of the kept events need them.
void copyGoodTimes(qorfits::FilePtr events, qorfits::FilePtr output);

}  // namespace flenzor
