#pragma once

/// Without leap seconds. Calendars that count whole seconds have integers of their own.
inline constexpr double secondsPerDay = 86400;
