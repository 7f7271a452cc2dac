#pragma once

namespace tumvel {

inline constexpr double secondsPerDay = 86400;

/// What qydectun returns and qycnvtun takes.
enum TimeUnit {
    unitUnknown = -1,
    unitSecond = 1,
    unitDay,
    unitMillisecond,
    unitMicrosecond,
    unitHour,
    unitYear
};

}  // namespace tumvel
