/// Whole columns of the event table, for modules that look at all events at once. Failures are
/// thrown with the message of the call.
#pragma once

#include <fitsio.h>

#include <vector>

namespace zhvevents {

long countRows(fitsfile* file);
/// By its exact name.
int findColumn(fitsfile* file, const char* column);

/// The column TIME; an event without a time has 0.
std::vector<double> readTimes(fitsfile* file);

}  // namespace zhvevents
