/// The tables of the transforms: cosines and sines in wtab, offsets of the bit reversal in itab.
/// The caller owns both and sets itab[0] to 0 before their first use. The transforms build what
/// they need and keep it for later calls; tables only grow.
///
/// itab[0] is the length of the twiddle table, itab[1] that of the cosine table behind it. The
/// twiddle table is a chain of sub-tables, each half as long as the one before. One of s entries
/// begins 2 s before the end of the chain, however long that is.
#pragma once

#include <cmath>
#include <numbers>

namespace fft {

/// itab[m + k] becomes 8 m times k with its bits reversed, for m = 2, 4, 8 and so on.
inline void buildReversal(int twiddles, int* itab) {
    itab[2] = 0;
    itab[3] = 16;
    for (int m = 2; twiddles > 32; m *= 2, twiddles /= 4)
        for (int j = m; j < 2 * m; ++j) {
            itab[m + j] = 4 * itab[j];
            itab[2 * m + j] = 4 * itab[j] + 16 * m;
        }
}

/// The first sub-table. Angles are rounded to T, their cosines to T once more.
template <typename T>
void buildLongestTwiddles(int size, T* w) {
    const T step = std::numbers::pi / 4 / size;
    const T tripleStep = 3 * step;
    const auto cosine = [](T angle) { return std::cos(static_cast<double>(angle)); };
    const auto sine = [](T angle) { return std::sin(static_cast<double>(angle)); };
    w[0] = 1;
    w[1] = cosine(step * size);
    if (size == 4) {
        w[2] = cosine(2 * step);
        w[3] = sine(2 * step);
    }
    if (size <= 4) return;
    w[2] = 0.5 / cosine(2 * step);
    w[3] = 0.5 / cosine(6 * step);
    for (int j = 4; j < size; j += 4) {
        w[j] = cosine(step * j);
        w[j + 1] = sine(step * j);
        w[j + 2] = cosine(tripleStep * j);
        w[j + 3] = -sine(tripleStep * j);
    }
}

/// The sub-table of size entries behind one of twice the size, from every other entry of that.
template <typename T>
void buildNextTwiddles(int size, const T* longer, T* w) {
    w[0] = 1;
    w[1] = longer[1];
    if (size == 4) {
        w[2] = longer[4];
        w[3] = longer[5];
    }
    if (size <= 4) return;
    w[2] = T(0.5) / longer[4];
    w[3] = T(0.5) / longer[6];
    for (int j = 4; j < size; j += 4)
        for (int part = 0; part < 4; ++part) w[j + part] = longer[2 * j + part];
}

template <typename T>
void buildTwiddles(int twiddles, int* itab, T* wtab) {
    itab[0] = twiddles;
    itab[1] = 1;
    if (twiddles <= 2) return;
    int size = twiddles / 2;
    if (size > 4) buildReversal(twiddles, itab);
    buildLongestTwiddles(size, wtab);
    for (; size > 2; size /= 2, wtab += 2 * size) buildNextTwiddles(size / 2, wtab, wtab + size);
}

/// Halves of cosines upwards from the start and of sines downwards from the end.
template <typename T>
void buildCosines(int cosines, int* itab, T* c) {
    itab[1] = cosines;
    if (cosines < 2) return;
    const int half = cosines / 2;
    const T step = std::numbers::pi / 4 / half;
    c[0] = std::cos(static_cast<double>(step * half));
    c[half] = T(0.5) * c[0];
    for (int j = 1; j < half; ++j) {
        const double angle = step * j;
        c[j] = 0.5 * std::cos(angle);
        c[cosines - j] = 0.5 * std::sin(angle);
    }
}

/// Makes the tables at least so long. Longer twiddles overwrite the cosines, which buildTwiddles
/// therefore marks as missing.
template <typename T>
void provideTables(int twiddles, int cosines, int* itab, T* wtab) {
    if (twiddles > itab[0] || itab[0] == 0) buildTwiddles(twiddles, itab, wtab);
    if (cosines > itab[1]) buildCosines(cosines, itab, wtab + itab[0]);
}

}  // namespace fft
