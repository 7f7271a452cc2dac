/// Extremes, medians and means of arrays, and places in ascending ones.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

/// value + step, as a counter of at most 30 bits would tell it.
std::uint64_t WrapAdd(unsigned nbits, std::uint64_t value, std::int64_t step);
/// 0 above 32768.
unsigned CeilPow2(unsigned n);
/// Whether they differ by at most tol per cent of b.
int IsClose(double a, double b, double tol);

// --- The first place of an extreme; n is at least 1 ---

unsigned MaxVector(const unsigned* v, unsigned n, unsigned* max);
unsigned MaxDVector(const double* v, unsigned n, double* max);
unsigned MinDVector(const double* v, unsigned n, double* min);

// --- Statistics ---

/// Returns 1 when there is no memory.
int VectorMedian(const double* v, unsigned n, double* median);
/// Mean and deviation. Where some values are infinite or NaN, those within two doubles behind the
/// flag count. Returns 2 when none counts, or the flag isn't 0.
int VectorStatistics_F(const float* v, unsigned n, double stats[2], int flag, ...);
int VectorStatistics_D(const double* v, unsigned n, double stats[2], int flag, ...);

// --- Intervals ---

struct DoubleInterval {
    double lower, upper;
};
/// Reads the intervals in a text such as "1-2,3-". Returns their number, or -1 for a text that
/// can't be understood.
int ExpandDoubleIntervals(const char* text, DoubleInterval* out, int maxn);
/// The place i with edges[i] <= v < edges[i + 1], of n; otherwise -1.
int InWhichIntInterval(int v, int n, const int* edges);

struct IndexRange {
    unsigned first, last;
};
/// The places that enclose a range, in storage that the next call changes. Null when there are
/// none.
const IndexRange* FindInterval(const double* x, unsigned n, double lo, double hi);

/// Whether four points are within tol of x.
int Next4PointsClose(const double* p, double x, double tol);
/// Where four such points begin near a place, or -1.
int AdjustIndex4Points(const double* v, int idx, unsigned n, double x, double tol);
}
#pragma GCC visibility pop
