#include "cubicspline.h"

void cubicspline::findPeriodicSecondDerivatives(const double* x, const double* y, int n,
                                                double* second, double* scratch) {
    // In each point, left M(i-1) + 2 (left + right) M(i) + right M(i+1) = 6 (change of slope),
    // where left and right are the widths beside it. The first point's M(0) also follows the last
    // one, so it is kept as an unknown in each row while the others are eliminated.
    const int last = n - 2;  // the last point before the function repeats itself
    double* const width = scratch;
    double* const diagonal = scratch + n;
    double* const first = scratch + 2 * n;  // the rows' coefficients of M(0)
    double* const right = second;           // their right-hand sides, until the end
    const auto slope = [=](int i) { return (y[i + 1] - y[i]) / width[i]; };

    for (int i = 0; i <= last; ++i) width[i] = x[i + 1] - x[i];
    for (int i = 1; i <= last; ++i) {
        diagonal[i] = 2 * (width[i - 1] + width[i]);
        first[i] = 0;
        right[i] = 6 * (slope(i) - slope(i - 1));
    }
    first[1] += width[0];
    first[last] += width[last];

    for (int i = 2; i <= last; ++i) {
        const double factor = width[i - 1] / diagonal[i - 1];
        diagonal[i] -= factor * width[i - 1];
        first[i] -= factor * first[i - 1];
        right[i] -= factor * right[i - 1];
    }
    for (int i = last - 1; i >= 1; --i) {
        const double factor = width[i] / diagonal[i + 1];
        first[i] -= factor * first[i + 1];
        right[i] -= factor * right[i + 1];
    }

    const double before = width[last] / diagonal[last], after = width[0] / diagonal[1];
    second[0] = (6 * (slope(0) - slope(last)) - before * right[last] - after * right[1]) /
                (2 * (width[last] + width[0]) - before * first[last] - after * first[1]);
    for (int i = 1; i <= last; ++i) second[i] = (right[i] - first[i] * second[0]) / diagonal[i];
    second[n - 1] = second[0];
}
