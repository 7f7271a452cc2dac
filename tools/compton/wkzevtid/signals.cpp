/*
 * Counts the signals that are still hits and measures the straight distance between two signals.
 */
#include "signals.h"

#include <algorithm>
#include <cmath>

int wkzevtidlib::countHits(const RowSignals& signals) {
    return static_cast<int>(std::ranges::count_if(signals.all(), &Signal::hit));
}

double wkzevtidlib::signalDistance(const Signal& a, const Signal& b) {
    const auto [x, y, z] = a.position - b.position;
    return std::hypot(x, y, z);
}
