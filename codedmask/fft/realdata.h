/// Transforms of real data: Fourier, cosine and sine. Lengths n are powers of two from 2 on. None
/// applies a factor.
#pragma once

#include "complexdata.h"

namespace fft {

/// Tables that are long enough, and what the transforms do with them.
template <typename T>
struct ReadyTables {
    ReadyTables(int neededTwiddles, int neededCosines, int* itabs, T* wtabs) {
        provideTables(neededTwiddles, neededCosines, itabs, wtabs);
        itab = itabs;
        wtab = wtabs;
        twiddles = itab[0];
        cosines = itab[1];
    }
    const T* cosineTable() const { return wtab + twiddles; }
    void forward(int n, T* a) const;
    void backward(int n, T* a) const;

    const int* itab;
    const T* wtab;
    int twiddles, cosines;
};

/// What turns n / 2 complex results into those of n real values, or back before a backward
/// transform.
template <bool backward, typename T>
void separateHalves(int n, T* a, int cosines, const T* c) {
    const int step = 4 * cosines / n;
    for (int j = 2, place = step; j < n / 2; j += 2, place += step) {
        const int k = n - j;
        const Point<T> factor{T(0.5) - c[cosines - place], backward ? -c[place] : c[place]};
        const Point<T> change = factor * Point<T>{a[j] - a[k], a[j + 1] + a[k + 1]};
        a[j] -= change.re;
        a[j + 1] -= change.im;
        a[k] += change.re;
        a[k + 1] -= change.im;
    }
}

template <typename T>
void ReadyTables<T>::forward(int n, T* a) const {
    transformWithTables<false>(n, a, itab, twiddles, wtab);
    if (n > 4) separateHalves<false>(n, a, cosines, cosineTable());
}

template <typename T>
void ReadyTables<T>::backward(int n, T* a) const {
    if (n > 4) separateHalves<true>(n, a, cosines, cosineTable());
    transformWithTables<true>(n, a, itab, twiddles, wtab);
}

/// Forward (direction >= 0), a[2 k] and a[2 k + 1] become the sums of a[j] cos(2 pi j k / n) and of
/// a[j] sin(2 pi j k / n), a[1] the cosine sum of k = n / 2. Backward turns these into the data
/// times n / 2.
template <typename T>
void transformReal(int n, int direction, T* a, int* itab, T* wtab) {
    const ReadyTables<T> tables(n / 4, n / 4, itab, wtab);
    if (direction >= 0) {
        tables.forward(n, a);
        const T difference = a[0] - a[1];
        a[0] += a[1];
        a[1] = difference;
    } else {
        a[1] = T(0.5) * (a[0] - a[1]);
        a[0] -= a[1];
        tables.backward(n, a);
    }
}

enum class Wave { cosine, sine };

/// Turns the pairs a[j] and a[n - j] by the angles of half a place.
template <Wave wave, typename T>
void rotatePairs(int n, T* a, int cosines, const T* c) {
    const int step = cosines / n;
    for (int j = 1, place = step; j < n / 2; ++j, place += step) {
        const int k = n - j;
        const T p = c[place] - c[cosines - place], q = c[place] + c[cosines - place];
        const T first = a[j], second = a[k];
        a[j] = wave == Wave::cosine ? p * first + q * second : q * second - p * first;
        a[k] = wave == Wave::cosine ? q * first - p * second : p * second + q * first;
    }
    a[n / 2] *= c[0];
}

/// Waves on staggered grids. With a negative direction a[k] becomes the sum of
/// a[j] cos(pi (j + 1/2) k / n), otherwise that of a[j] cos(pi j (k + 1/2) / n); for sines, a[0]
/// stands for place n on the side without the half. Both, with a[0] halved between them, multiply
/// the data by n / 2.
template <Wave wave, typename T>
void transformStaggered(int n, int direction, T* a, int* itab, T* wtab) {
    const ReadyTables<T> tables(n / 4, n, itab, wtab);
    const T sign = wave == Wave::cosine ? 1 : -1;
    if (direction < 0) {
        const T last = a[n - 1];
        for (int j = n - 2; j >= 2; j -= 2) {
            a[j + 1] = sign * a[j] - a[j - 1];
            a[j] += sign * a[j - 1];
        }
        a[1] = a[0] - sign * last;
        a[0] += sign * last;
        tables.backward(n, a);
    }
    rotatePairs<wave>(n, a, tables.cosines, tables.cosineTable());
    if (direction >= 0) {
        tables.forward(n, a);
        const T last = a[0] - a[1];
        a[0] += a[1];
        for (int j = 2; j < n; j += 2) {
            a[j - 1] = sign * a[j] - a[j + 1];
            a[j] += sign * a[j + 1];
        }
        a[n - 1] = sign * last;
    }
}

/// Gives the odd multiples of stride of a transform on a plain grid of n places: m values of
/// source, combined from those that mirror each other, are transformed on a staggered grid. With a
/// stride of 1, source may be a.
template <Wave wave, typename T>
void fillOddPlaces(const ReadyTables<T>& tables, int m, T* source, int n, T* a, int stride) {
    if (m == 1) {
        a[stride] = source[0];
        return;
    }
    const T sign = wave == Wave::cosine ? 1 : -1;
    rotatePairs<wave>(m, source, tables.cosines, tables.cosineTable());
    tables.forward(m, source);
    for (int j = m - 2; j >= 2; j -= 2) {
        const T first = source[j], second = source[j + 1];
        a[(2 * j + 1) * stride] = first + sign * second;
        a[(2 * j - 1) * stride] = sign * first - second;
    }
    const T first = source[0], second = source[1];
    a[n - stride] = sign * (first - second);
    a[stride] = first + second;
}

/// a[k] becomes the sum of a[j] cos(pi j k / n); a has n + 1 values and work n / 2 + 1. With the
/// first and last value halved before each, two calls multiply the data by n / 2.
template <typename T>
void transformCosine(int n, T* a, T* work, int* itab, T* wtab) {
    const ReadyTables<T> tables(n / 8, n / 2, itab, wtab);
    // Differences of mirrored values give the odd places, their sums a transform of half the
    // length.
    const auto halve = [&](int length, auto value) {
        for (int j = 0; 2 * j < length; ++j) {
            const T first = value(j), second = value(length - j);
            work[j] = first - second;
            work[length - j] = first + second;
        }
        if (length > 1) work[length / 2] = value(length / 2);
    };
    int m = n / 2;
    halve(m, [&](int j) { return j < m ? a[j] + a[n - j] : a[m]; });
    for (int j = 0; j < m; ++j) a[j] -= a[n - j];
    fillOddPlaces<Wave::cosine>(tables, m, a, n, a, 1);
    for (int stride = 2; m >= 2; stride *= 2) {
        m /= 2;
        fillOddPlaces<Wave::cosine>(tables, m, work, n, a, stride);
        halve(m, [&](int j) { return work[2 * m - j]; });
    }
    a[n] = work[0];
    a[0] = work[1];
}

/// a[k] becomes the sum of a[j] sin(pi j k / n), a[0] becomes 0 whatever it was; work has n / 2
/// values. Two calls multiply the data by n / 2.
template <typename T>
void transformSine(int n, T* a, T* work, int* itab, T* wtab) {
    const ReadyTables<T> tables(n / 8, n / 2, itab, wtab);
    // As with cosines, but sums give the odd places.
    const auto halve = [&](int length, auto value) {
        if (length < 2) return;
        for (int j = 1; 2 * j < length; ++j) {
            const T first = value(j), second = value(length - j);
            work[j] = first + second;
            work[length - j] = first - second;
        }
        work[0] = value(length / 2);
    };
    int m = n / 2;
    halve(m, [&](int j) { return a[j] - a[n - j]; });
    for (int j = 1; j < m; ++j) a[j] += a[n - j];
    a[0] = a[m];
    fillOddPlaces<Wave::sine>(tables, m, a, n, a, 1);
    for (int stride = 2; m >= 2; stride *= 2) {
        m /= 2;
        fillOddPlaces<Wave::sine>(tables, m, work, n, a, stride);
        halve(m, [&](int j) { return work[2 * m - j]; });
    }
    a[0] = 0;
}

}  // namespace fft
