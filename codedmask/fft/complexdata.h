/// Transforms of complex data. Lengths n count values, two to a point, and are powers of two.
///
/// Blocks are split by four, with all of a block's results in the order of reversed bits. A plain
/// block of N points x becomes the sums of x[j] w^(j k), w = exp(2 pi i / N), a twisted one those
/// of x[j] w^(j (k + 1/2)). The quarters of a plain block are plain, twisted, plain, plain; those
/// of a twisted one plain, twisted, plain, twisted.
#pragma once

#include "bitreversal.h"
#include "complexpoint.h"
#include "tables.h"

namespace fft {

enum class Kind { twisted, plain };

// --- Stages: one step of the split, over a whole block ---

/// Splits the four points that share place p of the quarters, for a plain block. The results of the
/// last two quarters still need their twiddles.
template <typename T>
struct PlainSums {
    PlainSums(Point<T> x0, Point<T> x1, Point<T> x2, Point<T> x3) {
        const Point<T> even = x0 + x2, odd = x1 + x3;
        const Point<T> difference = x0 - x2, turned = timesI(x1 - x3);
        quarters[0] = even + odd;
        quarters[1] = even - odd;
        quarters[2] = difference + turned;
        quarters[3] = difference - turned;
    }
    Point<T> quarters[4];
};

/// The same for a twisted block; cosine is that of 45 degrees. All quarters need twiddles.
template <typename T>
struct TwistedSums {
    TwistedSums(T cosine, Point<T> x0, Point<T> x1, Point<T> x2, Point<T> x3) {
        const Point<T> turned2 = timesI(x2), turned3 = timesI(x3);
        const Point<T> sum = x0 + turned2, turnedSum = eighthTurn(cosine, x1 + turned3);
        const Point<T> difference = x0 - turned2;
        const Point<T> turnedDifference = timesI(eighthTurn(cosine, x1 - turned3));
        quarters[0] = sum + turnedSum;
        quarters[1] = sum - turnedSum;
        quarters[2] = difference + turnedDifference;
        quarters[3] = difference - turnedDifference;
    }
    Point<T> quarters[4];
};

/// Splits place p of a plain block whose quarters have so many points. The twiddles are w^p and
/// w^(3 p).
template <bool conjugated = false, typename T, typename Twiddle>
void splitPlain(T* a, int p, int quarter, Twiddle twiddle, Twiddle cubic) {
    const auto point = [&](int q) {
        const Point<T> x = load(a, p + q * quarter);
        return conjugated ? conjugate(x) : x;
    };
    const PlainSums<T> sums(point(0), point(1), point(2), point(3));
    store(a, p, sums.quarters[0]);
    store(a, p + quarter, sums.quarters[1]);
    store(a, p + 2 * quarter, twiddle * sums.quarters[2]);
    store(a, p + 3 * quarter, cubic * sums.quarters[3]);
}

/// The same for a twisted block, with the twiddles w^(p / 2) and w^(3 p / 2).
template <typename T, typename Twiddle>
void splitTwisted(T* a, int p, int quarter, T cosine, Twiddle twiddle, Twiddle cubic) {
    const TwistedSums<T> sums(cosine, load(a, p), load(a, p + quarter), load(a, p + 2 * quarter),
                              load(a, p + 3 * quarter));
    store(a, p, twiddle * sums.quarters[0]);
    store(a, p + quarter, twiddle * sums.quarters[1]);
    store(a, p + 2 * quarter, cubic * sums.quarters[2]);
    store(a, p + 3 * quarter, cubic * sums.quarters[3]);
}

/// Splits the places p and quarter - p, whose twiddles mirror each other.
template <bool conjugated = false, typename T>
void splitMirrored(T* a, int p, int quarter, Point<T> twiddle, Point<T> cubic) {
    splitPlain<conjugated>(a, p, quarter, twiddle, cubic);
    splitPlain<conjugated>(a, quarter - p, quarter, Point<T>{twiddle.im, twiddle.re},
                           Point<T>{-cubic.im, -cubic.re});
}

/// Splits the first place of a plain block and the middle one, an eighth of a circle on.
template <bool conjugated = false, typename T>
void splitEnds(T* a, int quarter, T cosine) {
    splitPlain<conjugated>(a, 0, quarter, One{}, One{});
    splitPlain<conjugated>(a, quarter / 2, quarter, Point<T>{cosine, cosine},
                           Point<T>{-cosine, cosine});
}

/// The first stage of a whole array; w has n / 8 entries, the twiddles of every other place. Those
/// between them come from their neighbours' sum. A conjugated stage begins a backward transform.
template <bool conjugated, typename T>
void firstStage(int n, T* a, const T* w) {
    const int quarter = n / 8;
    const T half = w[2], cubicHalf = w[3];
    splitEnds<conjugated>(a, quarter, w[1]);
    Point<T> last{1, 0}, lastCubic{1, 0};
    for (int p = 1; p < quarter / 2; p += 2) {
        const bool isLast = p + 1 == quarter / 2;
        const Point<T> next = isLast ? Point<T>{w[1], w[1]} : load(w, p + 1);
        const Point<T> nextCubic = isLast ? Point<T>{-w[1], w[1]} : conjugate(load(w, p + 2));
        splitMirrored<conjugated>(a, p, quarter, half * (last + next),
                                  cubicHalf * (lastCubic + nextCubic));
        if (!isLast) splitMirrored<conjugated>(a, p + 1, quarter, next, nextCubic);
        last = next;
        lastCubic = nextCubic;
    }
}

/// Splits a plain block; w has n / 4 entries.
template <typename T>
void plainStage(int n, T* a, const T* w) {
    const int quarter = n / 8;
    splitEnds(a, quarter, w[1]);
    for (int p = 1; p < quarter / 2; ++p)
        splitMirrored(a, p, quarter, load(w, 2 * p), conjugate(load(w, 2 * p + 1)));
}

/// Splits a twisted block; w has n / 2 entries.
template <typename T>
void twistedStage(int n, T* a, const T* w) {
    const int quarter = n / 8;
    splitTwisted(a, 0, quarter, w[1], One{}, One{});
    for (int p = 1; p < quarter; ++p)
        splitTwisted(a, p, quarter, w[1], load(w, 2 * p), conjugate(load(w, 2 * p + 1)));
}

template <typename T>
void splitBlock(Kind kind, int n, T* a, const T* wEnd) {
    if (kind == Kind::plain)
        plainStage(n, a, wEnd - n / 2);
    else
        twistedStage(n, a, wEnd - n);
}

// --- Leaves: whole transforms of a few points ---

template <typename T>
void plainPair(T* a) {
    const Point<T> x0 = load(a, 0), x1 = load(a, 1);
    store(a, 0, x0 + x1);
    store(a, 1, x0 - x1);
}

template <typename T>
void twistedPair(T* a) {
    const Point<T> x0 = load(a, 0), turned = timesI(load(a, 1));
    store(a, 0, x0 + turned);
    store(a, 1, x0 - turned);
}

template <typename T>
void plainFour(T* a) {
    const PlainSums<T> sums(load(a, 0), load(a, 1), load(a, 2), load(a, 3));
    for (int q = 0; q < 4; ++q) store(a, q, sums.quarters[q]);
}

template <typename T>
void twistedFour(T* a, T cosine) {
    const TwistedSums<T> sums(cosine, load(a, 0), load(a, 1), load(a, 2), load(a, 3));
    for (int q = 0; q < 4; ++q) store(a, q, sums.quarters[q]);
}

/// A plain block of 8 points, which any sub-table serves.
template <typename T>
void plainEight(T* a, const T* w) {
    splitEnds(a, 2, w[1]);
    plainPair(a);
    twistedPair(a + 4);
    plainPair(a + 8);
    plainPair(a + 12);
}

/// A twisted block of 8 points; w has 4 entries.
template <typename T>
void twistedEight(T* a, const T* w) {
    splitTwisted(a, 0, 2, w[1], One{}, One{});
    splitTwisted(a, 1, 2, w[1], Point<T>{w[2], w[3]}, Point<T>{w[3], w[2]});
    plainPair(a);
    twistedPair(a + 4);
    plainPair(a + 8);
    twistedPair(a + 12);
}

/// A plain block of 16 points; w has 4 entries.
template <typename T>
void plainSixteen(T* a, const T* w) {
    splitEnds(a, 4, w[1]);
    splitMirrored(a, 1, 4, Point<T>{w[2], w[3]}, Point<T>{w[3], w[2]});
    plainFour(a);
    twistedFour(a + 8, w[1]);
    plainFour(a + 16);
    plainFour(a + 24);
}

/// A twisted block of 16 points; w has 16 entries.
template <typename T>
void twistedSixteen(T* a, const T* w) {
    splitTwisted(a, 0, 4, w[1], One{}, One{});
    splitTwisted(a, 1, 4, w[1], Point<T>{w[4], w[5]}, Point<T>{w[6], -w[7]});
    splitTwisted(a, 2, 4, w[1], Point<T>{w[8], w[9]}, Point<T>{w[9], w[8]});
    splitTwisted(a, 3, 4, w[1], Point<T>{w[6], -w[7]}, Point<T>{-w[5], w[4]});
    plainFour(a);
    twistedFour(a + 8, w[1]);
    plainFour(a + 16);
    twistedFour(a + 24, w[1]);
}

// --- Schedules; wEnd is the end of the twiddle table ---

/// Transforms the quarters of a block of 64 or 128 values that has been split.
template <typename T>
void finishLeaves(Kind kind, int n, T* a, const T* wEnd) {
    const int quarter = n / 4;
    const auto transform = [&](Kind leaf, T* start) {
        if (quarter == 32 && leaf == Kind::plain) return plainSixteen(start, wEnd - 8);
        if (quarter == 32) return twistedSixteen(start, wEnd - 32);
        if (leaf == Kind::plain) return plainEight(start, wEnd - 8);
        twistedEight(start, wEnd - 8);
    };
    transform(Kind::plain, a);
    transform(Kind::twisted, a + quarter);
    transform(Kind::plain, a + 2 * quarter);
    transform(kind, a + 3 * quarter);
}

/// Transforms the quarters of a block of 256 or 512 values that has been split.
template <typename T>
void finishBlock(Kind kind, int n, T* a, const T* wEnd) {
    const int quarter = n / 4;
    const Kind kinds[] = {Kind::plain, Kind::twisted, Kind::plain, kind};
    for (int q = 0; q < 4; ++q) {
        splitBlock(kinds[q], quarter, a + q * quarter, wEnd);
        finishLeaves(kinds[q], quarter, a + q * quarter, wEnd);
    }
}

/// Splits all blocks that end at a + end, where the k-th block of m values ends, and returns the
/// kind of the smallest. A fourth quarter is what its parent is, which k tells: its lowest digit to
/// the base of four that isn't 0 is 2 for a twisted block.
template <typename T>
Kind splitUpTo(int m, int end, int k, T* a, const T* wEnd) {
    int size = m;
    for (; k % 4 == 0; k /= 4) size *= 4;
    const Kind kind = k % 2 ? Kind::plain : Kind::twisted;
    for (; size >= m; size /= 4) splitBlock(kind, size, a + end - size, wEnd);
    return kind;
}

/// Transforms the quarters of a longer block that has been split, from its end, so that each piece
/// is finished while it is in the cache.
template <typename T>
void finishLongBlock(int n, T* a, const T* wEnd) {
    int m = n;
    while (m > 512) {
        m /= 4;
        plainStage(m, a + n - m, wEnd - m / 2);
    }
    finishBlock(Kind::plain, m, a + n - m, wEnd);
    int k = 0;
    for (int end = n - m; end > 0; end -= m) {
        const Kind kind = splitUpTo(m, end, ++k, a, wEnd);
        finishBlock(kind, m, a + end - m, wEnd);
    }
}

// --- Transforms ---

template <bool backward, typename T>
void transformFour(T* a) {
    const PlainSums<T> sums(load(a, 0), load(a, 1), load(a, 2), load(a, 3));
    store(a, 0, sums.quarters[0]);
    store(a, 1, sums.quarters[backward ? 3 : 2]);
    store(a, 2, sums.quarters[1]);
    store(a, 3, sums.quarters[backward ? 2 : 3]);
}

/// The transform with tables that are long enough. Forward has the exponent's sign +.
template <bool backward, typename T>
void transformWithTables(int n, T* a, const int* itab, int twiddles, const T* wtab) {
    const T* wEnd = wtab + twiddles;
    if (n > 32) {
        firstStage<backward>(n, a, wEnd - n / 4);
        if (n > 512)
            finishLongBlock(n, a, wEnd);
        else if (n > 128)
            finishBlock(Kind::plain, n, a, wEnd);
        else
            finishLeaves(Kind::plain, n, a, wEnd);
        reverseBits<backward>(n, itab, a);
    } else if (n == 32) {
        plainSixteen(a, wEnd - 8);
        permute(a, backward ? negated16 : reversed16);
    } else if (n == 16) {
        plainEight(a, wtab);
        permute(a, backward ? negated8 : reversed8);
    } else if (n == 8) {
        transformFour<backward>(a);
    } else if (n == 4) {
        plainPair(a);
    }
}

/// Transforms n / 2 points in place, without a factor. The exponent has the sign of direction.
template <typename T>
void transformComplex(int n, int direction, T* a, int* itab, T* wtab) {
    provideTables(n / 4, 0, itab, wtab);
    if (direction >= 0)
        transformWithTables<false>(n, a, itab, itab[0], wtab);
    else
        transformWithTables<true>(n, a, itab, itab[0], wtab);
}

}  // namespace fft
