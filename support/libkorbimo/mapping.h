#pragma once

#include <climits>
#include <cmath>

#include "korbimo.h"

namespace korbimo {

inline PixelCorner mapPoint(const COMBOXFORM* combo, double x, double y) {
    PixelCorner image{};
    applyComboXform(combo, &image.x, &image.y, x, y);
    return image;
}

/// The whole number below the coordinate; the nearest int, which is outside every image, where that
/// doesn't fit, and for NaN.
inline int cellNumber(double coordinate) {
    const double cell = std::floor(coordinate);
    if (cell <= INT_MIN) return INT_MIN;
    return cell < INT_MAX ? static_cast<int>(cell) : INT_MAX;
}

/// The pixel that holds the coordinate.
inline int pixelAt(double coordinate) { return cellNumber(coordinate + 0.5); }

}  // namespace korbimo
