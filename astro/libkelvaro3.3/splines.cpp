/*
 * Cubic splines in one and two dimensions, in double and in float. Each is used in two steps: one
 * call fills a table of second derivatives, and a later call evaluates with that table and the
 * same points. Tables in two dimensions hold m rows of n values, splined along the rows
 * beforehand; evaluation reduces each row to one value and splines the resulting column. The
 * double functions work in memory from the caller, the float ones allocate their own.
 */
#include <algorithm>
#include <vector>

#include "arithmetic/angles.h"
#include "arithmetic/cubicspline.h"
#include "atspline.h"

namespace {

// Given for both end slopes where the caller has none to offer.
constexpr double noSlope = 1e30;

/// The rows' values in one place of the second dimension.
int evaluateRows(const double* x2, const double* y, const double* y2, int m, int n, double place2,
                 double* values) {
    for (int i = 0; i < m; ++i) {
        const int status = atSplintD(x2, y + i * n, y2 + i * n, n, place2, values + i);
        if (status != 0) return status;
    }
    return 0;
}

}  // namespace

int atSplineD(const double* x, const double* y, int n, double firstSlope, double lastSlope,
              double* y2, double* work) {
    // Two points make a straight line, so the second derivatives are 0 and the slopes are ignored.
    // A negative n writes nothing.
    if (n <= 2) {
        std::fill_n(y2, std::max(n, 0), 0.0);
        return 0;
    }
    if (!cubicspline::isRising(x, n)) return -1;
    cubicspline::findSecondDerivatives(x, y, n, firstSlope, lastSlope, y2, work);
    return 0;
}

int atSplintD(const double* x, const double* y, const double* y2, int n, double place,
              double* value) {
    return cubicspline::evaluate(x, y, y2, n, place, *value) ? 0 : -1;
}

int atSplineP(const double* x, const double* y, int n, double* y2, double* work) {
    if (n <= 0) return 0;
    // Both ends are the same point one period apart, so their values must be exactly equal. The
    // check on n comes first because y[n - 1] needs at least one point.
    if (y[0] != y[n - 1]) return -1;
    if (n <= 2) {
        std::fill_n(y2, n, 0.0);
        return 0;
    }
    if (!cubicspline::isRising(x, n)) return -1;
    cubicspline::findPeriodicSecondDerivatives(x, y, n, y2, work);
    return 0;
}

int atSplintP(const double* x, const double* y, const double* y2, int n, double place,
              double* value) {
    const double first = x[0], last = x[n - 1];
    // With x from 0 to 10, place 23 is evaluated at 3. The last point itself is not folded.
    if (place < first || place > last) place = first + angles::wrapped(place - first, last - first);
    return atSplintD(x, y, y2, n, place, value);
}

// The first dimension is not needed yet: its spline depends on place2 and is made anew at each
// evaluation.
int atSpline2D(const double*, const double* x2, const double* y, int m, int n, double* y2,
               double* work) {
    for (int i = 0; i < m; ++i) {
        const int status = atSplineD(x2, y + i * n, n, noSlope, noSlope, y2 + i * n, work);
        if (status != 0) return status;
    }
    return 0;
}

int atSplint2D(const double* x1, const double* x2, const double* y, const double* y2, int m, int n,
               double place1, double place2, double* value, double* work) {
    // work holds 3 * m doubles: scratch for atSplineD, then the column, then its second
    // derivatives. For m = 4 they start at 0, 4 and 8.
    double* const column = work + m;
    double* const column2 = column + m;
    int status = evaluateRows(x2, y, y2, m, n, place2, column);
    if (status == 0) status = atSplineD(x1, column, m, noSlope, noSlope, column2, work);
    return status == 0 ? atSplintD(x1, column, column2, m, place1, value) : status;
}

int atSplint2P(const double* x1, const double* x2, const double* y, const double* y2, int m, int n,
               double place1, double place2, double* value, double* work) {
    // The periodic spline gets 3 * m of scratch, so work needs 5 * m doubles here.
    double* const column = work + 3 * m;
    double* const column2 = column + m;
    int status = evaluateRows(x2, y, y2, m, n, place2, column);
    if (status == 0) status = atSplineP(x1, column, m, column2, work);
    return status == 0 ? atSplintP(x1, column, column2, m, place1, value) : status;
}

// Unlike atSplineD this does not check that x rises, which is left to the caller.
int atSpline(const float* x, const float* y, int n, float firstSlope, float lastSlope, float* y2) {
    std::vector<float> scratch(n);
    cubicspline::findSecondDerivatives(x, y, n, firstSlope, lastSlope, y2, scratch.data());
    return 0;
}

int atSplint(const float* x, const float* y, const float* y2, int n, float place, float* value) {
    return cubicspline::evaluate(x, y, y2, n, place, *value) ? 0 : -20;
}

int atSplie2(const float*, const float* x2, const float* y, int m, int n, float* y2) {
    for (int i = 0; i < m; ++i)
        atSpline(x2, y + i * n, n, float(noSlope), float(noSlope), y2 + i * n);
    return 0;
}

int atSplin2(const float* x1, const float* x2, const float* y, const float* y2, int m, int n,
             float place1, float place2, float* value) {
    std::vector<float> column(m), column2(m);
    for (int i = 0; i < m; ++i) atSplint(x2, y + i * n, y2 + i * n, n, place2, &column[i]);
    atSpline(x1, column.data(), m, float(noSlope), float(noSlope), column2.data());
    return atSplint(x1, column.data(), column2.data(), m, place1, value);
}
