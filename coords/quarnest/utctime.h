#pragma once

#include <optional>
#include <string>

#include "attime.h"

namespace quarnest {

/// Reads a date and time as in 2016-02-17T12:00:00, or with a blank for the T, of which the time or
/// its last fields may be missing and then count as 0. Nothing for a text that doesn't start with a
/// date of the calendar, or has no such time of day.
std::optional<AtTimeD> parseUtcTime(const std::string& text);

}  // namespace quarnest
