/// The permutations that bring a transform's results into their order.
#pragma once

#include <array>

#include "complexpoint.h"

namespace fft {

/// Exchanges two points, or conjugates and exchanges them.
template <bool conjugated, typename T>
void exchange(T* a, T* b) {
    const Point<T> first = load(a, 0), second = load(b, 0);
    store(a, 0, conjugated ? conjugate(second) : second);
    store(b, 0, conjugated ? conjugate(first) : first);
}

/// Moves each of the n / 2 points to the place whose number has its bits reversed; n is at
/// least 64.
///
/// From its lowest bit on, the number of a point is made of one bit, the bits of j, one or two
/// middle bits, the reversed bits of k, which itab holds as an offset, and one more bit.
template <bool conjugated, typename T>
void reverseBits(int n, const int* itab, T* a) {
    int m = 1, rest = n / 4;
    for (; rest > 8; rest /= 4) m *= 2;
    const int middles = rest == 8 ? 4 : 2, scale = middles / 2;
    const int lowest = 2, highest = n / 2;
    const auto offset = [&](int j, int k) { return 4 * j + scale * itab[m + k]; };
    const auto reversedMiddle = [&](int middle) {
        return middles == 4 ? middle / 2 + middle % 2 * 2 : middle;
    };
    for (int k = 0; k < m; ++k)
        for (int j = 0; j <= k; ++j)
            for (int middle = 0; middle < middles; ++middle) {
                const int partner = reversedMiddle(middle);
                if (j == k && partner < middle) continue;
                T* from = a + offset(j, k) + 4 * m * middle;
                T* to = a + offset(k, j) + 4 * m * partner;
                exchange<conjugated>(from, to);
                exchange<conjugated>(from + lowest, to + highest);
                if (from != to) exchange<conjugated>(from + highest, to + lowest);
                exchange<conjugated>(from + lowest + highest, to + lowest + highest);
            }
}

/// Point k becomes the old point order[k].
template <typename T, std::size_t size>
void permute(T* a, const std::array<int, size>& order) {
    Point<T> old[size];
    for (std::size_t p = 0; p < size; ++p) old[p] = load(a, p);
    for (std::size_t p = 0; p < size; ++p) store(a, p, old[order[p]]);
}

inline constexpr std::array<int, 8> reversed8{0, 4, 2, 6, 1, 5, 3, 7};
inline constexpr std::array<int, 16> reversed16{0, 8, 4, 12, 2, 10, 6, 14,
                                                1, 9, 5, 13, 3, 11, 7, 15};
// The reversed places of the negated numbers turn a forward transform into a backward one.
inline constexpr std::array<int, 8> negated8{0, 7, 3, 5, 1, 6, 2, 4};
inline constexpr std::array<int, 16> negated16{0, 15, 7, 11, 3, 13, 5, 9,
                                               1, 14, 6, 10, 2, 12, 4, 8};

}  // namespace fft
