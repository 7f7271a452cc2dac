#pragma once

#include <algorithm>
#include <cmath>

namespace qorgain {

/// The place of the highest value between two ends, for a function with one maximum there: golden
/// section.
template <typename Function>
double maximumBetween(double low, double high, double tolerance, Function value) {
    const double golden = (std::sqrt(5.0) - 1) / 2;
    // A smooth maximum is flat to rounding within about this distance.
    const double finest = 1e-8 * std::max(std::abs(low), std::abs(high));
    double left = high - golden * (high - low), right = low + golden * (high - low);
    double leftValue = value(left), rightValue = value(right);
    while (high - low > std::max(tolerance, finest)) {
        if (leftValue > rightValue) {
            high = right;
            right = left;
            rightValue = leftValue;
            leftValue = value(left = high - golden * (high - low));
        } else {
            low = left;
            left = right;
            leftValue = rightValue;
            rightValue = value(right = low + golden * (high - low));
        }
    }
    return (low + high) / 2;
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
