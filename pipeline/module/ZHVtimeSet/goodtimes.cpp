#include "goodtimes.h"

std::vector<zhvtimes::Interval> zhvtimes::goodTimes(const std::vector<double>& times,
                                                    double tolerance) {
    std::vector<Interval> intervals;
    for (const double time : times) {
        if (time == 0) continue;
        if (intervals.empty() || time > intervals.back().stop + tolerance)
            intervals.push_back({time, time});
        else
            intervals.back().stop = time;
    }
    return intervals;
}
