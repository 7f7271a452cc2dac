/// Times as text: decimal seconds (s) or days (d) after an epoch, calendar dates (c1, c2), Julian
/// Dates (j) and Modified Julian Dates (m).
#pragma once

#include <string>

#include "qortime.h"

namespace qortimeconv {

/// The format's name as above: "c1" and "c2" in either case, the others by their first letter; ""
/// for any other value.
std::string normalizeFormat(const std::string& value);

/// Reads a text. Only s and d need the epoch. What follows a number is ignored.
qortime::QorDateTime reformatToDateTime(const std::string& text, const std::string& format,
                                        const qortime::QorDateTime* epoch);

/// Writes a text with digits behind the decimal point, and six more where the unit is the day.
std::string reformatFromDateTime(const qortime::QorDateTime& time,
                                 const qortime::QorDateTime* epoch, const std::string& format,
                                 int digits);

/// Years, months, days and time of day (c1), or years, days and time of day (c2), from start to
/// stop.
std::string formatDifference(const qortime::QorDateTime& start, const qortime::QorDateTime& stop,
                             const std::string& format, int digits);

/// The number cut, not rounded, to so many digits, 18 at most. Where they are all 0 they are left
/// out with the decimal point.
std::string formatDecimal(int digits, double value);

}  // namespace qortimeconv
