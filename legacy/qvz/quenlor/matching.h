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

/// The rows, from 1, whose times lie inside the window, in the order of time. Throws
/// std::runtime_error when two share a second.
std::vector<long> rowsInside(const std::vector<double>& times, const Window& window);

/// Finds the rows of seconds that rise from call to call.
class RisingSearch {
public:
    /// Of rowsInside. Both lists stay where they are.
    RisingSearch(const std::vector<double>& times, const std::vector<long>& rows)
        : times_(times.data()), next_(rows.begin()), end_(rows.end()) {}
    std::optional<long> rowAt(long long second);

private:
    const double* times_;
    std::vector<long>::const_iterator next_, end_;
};

}  // namespace quenlor
