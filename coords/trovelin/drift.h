/// The gain of the calibration pixel as it drifts, and what follows for the other pixels' energies.
#pragma once

#include <optional>
#include <stdexcept>
#include <vector>

namespace trovelin {

struct GainPoint {
    double time, gain;
};

/// What becomes of events before the first point and after the last one.
enum class OutsideRange { null, constant, extrapolated };

/// Two neighbouring points have one time, so that there is no gain between them.
class EqualTimes : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

class Drift {
public:
    /// points are in the order of their times; there is at least one.
    Drift(std::vector<GainPoint> points, OutsideRange outside);

    /// How far the gain is from its nominal value; nothing for an event that can't be corrected.
    std::optional<double> at(double time) const;

private:
    double interpolate(double time) const;

    std::vector<GainPoint> points_;
    OutsideRange outside_;
};

/// The energy (eV) of an event in a pixel; offset is the pixel's.
double correctEnergy(double energy, double correction, double offset);

}  // namespace trovelin
