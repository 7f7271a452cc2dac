#pragma once

#include <climits>

namespace morquet {

/// The value without its fraction, between low and high; NaN gives low.
inline int truncated(double value, int low = INT_MIN, int high = INT_MAX) {
    if (!(value > low)) return low;
    return value >= high ? high : static_cast<int>(value);
}

}  // namespace morquet
