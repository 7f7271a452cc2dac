/// Which rows of several tables belong together: those of the same step of time.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace quenlor {

struct Window {
    double first, last;
};

struct RowPlace {
    long long step;  ///< counted from time 0
    long row;        ///< from 1
};

/// The rows whose steps lie inside the window, in the order of time.
std::vector<RowPlace> rowsInside(const std::vector<double>& times, const Window& window,
                                 double stepLength);
/// Tells of two that share a step.
std::optional<std::string> findTwins(const std::vector<RowPlace>& rows);

/// Finds the rows of steps that rise from call to call.
class RisingSearch {
public:
    /// Of rowsInside. The list stays where it is.
    explicit RisingSearch(const std::vector<RowPlace>& rows)
        : next_(rows.begin()), end_(rows.end()) {}
    std::optional<long> rowAt(long long step);

private:
    std::vector<RowPlace>::const_iterator next_, end_;
};

}  // namespace quenlor
