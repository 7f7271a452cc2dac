/// The place of a value in an ascending grid, which has at least one point.
///
/// A value beyond an end gets that end's place. Callers that want something else there compare
/// first.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <span>

namespace gridplace {

/// Between two neighbours, or on a point, which is then both of them.
struct Place {
    std::size_t low, high;
    double share;  ///< how far the value is from low to high; NaN for one that is NaN

    /// What lies in the same place between the values at low and high.
    double between(double atLow, double atHigh) const { return atLow + share * (atHigh - atLow); }
};

/// For a value whose first point not below it is known.
inline Place placeBelow(std::size_t point, std::span<const double> grid, double value) {
    if (point == grid.size()) return {point - 1, point - 1, 0};
    if (point == 0 || grid[point] == value) return {point, point, std::isnan(value) ? value : 0};
    const double low = grid[point - 1];
    return {point - 1, point, (value - low) / (grid[point] - low)};
}

inline Place placeIn(std::span<const double> grid, double value) {
    return placeBelow(std::ranges::lower_bound(grid, value) - grid.begin(), grid, value);
}

/// The same, quicker where the value is near a point. Any hint will do.
inline Place placeNear(std::size_t hint, std::span<const double> grid, double value) {
    std::size_t from = std::min(hint, grid.size() - 1), end = from;
    if (value < grid[from]) {
        from = 0;
    } else {
        std::size_t step = 1;
        for (; from + step < grid.size() && grid[from + step] < value; step *= 2) from += step;
        end = std::min(from + step, grid.size());
    }
    const auto point = std::lower_bound(grid.begin() + from, grid.begin() + end, value);
    return placeBelow(point - grid.begin(), grid, value);
}

/// The point that is nearest to the value; the lower one of two.
inline std::size_t nearestIn(std::span<const double> grid, double value) {
    const auto [low, high, share] = placeIn(grid, value);
    return grid[high] - value < value - grid[low] ? high : low;
}

/// The value of a function that is known on the grid: linear between the points, constant beyond
/// them.
inline double interpolated(std::span<const double> grid, std::span<const double> function,
                           double value) {
    const Place place = placeIn(grid, value);
    return place.between(function[place.low], function[place.high]);
}

}  // namespace gridplace
