#include "countimage.h"

#include <algorithm>
#include <cmath>

using quicklook::CountImage;
using quicklook::CountRange;

namespace {

struct CellRange {
    int first, last;
};

CellRange cellsOf(const std::array<float, 4>& places, int side) {
    const auto [low, high] = std::ranges::minmax_element(places);
    if (!std::isfinite(*low) || !std::isfinite(*high)) return {1, 0};
    const auto last = static_cast<float>(side);
    return {static_cast<int>(std::clamp(*low, 1.0F, last + 1)),
            static_cast<int>(std::clamp(*high, 0.0F, last))};
}

/// On which side of the line from a to b the point lies; 0 is on it.
float sideOf(float ax, float ay, float bx, float by, float x, float y) {
    return (ax * y - ay * x) + (x * by - y * bx) - (ax * by - ay * bx);
}

bool isInside(const quicklook::Corners& corners, int x, int y) {
    for (int k = 0; k < 4; ++k) {
        const int next = (k + 1) % 4;
        if (sideOf(corners.x[k], corners.y[k], corners.x[next], corners.y[next],
                   static_cast<float>(x), static_cast<float>(y)) < 0)
            return false;
    }
    return true;
}

}  // namespace

CountRange CountImage::smooth(int width) {
    const int half = (width - 1) / 2;
    const auto divisor = static_cast<float>(width);
    const CountImage& before = *this;
    const auto smoothed = [&](int x, int y) {
        if (!holds(x - half, y - half) || !holds(x + half, y + half)) return before.at(x, y);
        float sum = 0;
        for (int j = y - half; j <= y + half; ++j)
            for (int i = x - half; i <= x + half; ++i) sum += before.at(i, j);
        return sum / divisor / divisor;
    };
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
    for (int x = columns.first; x <= columns.last; ++x)
        for (int y = rows.first; y <= rows.last; ++y) {
            if (!isInside(corners, x, y)) continue;
            at(x, y) += 1 / area;
            range.include(at(x, y));
        }
}
