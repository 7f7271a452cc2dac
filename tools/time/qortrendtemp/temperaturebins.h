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

/// Leaves out points whose frequency is more than 0.1 % off the median, as that of damaged
/// readings. Returns how many: none where that are more than a quarter. There must be at least one
/// point.
size_t leaveOutStrays(std::vector<Point>& points);

struct Bin {
    size_t first, count;  ///< its points
    Point mean;
};

/// Bins for points in order of temperature. Each begins with the first point that the one before it
/// leaves over, and holds those less than width above it.
std::vector<Bin> averageInBins(const std::vector<Point>& points, double width);

}  // namespace qortrendtemp
