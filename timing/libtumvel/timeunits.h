#pragma once

namespace tumvel {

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
