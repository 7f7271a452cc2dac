/// Two-dimensional transforms of rows pointers to columns values each. Both counts are powers of
/// two. work holds the columns while they are transformed: 8 values a row, or rows times columns if
/// that is less; half of it for cosines and sines.
#pragma once

#include <algorithm>

#include "realdata.h"

namespace fft {

/// Calls transform(column) with each column, gathered from parts neighbouring values of its rows.
/// Several are gathered at a time, so that each row is read once for all of them.
template <int parts, typename T, typename Transform>
void forEachColumn(int rows, int columns, T** a, T* work, Transform transform) {
    const int together = std::min(columns / parts, 4);
    for (int start = 0; start < columns; start += together * parts) {
        for (int i = 0; i < rows; ++i)
            for (int c = 0; c < together; ++c)
                for (int part = 0; part < parts; ++part)
                    work[(c * rows + i) * parts + part] = a[i][start + c * parts + part];
        for (int c = 0; c < together; ++c) transform(work + c * rows * parts);
        for (int i = 0; i < rows; ++i)
            for (int c = 0; c < together; ++c)
                for (int part = 0; part < parts; ++part)
                    a[i][start + c * parts + part] = work[(c * rows + i) * parts + part];
    }
}

template <typename T>
void transformComplexColumns(int rows, int columns, int direction, T** a, T* work, int* itab,
                             T* wtab) {
    if (columns < 2) return;
    forEachColumn<2>(rows, columns, a, work,
                     [&](T* column) { transformComplex(2 * rows, direction, column, itab, wtab); });
}

/// The twiddles that rows of complex or real data and their columns need.
inline int twiddlesFor(int rows, int columns) { return std::max(2 * rows, columns) / 4; }

template <typename T>
void transformComplex2d(int rows, int columns, int direction, T** a, T* work, int* itab, T* wtab) {
    provideTables(twiddlesFor(rows, columns), 0, itab, wtab);
    for (int i = 0; i < rows; ++i) transformComplex(columns, direction, a[i], itab, wtab);
    transformComplexColumns(rows, columns, direction, a, work, itab, wtab);
}

/// The first two values of the rows are real columns that are transformed together as a complex
/// one. Forward, this separates their results; backward, it joins them again.
template <typename T>
void separateFirstColumns(int rows, int direction, T** a) {
    for (int i = 1; i < rows / 2; ++i) {
        T *low = a[i], *high = a[rows - i];
        if (direction >= 0) {
            high[0] = T(0.5) * (low[0] - high[0]);
            low[0] -= high[0];
            high[1] = T(0.5) * (low[1] + high[1]);
            low[1] -= high[1];
        } else {
            const T difference = low[0] - high[0], opposite = high[1] - low[1];
            low[0] += high[0];
            high[0] = difference;
            low[1] += high[1];
            high[1] = opposite;
        }
    }
}

/// Forward, a[k][2 l] and a[k][2 l + 1] become the sums of cosines and sines of frequency (k, l),
/// 0 < l < columns / 2. Those of l = 0 stand in the first half of the rows, those of
/// l = columns / 2 in the second, exchanged and the sines negated: row rows - k holds those of k.
/// In rows 0 and rows / 2 both have only cosines, side by side. Backward turns all this into the
/// data times rows * columns / 2.
template <typename T>
void transformReal2d(int rows, int columns, int direction, T** a, T* work, int* itab, T* wtab) {
    provideTables(twiddlesFor(rows, columns), columns / 4, itab, wtab);
    const auto transformRows = [&] {
        for (int i = 0; i < rows; ++i) transformReal(columns, direction, a[i], itab, wtab);
    };
    if (direction >= 0)
        transformRows();
    else
        separateFirstColumns(rows, direction, a);
    transformComplexColumns(rows, columns, direction, a, work, itab, wtab);
    if (direction >= 0)
        separateFirstColumns(rows, direction, a);
    else
        transformRows();
}

/// Gives the result of transformReal2d a plain order, a[k][2 l] and a[k][2 l + 1] also for l = 0
/// and l = columns / 2, for which each row needs two more values; or, with a negative direction,
/// takes it back.
template <typename T>
void sortReal2d(int rows, int columns, int direction, T** a) {
    const int half = rows / 2;
    for (int i = half + 1; i < rows; ++i) {
        T *high = a[i], *low = a[rows - i];
        if (direction >= 0) {
            high[columns] = low[columns] = high[1];
            high[columns + 1] = high[0];
            low[columns + 1] = -high[0];
            high[0] = low[0];
            high[1] = -low[1];
        } else {
            high[0] = high[columns + 1];
            high[1] = high[columns];
        }
    }
    for (int i = 0; i < rows; i += std::max(half, 1)) {  // a single row is its own middle
        T* row = a[i];
        if (direction >= 0) {
            row[columns] = row[1];
            row[columns + 1] = row[1] = 0;
        } else {
            row[1] = row[columns];
        }
    }
}

template <Wave wave, typename T>
void transformStaggeredColumns(int rows, int columns, int direction, T** a, T* work, int* itab,
                               T* wtab) {
    if (columns < 2) return;
    forEachColumn<1>(rows, columns, a, work, [&](T* column) {
        transformStaggered<wave>(rows, direction, column, itab, wtab);
    });
}

template <Wave wave, typename T>
void transformStaggered2d(int rows, int columns, int direction, T** a, T* work, int* itab,
                          T* wtab) {
    const int longer = std::max(rows, columns);
    provideTables(longer / 4, longer, itab, wtab);
    for (int i = 0; i < rows; ++i) transformStaggered<wave>(columns, direction, a[i], itab, wtab);
    transformStaggeredColumns<wave>(rows, columns, direction, a, work, itab, wtab);
}

}  // namespace fft
