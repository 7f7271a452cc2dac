#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

namespace qorgain {

struct Point {
    double place, height;
};

/// From the best of three points to the top of the parabola through them; NaN or infinite when
/// there is none.
inline double distanceToTop(const Point& best, const Point& second, const Point& third) {
    const double toSecond = second.place - best.place, toThird = third.place - best.place;
    const double fallToSecond = best.height - second.height;
    const double fallToThird = best.height - third.height;
    return (toSecond * toSecond * fallToThird - toThird * toThird * fallToSecond) /
           (2 * (toSecond * fallToThird - toThird * fallToSecond));
}

/// The place of the highest value between two ends, for a function with one maximum there, after
/// R. P. Brent, Algorithms for Minimization without Derivatives (1973), chapter 5: on to the top of
/// a parabola while the steps shrink, otherwise a golden section.
template <typename Function>
double maximumBetween(double low, double high, double tolerance, Function value) {
    const double golden = (3 - std::sqrt(5.0)) / 2;
    // A smooth maximum is flat to rounding within about this distance.
    const double rounding = 1e-8 * std::max(std::abs(low), std::abs(high));
    const double smallest = std::max(tolerance, rounding) / 2;
    const auto at = [&](double place) { return Point{place, value(place)}; };
    Point best = at(low + golden * (high - low)), second = best, third = best;
    double step = 0, stepBefore = 0;
    while (std::max(best.place - low, high - best.place) > 2 * smallest) {
        const double toTop = distanceToTop(best, second, third);
        const double limit = std::abs(std::exchange(stepBefore, step)) / 2;
        const double toFartherEnd =
            best.place < (low + high) / 2 ? high - best.place : low - best.place;
        if (std::abs(toTop) < limit && best.place + toTop > low && best.place + toTop < high)
            step = toTop;
        else
            step = golden * (stepBefore = toFartherEnd);
        if (std::abs(step) < smallest) step = std::copysign(smallest, toFartherEnd);

        const Point next = at(best.place + step);
        if (next.height >= best.height) {
            (step > 0 ? low : high) = best.place;
            third = std::exchange(second, std::exchange(best, next));
            continue;
        }
        (step > 0 ? high : low) = next.place;
        if (next.height >= second.height || second.place == best.place)
            third = std::exchange(second, next);
        else if (next.height >= third.height || third.place == second.place)
            third = next;
    }
    return best.place;
}

/// The same from a start, uphill in steps until the value falls, never beyond the limits.
template <typename Function>
double climb(double start, double step, double lowest, double highest, double tolerance,
             Function value) {
    double here = start, height = value(here);
    double next = std::min(start + step, highest), nextHeight = value(next);
    if (nextHeight <= height) {
        step = -step;
        next = std::max(start + step, lowest);
        nextHeight = value(next);
    }
    double behind = std::clamp(start - step, lowest, highest);
    while (nextHeight > height) {
        behind = here;
        here = next;
        height = nextHeight;
        next = std::clamp(here + step, lowest, highest);
        nextHeight = next == here ? height : value(next);
    }
    return maximumBetween(std::min(behind, next), std::max(behind, next), tolerance, value);
}

}  // namespace qorgain
