#pragma once

namespace day {

/// Without leap seconds. Calendars that count whole seconds have integers of their own.
inline constexpr double seconds = 86400;

}  // namespace day
