#pragma once

#include <cmath>
#include <optional>

namespace korbimo {

/// A pixel value without its fraction; nothing for NaN and for what no 64-bit integer holds.
inline std::optional<long> wholeNumber(double value) {
    if (std::abs(value) < 0x1p63) return static_cast<long>(value);
    return {};
}

}  // namespace korbimo
