#pragma once

#include <cstddef>
#include <optional>
#include <vector>

namespace timedrows {

/// The row in force at a time: the latest that isn't later, in whatever order they stand; of equal
/// ones the last. A row without a time (NaN) never is.
std::optional<std::size_t> rowInForce(const std::vector<double>& times, double time);

}  // namespace timedrows
