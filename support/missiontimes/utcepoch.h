#pragma once

#include "qorfits.h"
#include "qortime.h"

namespace missiontimes {

/// The epoch of the current table's mission times, which MJDREFI and MJDREFF give in TT, as UTC to
/// the microsecond.
qortime::QorDateTime readUtcEpoch(qorfits::FilePtr table,
                                  qortime::leapsec::LeapSecTable& leapSeconds);

}  // namespace missiontimes
