/*
 * Joins sorted times into intervals, starting a new one where the step from the last time exceeds
 * the tolerance.
 */
#include "goodtimes.h"

std::vector<intervals::Interval> zhvtimes::goodTimes(const std::vector<double>& times,
                                                     double tolerance) {
    std::vector<intervals::Interval> found;
    for (const double time : times) {
        if (time == 0) continue;
        // With a tolerance of 24, the times 10, 30 and 60 give 10 to 30 and 60 to 60. A lone time
        // makes an interval of length 0.
        if (found.empty() || time > found.back().stop + tolerance)
            found.push_back({time, time});
        else
            found.back().stop = time;
    }
    return found;
}
