#pragma once

/// The per-file options that the library uses, by their places in timing_file's list.
namespace options {

enum Place {
    firstRow = 2,
    lastRow = 3,
    timeColumn = 6,
    rateColumn = 7,
    channelColumn = 8,
    deadTimeOrIntervals = 9,
    errorColumn = 10,
    dataExtension = 11,
    withoutOffset = 12
};

}  // namespace options
