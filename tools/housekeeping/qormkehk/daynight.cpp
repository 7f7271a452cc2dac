/*
 * Finds the zeros of the Sun's elevation on either side of a row, walking in steps of 60 until the
 * sign changes and then interpolating. While rows follow on without a restart, a sign change
 * between two rows gives the last zero directly, and the next one is searched for again only after
 * such a crossing.
 */
#include "daynight.h"

namespace {

/// Where the straight line between two elevations reaches 0.
double zeroBetween(double time1, double elevation1, double time2, double elevation2) {
    // Elevations of 2 at time 100 and -1 at time 160 give 100 + 60 * 2/3 = 140.
    return time1 + (time2 - time1) * (elevation1 / (elevation1 - elevation2));
}

double findTransition(double time, double elevation, double step, const TimeSpan& span,
                      const SunElevation& elevationAt) {
    for (;;) {
        const double next = span.advance(time, step);
        if (next == time) return time;
        const double nextElevation = elevationAt(next);
        // The negated test also ends the walk on an elevation of exactly 0 or NaN.
        if (!(elevation * nextElevation > 0))
            return zeroBetween(time, elevation, next, nextElevation);
        time = next;
        elevation = nextElevation;
    }
}

}  // namespace

void DayNightTransitions::update(double time, double elevation, bool restarts, const TimeSpan& span,
                                 const SunElevation& elevationAt) {
    const bool crossed = previousElevation_ * elevation <= 0;
    if (restarts)
        last_ = findTransition(time, elevation, -60, span, elevationAt);
    else if (crossed)
        last_ = zeroBetween(previousTime_, previousElevation_, time, elevation);
    if (restarts || crossed) next_ = findTransition(time, elevation, 60, span, elevationAt);
    previousTime_ = time;
    previousElevation_ = elevation;
}
