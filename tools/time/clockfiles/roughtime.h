#pragma once

#include <optional>

#include "qorfits.h"

namespace clockfiles {

/// The first S_TIME of the current table that isn't null.
std::optional<double> firstRoughTime(qorfits::FilePtr table);

}  // namespace clockfiles
