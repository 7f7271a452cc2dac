#pragma once

#include <string>

#include "qortime.h"

namespace qortimeconv {

/// "M" (mission time), "T" (TT) or "U" (UTC) by the value's first letter; "" for any other.
std::string normalizeSystem(const std::string& value);

/// The same time in another system, T or U.
qortime::QorDateTime convertDateTime(const qortime::QorDateTime& time, const std::string& from,
                                     const std::string& to,
                                     qortime::leapsec::LeapSecTable& leapSeconds);

/// GPS seconds of a time in T or U.
double calcGPSTime(const qortime::QorDateTime& time, const std::string& system,
                   qortime::leapsec::LeapSecTable& leapSeconds);

}  // namespace qortimeconv
