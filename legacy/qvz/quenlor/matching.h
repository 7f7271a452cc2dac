/// Which rows of several tables belong to the same second.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

namespace quenlor {

struct Window {
    long long first, last;  ///< whole seconds
};

struct TimedRow {
    long long time;
    long row;  ///< from 1
};

/// A table's rows inside the window, in the order of time. Throws std::runtime_error when two
/// share a second.
std::vector<TimedRow> rowsInside(const std::vector<double>& times, const Window& window);

/// The row of that second.
std::optional<long> rowAt(const std::vector<TimedRow>& rows, long long time);

}  // namespace quenlor
