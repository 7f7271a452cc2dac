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

/// Finds the rows of seconds that rise from call to call.
class RisingSearch {
public:
    /// The rows are in the order of time, and stay where they are.
    explicit RisingSearch(const std::vector<TimedRow>& rows)
        : next_(rows.begin()), end_(rows.end()) {}
    std::optional<long> rowAt(long long time);

private:
    std::vector<TimedRow>::const_iterator next_, end_;
};

}  // namespace quenlor
