/*
 * Tells how far the gain at some time is from nominal, by straight lines between measured points,
 * and takes such a drift and a pixel's offset out of an energy. The caller scales the drift for
 * the pixel between these two steps.
 */
#include "drift.h"

#include <algorithm>
#include <string>

namespace trovelin {

Drift::Drift(std::vector<GainPoint> points, OutsideRange outside)
    : points_(std::move(points)), outside_(outside) {}

std::optional<double> Drift::at(double time) const {
    constexpr double nominalGain = 1.000197;
    const bool isEarly = time<points_.front().time, isLate = time> points_.back().time;
    if (isEarly || isLate) {
        if (outside_ == OutsideRange::null) return {};
        if (outside_ == OutsideRange::constant)
            return (isEarly ? points_.front() : points_.back()).gain - nominalGain;
    }
    return interpolate(time) - nominalGain;
}

double Drift::interpolate(double time) const {
    if (points_.size() < 2)
        throw std::runtime_error("One cal pix gain point is not enough to interpolate");
    // The first interval that doesn't end before the time; the outermost ones reach beyond the
    // ends.
    const auto end =
        std::lower_bound(points_.begin() + 1, points_.end() - 1, time,
                         [](const GainPoint& point, double at) { return point.time < at; });
    // The search leaves out the first and last point, so both references are valid. With points at
    // 0, 10 and 20, time 25 gets the interval from 10 and a fraction of 1.5.
    const GainPoint &before = end[-1], &after = *end;
    if (before.time == after.time)
        throw EqualTimes("Two adjacent cal pix gain points have the same time at index " +
                         std::to_string(end - 1 - points_.begin()));
    const double fraction = (time - before.time) / (after.time - before.time);
    return before.gain + fraction * (after.gain - before.gain);
}

double correctEnergy(double energy, double correction, double offset) {
    // The energies (eV) of the lines with which gain and offsets were measured.
    constexpr double gainLine = 6582.93, offsetLine = 5894.57;
    // Both corrections grow with the energy: at 6582.93 eV the first is subtracted whole, at half
    // of that by half.
    const double scaled = energy - correction * energy / gainLine;
    return scaled - offset * scaled / offsetLine;
}

}  // namespace trovelin
