/// Which rows of several tables belong together: those of the same step of time.
#pragma once

#include <cmath>
#include <optional>
#include <string>
#include <vector>

namespace quenlor {

struct Window {
    double first, last;
};

/// Steps of equal length, counted from time 0.
struct Steps {
    double length = 1;  ///< seconds

    /// A whole number. What begins a step may be rounded down.
    double at(double time) const {
        constexpr double rounding = 1e-4;
        return std::trunc(time / length + rounding);
    }
};

// Rows are numbers from 1 on; the times are those of all rows of a table.

/// The rows whose steps lie inside the window, in the order of time.
std::vector<long> rowsInside(const std::vector<double>& times, const Window& window,
                             const Steps& steps);
/// Tells of two of them that share a step.
std::optional<std::string> findTwins(const std::vector<double>& times,
                                     const std::vector<long>& rows, const Steps& steps);

/// Finds the rows of steps that rise from call to call.
class RisingSearch {
public:
    /// The lists stay where they are.
    RisingSearch(const std::vector<double>& times, const std::vector<long>& rows,
                 const Steps& steps)
        : times_(times.data()), next_(rows.begin()), end_(rows.end()), steps_(steps) {}
    std::optional<long> rowAt(double step);

private:
    const double* times_;
    std::vector<long>::const_iterator next_, end_;
    Steps steps_;
};

}  // namespace quenlor
