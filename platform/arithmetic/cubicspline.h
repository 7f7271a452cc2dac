/// Cubic splines through tables of n rising abscissae x with their ordinates y.
#pragma once

#include <algorithm>

namespace cubicspline {

/// An end slope above this leaves its end free: the second derivative is 0 there.
constexpr double freeEnd = 9.9e29;

template <typename Real>
bool isRising(const Real* x, int n) {
    return std::adjacent_find(x, x + n, [](Real low, Real high) { return high <= low; }) == x + n;
}

/// Writes the second derivatives in the table's points for the slopes at its ends. Needs two points
/// and n values of scratch space.
template <typename Real>
void findSecondDerivatives(const Real* x, const Real* y, int n, Real firstSlope, Real lastSlope,
                           Real* second, Real* scratch) {
    const auto slope = [x, y](int i) { return (y[i + 1] - y[i]) / (x[i + 1] - x[i]); };
    second[0] = scratch[0] = 0;
    if (firstSlope <= freeEnd) {
        second[0] = Real(-0.5);
        scratch[0] = 3 / (x[1] - x[0]) * (slope(0) - firstSlope);
    }
    for (int i = 1; i < n - 1; ++i) {
        const Real width = x[i + 1] - x[i - 1];
        const Real part = (x[i] - x[i - 1]) / width;
        const Real pivot = part * second[i - 1] + 2;
        second[i] = (part - 1) / pivot;
        scratch[i] = (6 * (slope(i) - slope(i - 1)) / width - part * scratch[i - 1]) / pivot;
    }
    Real coupling = 0, last = 0;
    if (lastSlope <= freeEnd) {
        coupling = Real(0.5);
        last = 3 / (x[n - 1] - x[n - 2]) * (lastSlope - slope(n - 2));
    }
    second[n - 1] = (last - coupling * scratch[n - 2]) / (coupling * second[n - 2] + 1);
    for (int i = n - 2; i >= 0; --i) second[i] = second[i] * second[i + 1] + scratch[i];
}

/// The same for a function that repeats itself, whose last point is its first one a period later.
/// Needs three points and 3 n values of scratch space.
void findPeriodicSecondDerivatives(const double* x, const double* y, int n, double* second,
                                   double* scratch);

/// Stores the spline's value, beyond the table that of its first or last polynomial. Returns false,
/// and stores nothing, when the two points around the place have one abscissa.
template <typename Real>
bool evaluate(const Real* x, const Real* y, const Real* second, int n, Real place, Real& value) {
    int low = 0, high = n - 1;
    while (high - low > 1) {
        const int middle = (high + low) / 2;
        (x[middle] > place ? high : low) = middle;
    }
    const Real width = x[high] - x[low];
    if (width == 0) return false;
    const Real a = (x[high] - place) / width, b = (place - x[low]) / width;
    value = a * y[low] + b * y[high] +
            ((a * a * a - a) * second[low] + (b * b * b - b) * second[high]) * (width * width) / 6;
    return true;
}

}  // namespace cubicspline
