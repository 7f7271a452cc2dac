#pragma once

#include <compare>
#include <cstddef>
#include <vector>

namespace qortrendtemp {

/// The clock's frequency in Hz at a temperature.
struct Point {
    double temperature = 0, frequency = 0;

    auto operator<=>(const Point&) const = default;
};

struct Bin {
    size_t first, count;  ///< its points
    Point mean;
};

/// Bins for points in order of temperature. Each begins with the first point that the one before it
/// leaves over, and holds those less than width above it.
std::vector<Bin> averageInBins(const std::vector<Point>& points, double width);

}  // namespace qortrendtemp
