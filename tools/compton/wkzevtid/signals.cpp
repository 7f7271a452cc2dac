#include "signals.h"

#include <algorithm>
#include <cmath>

int wkzevtidlib::countHits(const RowSignals& signals) {
    return static_cast<int>(std::ranges::count_if(signals.all(), &Signal::hit));
}

double wkzevtidlib::signalDistance(const Signal& a, const Signal& b) {
    return std::hypot(a.position[0] - b.position[0], a.position[1] - b.position[1],
                      a.position[2] - b.position[2]);
}
