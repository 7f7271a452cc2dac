#include "footprintimage.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <optional>

namespace {

struct Range {
    int first, last;
};

/// The indices next to the lowest and the highest value, as far as there are any below size.
Range indicesOf(const double* values, int count, int size) {
    const auto [lowest, highest] = std::minmax_element(values, values + count);
    if (!std::isfinite(*lowest) || !std::isfinite(*highest)) return {0, -1};
    const double first = std::trunc(*lowest + 0.5), last = std::trunc(*highest + 0.5);
    return {static_cast<int>(std::clamp<double>(first, 0, size)),
            static_cast<int>(std::clamp<double>(last, -1, size - 1))};
}

/// Where the outline of a polygon passes through a level line. The line's own point there is to the
/// left of an edge, but to the right of a corner.
struct Crossing {
    double x;
    bool isCorner;
};

/// Corners next to each other on the line count together, and not at all where the outline turns
/// back.
template <typename Visit>
void visitCrossings(const double* x, const double* y, int n, double level, Visit visit) {
    const int start = std::find_if(y, y + n, [&](double corner) { return corner != level; }) - y;
    if (start == n) return;
    int last = start;  // the corner before, of those beside the line
    std::optional<double> onLine;
    for (int step = 1; step <= n; ++step) {
        const int corner = (start + step) % n;
        if (y[corner] == level) {
            onLine = std::max(onLine.value_or(x[corner]), x[corner]);
            continue;
        }
        if ((y[last] < level) != (y[corner] < level)) {
            const double part = (level - y[last]) / (y[corner] - y[last]);
            visit(Crossing{onLine.value_or(x[last] + part * (x[corner] - x[last])),
                           onLine.has_value()});
        }
        last = corner;
        onLine.reset();
    }
}

/// The columns of a convex polygon in a row.
Range insideRow(const double* x, const double* y, int n, int row, const Range& columns) {
    double first = columns.last + 1.0, last = columns.first - 1.0;
    visitCrossings(x, y, n, row, [&](const Crossing& crossing) {
        const double right = crossing.isCorner ? std::ceil(crossing.x) : std::floor(crossing.x) + 1;
        first = std::min(first, right);
        last = std::max(last, right - 1);
    });
    return {static_cast<int>(std::max<double>(first, columns.first)),
            static_cast<int>(std::min<double>(last, columns.last))};
}

}  // namespace

FootprintImage* allocateImage(int width, int height) {
    const std::int64_t pixels = static_cast<std::int64_t>(width) * height;
    if (width < 1 || height < 1 || pixels > INT32_MAX) return nullptr;
    auto* const image = new (std::nothrow) FootprintImage{width, height, width * height, nullptr};
    auto* const block = new (std::nothrow) std::int32_t[pixels];
    auto** const rows = new (std::nothrow) std::int32_t*[height];
    if (!image || !block || !rows) {
        delete image;
        delete[] block;
        delete[] rows;
        return nullptr;
    }
    for (int row = 0; row < height; ++row)
        rows[row] = block + static_cast<std::int64_t>(row) * width;
    image->rows = rows;
    return image;
}

void releaseImage(FootprintImage* image) {
    if (!image) return;
    delete[] image->rows[0];
    delete[] image->rows;
    delete image;
}

void blankImage(FootprintImage* image, int value) {
    std::fill_n(image->rows[0], image->npixels, value);
}

void incrementConvexPolygonInImage(FootprintImage* image, const double* x, const double* y, int n,
                                   int value) {
    const Range columns = indicesOf(x, n, image->width), rows = indicesOf(y, n, image->height);
    for (int row = rows.first; row <= rows.last; ++row) {
        const auto [first, last] = insideRow(x, y, n, row, columns);
        for (int column = first; column <= last; ++column) image->rows[row][column] += value;
    }
}

int isInPolygon(const double* x, const double* y, int n, double px, double py) {
    bool isInside = false;
    visitCrossings(x, y, n, py, [&](const Crossing& crossing) {
        isInside ^= crossing.isCorner ? px < crossing.x : px <= crossing.x;
    });
    return isInside;
}
