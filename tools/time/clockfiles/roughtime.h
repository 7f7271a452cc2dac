#pragma once

#include <optional>
#include <string>

#include "qorfits.h"

namespace clockfiles {

/// The first rough time of the current table that isn't null.
std::optional<double> firstRoughTime(qorfits::FilePtr table, const std::string& column = "S_TIME");

}  // namespace clockfiles
