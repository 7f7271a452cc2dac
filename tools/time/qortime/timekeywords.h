#pragma once

#include <optional>

#include "qorfits.h"
#include "qortime.h"

namespace qortimelib {

struct TimeRange {
    std::optional<double> first, last;  ///< s

    /// Widens the range until it holds the other one.
    void include(const TimeRange& other);
};

enum class Header { primary, extension };

/// TSTART, TSTOP, DATE-OBS and DATE-END of the current HDU, as far as there are times from the
/// epoch on.
void writeTimeKeywords(qorfits::FilePtr file, Header header, const TimeRange& range,
                       const qortime::QorDateTime& utcEpoch,
                       qortime::leapsec::LeapSecTable& leapSeconds);

}  // namespace qortimelib
