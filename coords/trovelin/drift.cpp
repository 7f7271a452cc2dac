#include "drift.h"

#include <algorithm>
#include <string>

namespace trovelin {

Drift::Drift(std::vector<GainPoint> points, OutsideRange outside)
    : points_(std::move(points)), outside_(outside) {}

std::optional<double> Drift::at(double time) {
    constexpr double nominalGain = 1.000197;
    const size_t lastInterval = points_.size() < 2 ? 0 : points_.size() - 2;
    const bool isEarly = time<points_.front().time, isLate = time> points_.back().time;
    if (isEarly || isLate) {
        if (outside_ == OutsideRange::null) return {};
        current_ = isEarly ? 0 : lastInterval;
        if (outside_ == OutsideRange::constant)
            return (isEarly ? points_.front() : points_.back()).gain - nominalGain;
    } else {
        while (current_ < lastInterval && time > points_[current_ + 1].time) ++current_;
    }
    return interpolate(time) - nominalGain;
}

double Drift::interpolate(double time) const {
    if (points_.size() < 2)
        throw std::runtime_error("One cal pix gain point is not enough to interpolate");
    const GainPoint &before = points_[current_], &after = points_[current_ + 1];
    if (before.time == after.time)
        throw EqualTimes("Two adjacent cal pix gain points have the same time at index " +
                         std::to_string(current_));
    const double fraction = (time - before.time) / (after.time - before.time);
    return before.gain + fraction * (after.gain - before.gain);
}

double correctEnergy(double energy, double correction, double offset) {
    // The energies (eV) of the lines with which gain and offsets were measured.
    constexpr double gainLine = 6582.93, offsetLine = 5894.57;
    const double scaled = energy - correction * energy / gainLine;
    return scaled - offset * scaled / offsetLine;
}

}  // namespace trovelin
