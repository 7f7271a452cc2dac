/// Whole columns of the event table, for modules that look at all events at once. Failures are
/// thrown with the message of the call.
#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

namespace zhvevents {

long countRows(fitsfile* file);
/// By its exact name, in which capitals count.
int findColumn(fitsfile* file, const char* column);
/// The same without a failure: 0, and CFITSIO's status as the reason, where there is none.
int columnNumber(fitsfile* file, const std::string& column, int* reason = nullptr);

/// The column TIME; an event without a time has 0.
std::vector<double> readTimes(fitsfile* file);

}  // namespace zhvevents
