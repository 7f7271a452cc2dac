/*
 * Averages square count images and spreads events over the cells that a four-cornered footprint
 * covers. A footprint is first boxed by columns and rows, then each row is narrowed by the four
 * edges, and the cells left gain an equal share. Ranges of cells include both ends; a first beyond
 * the last means none, so loops over them don't run.
 */
#include "countimage.h"

#include <algorithm>
#include <cmath>

using quicklook::CountImage;
using quicklook::CountRange;

namespace {

struct CellRange {
    int first, last;
};

// Clamping comes before the cast, as converting a float beyond the range of int is undefined. With
// side 10, places from -3.5 to 4.7 give 1 to 4, and places from 12 to 15 give 11 to 10, which is
// empty.
CellRange cellsOf(const std::array<float, 4>& places, int side) {
    const auto [low, high] = std::ranges::minmax_element(places);
    if (!std::isfinite(*low) || !std::isfinite(*high)) return {1, 0};
    const auto last = static_cast<float>(side);
    return {static_cast<int>(std::clamp(*low, 1.0F, last + 1)),
            static_cast<int>(std::clamp(*high, 0.0F, last))};
}

/// The cells of a row that lie on the inner side of all edges, or on one.
CellRange insideRow(const quicklook::Corners& corners, int y, const CellRange& columns) {
    double first = columns.first, last = columns.last;
    for (int k = 0; k < 4; ++k) {
        const int next = (k + 1) % 4;
        const double ax = corners.x[k], ay = corners.y[k], bx = corners.x[next],
                     by = corners.y[next];
        // Inside, offset + slope * x isn't negative.
        const double slope = by - ay, offset = (ax - bx) * y - (ax * by - ay * bx);
        // A positive slope bounds x from below, a negative one from above. The edge from (1, 1) to
        // (1, 3) has slope 2 and offset -2, so x starts at 1. A level edge accepts or rejects the
        // whole row.
        if (slope > 0)
            first = std::max(first, std::ceil(-offset / slope));
        else if (slope < 0)
            last = std::min(last, std::floor(-offset / slope));
        else if (offset < 0)
            return {1, 0};
    }
    return first <= last ? CellRange{static_cast<int>(first), static_cast<int>(last)}
                         : CellRange{1, 0};
}

}  // namespace

std::vector<float> CountImage::part(int first, int last) const {
    std::vector<float> cells;
    for (int y = first; y <= last; ++y)
        for (int x = first; x <= last; ++x) cells.push_back(at(x, y));
    return cells;
}

CountRange CountImage::smooth(int width) {
    const int half = (width - 1) / 2;
    const auto divisor = static_cast<float>(width);
    const CountImage& before = *this;
    const auto smoothed = [&](int x, int y) {
        // Two opposite corners tell whether the whole square fits; if not, the cell keeps its
        // count.
        if (!holds(x - half, y - half) || !holds(x + half, y + half)) return before.at(x, y);
        float sum = 0;
        for (int j = y - half; j <= y + half; ++j)
            for (int i = x - half; i <= x + half; ++i) sum += before.at(i, j);
        return sum / divisor / divisor;
    };
    // The means go to a second image, since writing them in place would feed smoothed cells into
    // later sums.
    CountImage result(side_);
    for (int y = 1; y <= side_; ++y)
        for (int x = 1; x <= side_; ++x) result.at(x, y) = smoothed(x, y);
    CountRange range;
    for (int y = 1; y <= side_; ++y)
        for (int x = 1; x <= side_; ++x) {
            at(x, y) = result.at(x, y);
            if (at(x, y) > 0) range.include(at(x, y));
        }
    return range;
}

void CountImage::addFootprint(const Corners& corners, float area, CountRange& range) {
    const CellRange columns = cellsOf(corners.x, side_), rows = cellsOf(corners.y, side_);
    for (int y = rows.first; y <= rows.last; ++y) {
        const CellRange inside = insideRow(corners, y, columns);
        for (int x = inside.first; x <= inside.last; ++x) {
            at(x, y) += 1 / area;
            range.include(at(x, y));
        }
    }
}
