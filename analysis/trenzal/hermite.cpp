/*
 * Interpolates data with piecewise cubics that don't overshoot where the data are monotone.
 * dpchim_ finds a derivative for each data point from the slopes around it; dpchfe_ then looks up
 * the interval of each wanted point and lets dchfev_ evaluate the cubic there. Values and
 * derivatives may lie step elements apart, while x is contiguous. Errors go through fail, which
 * reports them and returns the negative status to store.
 */
#include "hermite.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "numericalerror.h"

using trenzal::numericalError;

namespace {

double signs(double a, double b) { return dpchst_(&a, &b); }

int fail(const char* routine, const char* message, int status, int level = 1) {
    numericalError(routine, message, status, level);
    return status;
}

// The first rule that is broken decides the status. The comparison is negated so that NaN among
// the x is refused as well as equal or falling values.
int checkData(const char* routine, int n, const double* x, int step) {
    if (n < 2) return fail(routine, "NUMBER OF DATA POINTS LESS THAN TWO", -1);
    if (step < 1) return fail(routine, "INCREMENT LESS THAN ONE", -2);
    for (int i = 1; i < n; ++i)
        if (!(x[i - 1] < x[i])) return fail(routine, "X-ARRAY NOT STRICTLY INCREASING", -3);
    return 0;
}

/// At an end, from the nearest interval and the next, without leaving the data's direction.
double endDerivative(double width, double nextWidth, double slope, double nextSlope) {
    const double both = width + nextWidth;
    // The slope at the end of a parabola through three points: widths of 1 with slopes 2 and 3
    // give 1.5 * 2 - 0.5 * 3 = 1.5.
    const double derivative = (width + both) / both * slope - width / both * nextSlope;
    if (signs(derivative, slope) <= 0) return 0;
    const double limit = 3 * slope;
    // The limit matters only where the data turn at the next point: widths of 1 with slopes 1 and
    // -5 would give 4, which is cut to 3.
    return signs(slope, nextSlope) < 0 && std::abs(derivative) > std::abs(limit) ? limit
                                                                                 : derivative;
}

/// Between two intervals where the data run in one direction: a weighted harmonic mean.
double innerDerivative(double leftWidth, double rightWidth, double leftSlope, double rightSlope) {
    const double both = leftWidth + rightWidth;
    // For equal widths and slopes 1 and 3 this gives 1 / (0.5 / 3 + 0.5) = 1.5, their harmonic
    // mean. The magnitudes scale the quotients, which keep the slopes' sign and so pass it to the
    // result. The caller rules out slopes of 0, by which this would divide.
    const double larger = std::max(std::abs(leftSlope), std::abs(rightSlope));
    const double smaller = std::min(std::abs(leftSlope), std::abs(rightSlope));
    return smaller / ((both + leftWidth) / (3 * both) * (leftSlope / larger) +
                      (both + rightWidth) / (3 * both) * (rightSlope / larger));
}

}  // namespace

double dpchst_(const double* a, const double* b) {
    if (*a == 0 || *b == 0) return 0;
    return std::copysign(1.0, *a) * std::copysign(1.0, *b);
}

void dpchim_(const int* n, const double* x, const double* f, double* d, const int* step,
             int* status) {
    const int last = *n - 1;
    if ((*status = checkData("DPCHIM", *n, x, *step))) return;
    // Multiplied as ptrdiff_t, since the product of index and step may not fit an int.
    const auto place = [&](int i) { return std::ptrdiff_t{i} * *step; };
    const auto width = [&](int i) { return x[i + 1] - x[i]; };
    const auto slope = [&](int i) { return (f[place(i + 1)] - f[place(i)]) / width(i); };
    // Two points have one slope and no neighbour to weigh it with, so the curve is a straight
    // line.
    if (last == 1) {
        d[0] = d[place(1)] = slope(0);
        return;
    }
    d[0] = endDerivative(width(0), width(1), slope(0), slope(1));
    // The last slope that wasn't 0. Slopes 1, 0, -1 count as one change, though no two neighbours
    // have opposite signs.
    double direction = slope(0);
    for (int i = 1; i < last; ++i) {
        const double left = slope(i - 1), right = slope(i);
        const bool isMonotone = signs(left, right) > 0;
        d[place(i)] = isMonotone ? innerDerivative(width(i - 1), width(i), left, right) : 0;
        // A flat piece only parts two directions.
        if (signs(direction, right) < 0) ++*status;
        if (right != 0) direction = right;
    }
    // Seen from the far end: the last interval is the nearest, so widths and slopes are passed in
    // reverse.
    d[place(last)] =
        endDerivative(width(last - 1), width(last - 2), slope(last - 1), slope(last - 2));
}

void dchfev_(const double* x1, const double* x2, const double* f1, const double* f2,
             const double* d1, const double* d2, const int* count, const double* points,
             double* values, int* outside, int* status) {
    const double width = *x2 - *x1;
    *status = 0;
    if (*count < 1) {
        *status = fail("DCHFEV", "NUMBER OF EVALUATION POINTS LESS THAN ONE", -1);
        return;
    }
    if (width == 0) {
        *status = fail("DCHFEV", "INTERVAL ENDPOINTS EQUAL", -2);
        return;
    }
    const double slope = (*f2 - *f1) / width;
    // Coefficients in t, the distance from x1, chosen to meet both values and both derivatives.
    // Values 0 and 1 with flat ends over a width of 1 give u = v = -1 and the cubic 3t² - 2t³,
    // which is 0.5 in the middle.
    const double u = (*d1 - slope) / width, v = (*d2 - slope) / width;
    const double quadratic = -(2 * u + v), cubic = (u + v) / width;
    outside[0] = outside[1] = 0;
    for (int i = 0; i < *count; ++i) {
        const double t = points[i] - *x1;
        values[i] = *f1 + t * (*d1 + t * (quadratic + t * cubic));
        // Points outside are evaluated by the same cubic and only counted. The min and max keep
        // the counts right when x2 lies before x1.
        outside[0] += t < std::min(0.0, width);
        outside[1] += t > std::max(0.0, width);
    }
}

void dpchfe_(const int* n, const double* x, const double* f, const double* d, const int* step,
             int* isChecked, const int* count, const double* points, double* values, int* status) {
    *status = *isChecked ? 0 : checkData("DPCHFE", *n, x, *step);
    if (*status) return;
    if (*count < 1) {
        *status = fail("DPCHFE", "NUMBER OF EVALUATION POINTS LESS THAN ONE", -4);
        return;
    }
    *isChecked = 1;
    // The index of the last point and the largest right border. For x = 1, 2, 3 a point at 2 gets
    // the interval 2 to 3; one at 0 is clamped to the first interval and one at 3 to the last.
    const int last = *n - 1;
    for (int i = 0; i < *count; ++i) {
        // A point on a border belongs to the interval behind it, but for the last one.
        const int right = std::clamp(int(std::upper_bound(x, x + *n, points[i]) - x), 1, last);
        const std::ptrdiff_t to = std::ptrdiff_t{right} * *step, from = to - *step;
        const int one = 1;
        int outside[2] = {0, 0}, failure = 0;
        dchfev_(&x[right - 1], &x[right], &f[from], &f[to], &d[from], &d[to], &one, &points[i],
                &values[i], outside, &failure);
        // Equal borders can get here only when the caller has had the test of x left out.
        if (failure) {
            *status = fail("DPCHFE", "ERROR RETURN FROM DCHFEV -- FATAL", -5, 2);
            return;
        }
        *status += outside[0] + outside[1];
    }
}
