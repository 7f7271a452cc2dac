#pragma once

#include <algorithm>

/// Where a search may look.
struct TimeSpan {
    double earliest, latest;

    /// The next time of a search with that step, the last one being the span's end.
    double advance(double time, double step) const {
        return std::clamp(time + step, earliest, latest);
    }
};
