#pragma once

#include <optional>
#include <string>

#include "qorfits.h"

namespace clockfiles {

/// The first rough time of the current table that isn't null. One that is more than a day off those
/// of the next rows is passed over, as a damaged packet can have any.
std::optional<double> firstRoughTime(qorfits::FilePtr table, const std::string& column = "S_TIME");

}  // namespace clockfiles
