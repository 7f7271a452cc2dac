/*
 * Corrects the counters and times of a region of the free-running clock in two steps that work in
 * place on the same list of legal points. The first adds to each counter the drift summed up from
 * the temperatures, using the times as they were read. The second lays the times on the line
 * through the anchors, using the corrected counters. The order can't be swapped, and a second call
 * on the same region would add the drift again.
 */
#include "driftintegral.h"

#include <cmath>

#include "debugmessage.h"
#include "missiontimes/clocktable.h"

using clockfiles::Precise;

namespace qormktim {
namespace {

using Indices = std::vector<size_t>;

Indices legalPoints(const std::vector<ClockPoint>& points, const Region& region) {
    Indices legal;
    for (size_t i = region.begin; i < region.end; ++i) {
        if (isIllegal(points[i].status))
            debugMessage("  idx = ", i, ": skipping point with illegal STATUS");
        else
            legal.push_back(i);
    }
    return legal;
}

void integrateDrift(std::vector<ClockPoint>& points, const Indices& legal, hce::HCE& temperatures,
                    freqtemp::DataType& frequencies) {
    // The first legal point is the zero of the drift and keeps its counter.
    double drift = 0, previousTime = 0, previousTemperature = 0;
    for (size_t i : legal) {
        ClockPoint& point = points[i];
        const double temperature = hce::searchHCE(temperatures, point.time);
        debugMessage("  idx = ", i, ": search HCE HDU for temperature: S_TIME, TEMP = ", point.time,
                     ", ", temperature);
        if (i != legal.front()) {
            // The frequency for a step is that of the mean temperature of its two ends. A step
            // over illegal points spans the whole gap, as only legal ones set previousTime.
            const double mean = 0.5 * (temperature + previousTemperature);
            const double frequency = freqtemp::getFrequency(frequencies, mean);
            debugMessage("    Lookup frequency: AVG TEMP, FREQ = ", mean, ", ", frequency);
            // Ticks gained against the nominal rate: 100 s at 64.001 ticks a second add 0.1. The
            // sum runs on, so each point carries the drift of all steps before it.
            drift += (point.time - previousTime) * (frequency - ticksPerSecond);
            debugMessage("    L32TI0, dL32TI, new L32TI = ", point.counter, ", ", drift, ", ",
                         point.counter + drift);
            point.counter += drift;
        }
        previousTime = point.time;
        previousTemperature = temperature;
    }
}

/// Follows the counter as if it had run on where it began anew or was set right.
class RunningCounter {
public:
    explicit RunningCounter(const Anchor& start) : start_(start), latest_(start) {}

    // Calls must follow the order of the readings, as each is measured against the one before. If
    // a step of 10 s gained 1/64 s, the result grows by 64 * (10 + 1/64) = 641 ticks.
    double at(double time, double counter) {
        const double gained =
            qormission::timfile::secondsGained(counter - latest_.counter, time - latest_.time);
        // A larger jump is a restart or a correction, not drift. It is left out, and the result
        // goes on at 64 ticks a second over that step.
        if (std::abs(gained) <= missiontimes::farOff) drift_ += gained;
        // Done even after a jump, so that the next step is measured from the new counter and the
        // jump counts just once.
        latest_ = {time, counter};
        return start_.counter + ticksPerSecond * (time - start_.time + drift_);
    }

private:
    const Anchor start_;
    Anchor latest_;
    double drift_ = 0;  ///< s
};

void moveToAnchors(std::vector<ClockPoint>& points, const Indices& legal, const Anchor& leading,
                   Anchor trailing) {
    // One reading as both anchors gives no slope. The times are then as good as can be.
    if (!trailing.skipTrailing && trailing.counter == leading.counter) return;
    // Starts at the leading anchor, which brings the points and the trailing anchor onto one
    // continuous scale. The trailing anchor therefore has to come after all points.
    RunningCounter running(leading);
    std::vector<double> counters;
    for (size_t i : legal) counters.push_back(running.at(points[i].time, points[i].counter));
    const double firstTime = points[legal.front()].time, lastTime = points[legal.back()].time,
                 firstCounter = counters.front(), lastCounter = counters.back();
    // The region's own last point becomes the trailing anchor, and so it ends up with its own time
    // again.
    if (trailing.skipTrailing)
        trailing = {lastTime, lastCounter};
    else
        trailing.counter = running.at(trailing.time, trailing.counter);
    debugMessage("  Data points for slope calculation: L32TI first/last, S_TIME first/last = ",
                 Precise{firstCounter}, ", ", Precise{lastCounter}, ", ", Precise{firstTime}, ", ",
                 Precise{lastTime});
    debugMessage("  Anchor points for slope calculation: L32TI first/last, S_TIME first/last = ",
                 Precise{leading.counter}, ", ", Precise{trailing.counter}, ", ",
                 Precise{leading.time}, ", ", Precise{trailing.time});
    // Keeps both divisions below from a zero divisor. A region with a single legal point ends here
    // too, with its time unchanged.
    if (lastCounter == firstCounter || trailing.counter == leading.counter) return;
    const double dataSlope = (lastTime - firstTime) / (lastCounter - firstCounter);
    const double anchorSlope =
        (trailing.time - leading.time) / (trailing.counter - leading.counter);
    for (size_t k = 0; k < legal.size(); ++k) {
        double& time = points[legal[k]].time;
        // How far the point lies off the region's own line; this is kept on the new one. With
        // points from (0 s, 0) to (100 s, 6400) and anchors at (0 s, 0) and (101 s, 6400), a point
        // at 50.25 s and counter 3200 has a scatter of 0.25 s and moves to 50.5 + 0.25 = 50.75 s.
        const double scatter = time - (firstTime + dataSlope * (counters[k] - firstCounter));
        time = leading.time + anchorSlope * (counters[k] - leading.counter) + scatter;
        debugMessage("i, S_TIME, adj L32TI: ", legal[k], ", ", Precise{time}, ", ",
                     Precise{counters[k]});
    }
    debugMessage("Adjust slope of group: initial/final slope = ", dataSlope, ", ", anchorSlope);
}

}  // namespace

void drift_integral(std::vector<ClockPoint>& points, const Region& region, const Anchor& leading,
                    const Anchor& trailing, hce::HCE& temperatures,
                    freqtemp::DataType& frequencies) {
    const Indices legal = legalPoints(points, region);
    // A region may be empty or wholly illegal, and moveToAnchors() takes the first and last legal
    // points without a check.
    if (legal.empty()) return;
    integrateDrift(points, legal, temperatures, frequencies);
    moveToAnchors(points, legal, leading, trailing);
}

}  // namespace qormktim
