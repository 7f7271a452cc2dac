/// Leaves out of plots with many points what can't be seen.
#pragma once

#include <cmath>
#include <cstddef>
#include <limits>
#include <utility>
#include <vector>

namespace thinning {

template <typename Number>
struct Point {
    Number x, y;
    bool operator==(const Point&) const = default;
};

/// A line. Of the points in one narrow column of the picture, the first, the lowest, the highest
/// and the last one look like all.
template <typename Number>
class Line {
public:
    /// column is the point's place across the picture, in pixels.
    void add(double column, Point<Number> point) {
        constexpr int columnsInPixel = 4;
        const double place = std::floor(column * columnsInPixel);
        if (place != place_) {
            finishColumn();
            place_ = place;
            first_ = low_ = high_ = point;
        }
        last_ = point;
        if (point.y < low_.y) low_ = point;
        if (point.y > high_.y) high_ = point;
    }

    /// The points that remain; a new line begins.
    std::vector<Point<Number>> take() {
        finishColumn();
        place_ = none;
        return std::move(points_);
    }

private:
    void finishColumn() {
        if (place_ == none) return;
        for (const Point<Number>& point : {first_, low_, high_, last_})
            if (points_.empty() || points_.back() != point) points_.push_back(point);
    }

    static constexpr double none = std::numeric_limits<double>::infinity();
    double place_ = none;
    Point<Number> first_{}, low_{}, high_{}, last_{};
    std::vector<Point<Number>> points_;
};

/// Dots, one at most in each cell of the picture.
class Dots {
public:
    Dots(double width, double height)
        : width_(static_cast<std::size_t>(width)),
          height_(static_cast<std::size_t>(height)),
          isTaken_(width_ * height_) {}

    /// Whether a dot is the first in its cell; no for those outside.
    bool add(double column, double row) {
        if (!(column >= 0 && row >= 0 && column < static_cast<double>(width_) &&
              row < static_cast<double>(height_)))
            return false;
        auto&& taken =
            isTaken_[static_cast<std::size_t>(row) * width_ + static_cast<std::size_t>(column)];
        const bool isFirst = !taken;
        taken = true;
        return isFirst;
    }

private:
    std::size_t width_, height_;
    std::vector<bool> isTaken_;
};

}  // namespace thinning
