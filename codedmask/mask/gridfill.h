/// Shapes drawn on a grid of cells, by the part of each cell that they cover.
#pragma once

#include <algorithm>
#include <cmath>

namespace quastor {

/// The cells of one axis that a stretch covers, wholly but for the first and last. Places are
/// counted in cells.
struct Stretch {
    Stretch(double from, double to, double origin, double step, int count)
        : low((from - origin) / step), high((to - origin) / step) {
        const double firstPlace = std::max(std::floor(low), 0.0);
        const double lastPlace = std::min(std::ceil(high) - 1, count - 1.0);
        if (!(firstPlace <= lastPlace)) return;
        first = static_cast<int>(firstPlace);
        last = static_cast<int>(lastPlace);
    }
    double covered(int cell) const {
        return std::min(high, cell + 1.0) - std::max<double>(low, cell);
    }

    double low, high;
    int first = 0, last = -1;  ///< last below first: none
};

struct Rectangle {
    double left, right, bottom, top;
};

struct Grid {
    float* cells;  ///< row after row
    int columns, rows;
    double step[2], origin[2];

    Stretch columnsOf(const Rectangle& shape) const {
        return {shape.left, shape.right, origin[0], step[0], columns};
    }
    Stretch rowsOf(const Rectangle& shape) const {
        return {shape.bottom, shape.top, origin[1], step[1], rows};
    }
    float* row(int i) const { return cells + static_cast<long>(i) * columns; }
};

/// Calls change(cell, covered) for each cell that the rectangle covers in part.
template <typename Change>
void forEachCovered(const Rectangle& shape, const Grid& grid, Change change) {
    const Stretch columns = grid.columnsOf(shape), rows = grid.rowsOf(shape);
    if (columns.last < columns.first) return;
    const double firstPart = columns.covered(columns.first);
    const double lastPart = columns.covered(columns.last);
    for (int i = rows.first; i <= rows.last; ++i) {
        float* cells = grid.row(i);
        const double height = rows.covered(i);
        change(cells[columns.first], height * firstPart);
        for (int j = columns.first + 1; j < columns.last; ++j) change(cells[j], height);
        if (columns.last > columns.first) change(cells[columns.last], height * lastPart);
    }
}

inline void add(const Rectangle& shape, float weight, const Grid& grid) {
    forEachCovered(shape, grid, [=](float& cell, double covered) {
        cell += weight * static_cast<float>(covered);
    });
}

/// Adds to each detector what the rectangle covers of it. A detector begins where its cell of the
/// grid does, but may be smaller; its size is given in cells.
inline void addToDetectors(const Rectangle& shape, float weight, const Grid& grid,
                           const double size[2]) {
    const Stretch columns = grid.columnsOf(shape), rows = grid.rowsOf(shape);
    const auto part = [](const Stretch& stretch, int cell, double length) {
        const double from = std::max<double>(stretch.low, cell);
        return std::max(std::min(stretch.high, cell + length) - from, 0.0) / length;
    };
    for (int i = rows.first; i <= rows.last; ++i)
        for (int j = columns.first; j <= columns.last; ++j)
            grid.row(i)[j] += weight * part(columns, j, size[0]) * part(rows, i, size[1]);
}

/// The mean of a detector's samples, whose rows are stride apart.
struct SampleMean {
    SampleMean(const float* samples, int stride, int columns, int rows) {
        for (int i = 0; i < rows; ++i, samples += stride) {
            // Sums of single rows lose less than one long sum.
            float rowSum = 0;
            for (int j = 0; j < columns; ++j) {
                rowSum += samples[j];
                haveZero |= samples[j] == 0;
            }
            value += rowSum;
        }
        value = columns > 0 && rows > 0 ? value / (static_cast<float>(columns) * rows) : 0;
    }
    float value = 0;
    bool haveZero = false;
};

}  // namespace quastor
