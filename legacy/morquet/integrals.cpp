/*
 * Integrates functions by Romberg's method and searches for their minima; the function comes as a
 * pointer with a context that is passed on to it. For integrals, refine calls a stage with rising
 * numbers, each adding points to a running sum, and extrapolates the latest sums to a step of 0.
 * Infinite ends are reached by running over 1 / x. For minima, one routine walks downhill from two
 * places and another narrows an interval by parabolas and golden sections. Where the accuracy
 * isn't reached, a warning goes to stderr and the value found is still returned.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <utility>
#include <vector>

#include "residualdark.h"

namespace {

// 2 minus the golden ratio, the smaller part of a length divided by the golden section.
constexpr double goldenShare = 0.381966;

using Stage = double (*)(RDDfunction, void*, int, double*, double, double);

struct Extrapolated {
    // refine sets error to 0 for an accepted result, which keeps reported silent.
    double value, error;
};

/// Refines a sum until it can be told for infinitely fine steps. The squares of the steps shrink by
/// the given share.
template <typename Accepts>
Extrapolated refine(Stage stage, RDDfunction f, void* context, double a, double b, double shrinking,
                    Accepts accepts) {
    constexpr int mostStages = 20, points = 4;
    // Stages count from 1, as the interpolation wants them.
    double sums[mostStages + 1], squares[mostStages + 1], sum = 0, square = 1;
    Extrapolated found{};
    for (int i = 1; i <= mostStages; ++i, square *= shrinking) {
        // A stage builds on the sum of the one before, so the numbers must rise by 1 from 1 with
        // the same sum.
        sums[i] = stage(f, context, i, &sum, a, b);
        // Finer steps, which soon take hours, can't mend that.
        if (!std::isfinite(sum)) return {NAN, NAN};
        squares[i] = square;
        if (i < points) continue;
        const int before = i - points;
        // The shifted arrays show the last four stages as elements 1 to 4; at stage 20 these are
        // 17 to 20.
        rdd_poly_interpolate(squares + before, sums + before, points, &found.value, &found.error,
                             0);
        if (accepts(found)) return {found.value, 0};
    }
    return found;
}

double reported(const Extrapolated& found, const char* warning) {
    if (found.error != 0) std::fprintf(stderr, warning, std::abs(found.error / found.value));
    return found.value;
}

}  // namespace

double rdd_trapezoid(RDDfunction f, void* context, int n, double* sum, double a, double b) {
    if (n == 1) return *sum = (b - a) * (f(context, a) + f(context, b)) / 2;
    // Stage n adds 2^(n - 2) points midway between the old ones: from 0 to 1, stage 3 adds 0.25
    // and 0.75.
    const double count = std::ldexp(1, n - 2), step = (b - a) / count;
    double added = 0;
    for (double i = 0; i < count; ++i) added += f(context, a + (i + 0.5) * step);
    return *sum = (*sum + step * added) / 2;
}

double rdd_midpoint(RDDfunction f, void* context, int n, double* sum, double a, double b) {
    // a and b are bounds of t = 1 / x, and dx = dt / t² brings the division. A bound may be 0, as
    // the ends aren't evaluated.
    const auto inverse = [&](double t) { return f(context, 1 / t) / (t * t); };
    if (n == 1) return *sum = (b - a) * inverse((a + b) / 2);
    // Each old interval is cut in three, and its middle is known already. From 0 to 0.1, stage 2
    // adds t = 1/60 and 1/12 to the 1/20 of stage 1.
    const double count = std::pow(3., n - 2), step = (b - a) / (3 * count);
    double added = 0;
    for (double i = 0; i < count; ++i)
        added += inverse(a + (3 * i + 0.5) * step) + inverse(a + (3 * i + 2.5) * step);
    return *sum = *sum / 3 + step * added;
}

void rdd_poly_interpolate(const double* xa, const double* ya, int n, double* y, double* error,
                          double x) {
    // Neville's scheme: each row holds polynomials through one point more than the one before.
    std::vector<double> values(ya + 1, ya + 1 + n);
    // xa and ya count from 1, values from 0; n must be at least 1.
    const auto nearest =
        std::min_element(xa + 1, xa + 1 + n,
                         [&](double a, double b) { return std::abs(a - x) < std::abs(b - x); }) -
        (xa + 1);
    // The way from the nearest point to the polynomial through all of them.
    long place = nearest;
    *y = values[place];
    *error = 0;
    for (int degree = 1; degree < n; ++degree) {
        // i must rise, since values[i + 1] has to be still that of the row before. Values 0.5 at 1
        // and 0.375 at 0.25 give 1/3 at x = 0.
        for (int i = 0; i + degree < n; ++i) {
            const double from = xa[i + 1], to = xa[i + degree + 1];
            if (from == to) std::fputs("Error in routine polint", stderr);
            values[i] += (values[i + 1] - values[i]) * (x - from) / (to - from);
        }
        // Keeps the way near the middle and within the shrinking row. The last change along it
        // serves as the error.
        if (2 * place >= n - degree) --place;
        *error = values[place] - *y;
        *y = values[place];
    }
}

double rdd_romberg(RDDfunction f, void* context, double a, double b, double eps) {
    // The absolute part lets integrals near 0 be accepted, where a relative bound alone would
    // hardly be met.
    const auto accepts = [&](const Extrapolated& found) {
        return std::abs(found.error) < eps + eps * std::abs(found.value);
    };
    return reported(refine(rdd_trapezoid, f, context, a, b, 0.25, accepts),
                    "Warning: RDD integration only accurate to %g\n");
}

double rdd_open_romberg(RDDfunction f, void* context, double a, double b, double eps) {
    // Purely relative, so a value of 0 passes only with an error of 0, which <= admits.
    const auto accepts = [&](const Extrapolated& found) {
        return std::abs(found.error) <= eps * std::abs(found.value);
    };
    return reported(refine(rdd_midpoint, f, context, a, b, 1 / 9., accepts),
                    "Warning: RDD integration (open) only accurate to %g\n");
}

// Beyond this the integrals run over 1 / x.
constexpr double nearEnd = 10;

double rdd_integral_to_infinity(RDDfunction f, void* context, double a, double eps) {
    // For a = 2 this covers 2 to 10, and the rest runs over 1 / x from 0 to 0.1. For a = 25 only 0
    // to 0.04 is left. Each part meets eps by itself.
    const double near = a < nearEnd ? rdd_romberg(f, context, a, nearEnd, eps) : 0;
    return near + rdd_open_romberg(f, context, 0, 1 / std::max(a, nearEnd), eps);
}

double rdd_infinite_integral(RDDfunction f, void* context, double eps) {
    // From -0.1 to 0 in 1 / x is everything below -10.
    return rdd_open_romberg(f, context, -1 / nearEnd, 0, eps) +
           rdd_romberg(f, context, -nearEnd, nearEnd, eps) +
           rdd_open_romberg(f, context, 0, 1 / nearEnd, eps);
}

namespace {

struct Point {
    double x, value;
};

/// Where the parabola through three points has its extreme.
double extreme(const Point& a, const Point& b, const Point& c) {
    // (x - 3)² at 0, 1 and 2 is 9, 4 and 1: r = 3, q = 5, the numerator is -8, and 1 + 8 / 4 = 3.
    const double r = (b.x - a.x) * (b.value - c.value), q = (b.x - c.x) * (b.value - a.value);
    const double numerator = (b.x - c.x) * q - (b.x - a.x) * r;
    constexpr double farAway = 1e20;
    // q == r for points on a line, which have no extreme; the result then lies far down the slope.
    // Two equal points give b.x.
    return b.x - (q == r ? numerator * farAway : numerator / (2 * (q - r)));
}

// Works for a above b, too; the ends themselves don't count.
bool isBetween(double x, double a, double b) { return (x - a) * (b - x) > 0; }

}  // namespace

void rdd_bracket_minimum(RDDfunction f, void* context, double* p, double* q, double* r) {
    const auto at = [&](double x) { return Point{x, f(context, x)}; };
    // Steps that don't grow end on a long slope.
    constexpr double goldenRatio = std::numbers::phi;
    // p and r are the starting places, and q is only written. The swap makes f fall from a to b.
    Point a = at(*p), b = at(*r);
    if (a.value < b.value) std::swap(a, b);
    Point c = at(b.x + goldenRatio * (b.x - a.x));
    constexpr double farthest = 100;
    while (c.value < b.value) {
        const double limit = b.x + farthest * (c.x - b.x);
        // f is called before the place is checked, so it must bear arguments far outside.
        Point next = at(extreme(a, b, c));
        if (isBetween(next.x, b.x, c.x) && next.value < c.value) {
            a = b;
            b = next;
            if (b.x < a.x) std::swap(a, b);
            break;
        }
        // Refuses places behind c or over 100 steps away and takes a golden step instead.
        if (!isBetween(next.x, c.x, limit)) {
            next = at(c.x + goldenRatio * (c.x - b.x));
        } else if (next.value < c.value) {
            b = c;
            c = next;
            next = at(next.x + goldenRatio * (next.x - b.x));
        }
        a = b;
        b = c;
        c = next;
    }
    *p = a.x;
    *q = c.x;
    *r = b.x;
}

double rdd_brent_minimum(RDDfunction f, void* context, double ax, double bx, double cx,
                         double tol) {
    const auto at = [&](double x) { return Point{x, f(context, x)}; };
    constexpr int most = 100;
    // ax is taken as the lower end and cx as the upper, with bx between them.
    double low = ax, high = cx, step = 0, stepBefore = 0;
    Point best = at(bx), second = best, third = best;
    for (int i = 0; i < most; ++i) {
        const double middle = (low + high) / 2, least = tol * std::abs(best.x) + tol;
        // True once neither end is further than 2 * least from best.
        if (std::abs(best.x - middle) <= 2 * least - (high - low) / 2) return best.x;
        // A parabola's step counts if it is less than half of the one before the last.
        const double fitted = extreme(second, best, third) - best.x;
        // stepBefore is 0 in the first round, which therefore takes the golden section.
        const bool fits = std::abs(stepBefore) > least && fitted != 0 &&
                          std::abs(fitted) < std::abs(stepBefore) / 2 &&
                          isBetween(best.x + fitted, low, high);
        if (fits) {
            stepBefore = step;
            step = fitted;
            const double place = best.x + step;
            if (place - low < 2 * least || high - place < 2 * least)
                step = std::copysign(least, middle - best.x);
        } else {
            // Steps into the larger part: with ends 0 and 10 and best at 4, by 0.381966 * 6 to
            // about 6.29.
            stepBefore = best.x >= middle ? low - best.x : high - best.x;
            step = goldenShare * stepBefore;
        }
        // Never closer to best than least, so each call of f is spent on a new place.
        const Point next =
            at(best.x + (std::abs(step) >= least ? step : std::copysign(least, step)));
        if (next.value <= best.value) {
            (next.x >= best.x ? low : high) = best.x;
            third = second;
            second = best;
            best = next;
            continue;
        }
        (next.x < best.x ? low : high) = next.x;
        // Equal places mean that second still holds the starting point and may be replaced by a
        // worse one.
        if (next.value <= second.value || second.x == best.x) {
            third = second;
            second = next;
        } else if (next.value <= third.value || third.x == best.x || third.x == second.x) {
            third = next;
        }
    }
    std::fprintf(stderr, "Peak position not as accurate as %g\n", tol);
    return best.x;
}
