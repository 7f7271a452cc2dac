#include "utcepoch.h"

#include <cmath>

using qortime::QorDateTime;

namespace {
constexpr double perSecond = 1e6;

/// The epoch's fraction of a day is exact to no more than a nanosecond. Left as it comes, midnight
/// would read 23:59:59.999999.
QorDateTime toMicrosecond(QorDateTime t) {
    t._addSeconds(0, 0.5 / perSecond);
    return {t.year(),
            t.month(),
            t.day(),
            t.hour(),
            t.minute(),
            t.second(),
            std::floor(t.subsecond() * perSecond) / perSecond};
}
}  // namespace

QorDateTime missiontimes::readUtcEpoch(qorfits::FilePtr table,
                                       qortime::leapsec::LeapSecTable& leapSeconds) {
    const qortime::QorMJDTime mjd(qorfits::getKeyValLLong(table, "MJDREFI"),
                                  qorfits::getKeyValDbl(table, "MJDREFF"));
    QorDateTime terrestrial, utc;
    qortime::reformatMJDAsDateTime(mjd, terrestrial);
    qortime::convertTTToUTC(terrestrial, leapSeconds, utc);
    return toMicrosecond(utc);
}
