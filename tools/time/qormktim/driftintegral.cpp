#include "driftintegral.h"

#include "debugmessage.h"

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
    double drift = 0, previousTime = 0, previousTemperature = 0;
    for (size_t i : legal) {
        ClockPoint& point = points[i];
        const double temperature = hce::searchHCE(temperatures, point.time);
        debugMessage("  idx = ", i, ": search HCE HDU for temperature: S_TIME, TEMP = ", point.time,
                     ", ", temperature);
        if (i != legal.front()) {
            const double mean = 0.5 * (temperature + previousTemperature);
            const double frequency = freqtemp::getFrequency(frequencies, mean);
            debugMessage("    Lookup frequency: AVG TEMP, FREQ = ", mean, ", ", frequency);
            drift += (point.time - previousTime) * (frequency - ticksPerSecond);
            debugMessage("    L32TI0, dL32TI, new L32TI = ", point.counter, ", ", drift, ", ",
                         point.counter + drift);
            point.counter += drift;
        }
        previousTime = point.time;
        previousTemperature = temperature;
    }
}

void moveToAnchors(std::vector<ClockPoint>& points, const Indices& legal, const Anchor& leading,
                   Anchor trailing) {
    const ClockPoint first = points[legal.front()], last = points[legal.back()];
    if (trailing.skipTrailing) trailing = {last.time, last.counter};
    debugMessage("  Data points for slope calculation: L32TI first/last, S_TIME first/last = ",
                 Precise{first.counter}, ", ", Precise{last.counter}, ", ", Precise{first.time},
                 ", ", Precise{last.time});
    debugMessage("  Anchor points for slope calculation: L32TI first/last, S_TIME first/last = ",
                 Precise{leading.counter}, ", ", Precise{trailing.counter}, ", ",
                 Precise{leading.time}, ", ", Precise{trailing.time});
    // Two equal readings give no slope. The times are then as good as can be.
    if (last.counter == first.counter || trailing.counter == leading.counter) return;
    const double dataSlope = (last.time - first.time) / (last.counter - first.counter);
    const double anchorSlope =
        (trailing.time - leading.time) / (trailing.counter - leading.counter);
    for (size_t i : legal) {
        auto& [counter, time, mode, sequence, status] = points[i];
        const double scatter = time - (first.time + dataSlope * (counter - first.counter));
        time = leading.time + anchorSlope * (counter - leading.counter) + scatter;
        debugMessage("i, S_TIME, adj L32TI: ", i, ", ", Precise{time}, ", ", Precise{counter});
    }
    debugMessage("Adjust slope of group: initial/final slope = ", dataSlope, ", ", anchorSlope);
}

}  // namespace

void drift_integral(std::vector<ClockPoint>& points, const Region& region, const Anchor& leading,
                    const Anchor& trailing, hce::HCE& temperatures,
                    freqtemp::DataType& frequencies) {
    const Indices legal = legalPoints(points, region);
    if (legal.empty()) return;
    integrateDrift(points, legal, temperatures, frequencies);
    moveToAnchors(points, legal, leading, trailing);
}

}  // namespace qormktim
