#pragma once

#include <array>
#include <optional>
#include <vector>

#include "focalplane.h"

namespace wkzarfgen {

/// The share of the response that is left at a place in the focal plane.
struct GridPoint {
    long long row = 0;  ///< of the grid's table
    FocalPosition place;
    std::vector<double> ratios;  ///< one an energy
};

/// Interpolated along x between the grid points below and above the source, then along y.
struct RatioAtSource {
    double below = 0, above = 0, ratio = 0;
};

/// Finds the ratios at the source between those of the nearest grid point in each quadrant around
/// it. The grid's points are added one by one; only four are kept.
class RatioGrid {
public:
    explicit RatioGrid(const FocalPosition& source) : source_(source) {}

    void add(const GridPoint& point);
    /// Throws when the grid doesn't surround the source. One on the grid's edge is inside.
    std::vector<RatioAtSource> atSource() const;

private:
    void checkBounds() const;
    void checkCorners() const;
    void logCorners() const;
    RatioAtSource interpolate(std::size_t energy) const;

    using Corner = std::optional<GridPoint>;
    enum { upperRight, lowerRight, lowerLeft, upperLeft, cornerCount };
    std::array<Corner, cornerCount> corners_;
    FocalPosition source_, lowest_, highest_;
    bool isEmpty_ = true;
};

}  // namespace wkzarfgen
