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
        int first = columns.first, last = columns.last;
        while (first <= last && !isInPolygon(x, y, n, first, row)) ++first;
        while (first <= last && !isInPolygon(x, y, n, last, row)) --last;
        for (int column = first; column <= last; ++column) image->rows[row][column] += value;
    }
}

/// Counts how often a ray to the right crosses the polygon's outline. Corners on the ray's line
/// count together, as one crossing where the outline passes through the line.
int isInPolygon(const double* x, const double* y, int n, double px, double py) {
    const int start = std::find_if(y, y + n, [&](double corner) { return corner != py; }) - y;
    if (start == n) return 0;
    bool isInside = false, isOnLine = false, isLineRight = false;
    int last = start;  // the corner before, of those beside the line
    for (int step = 1; step <= n; ++step) {
        const int corner = (start + step) % n;
        if (y[corner] == py) {
            isOnLine = true;
            isLineRight = isLineRight || px < x[corner];
            continue;
        }
        if ((y[last] < py) != (y[corner] < py)) {
            const double crossing =
                x[last] + (py - y[last]) / (y[corner] - y[last]) * (x[corner] - x[last]);
            isInside ^= isOnLine ? isLineRight : px <= crossing;
        }
        last = corner;
        isOnLine = isLineRight = false;
    }
    return isInside;
}
