#pragma once

#include <functional>

#include "timespan.h"

/// The Sun's elevation above the Earth's limb, in any unit, at a time.
using SunElevation = std::function<double(double)>;

/// When the satellite last came into or out of the Earth's shadow, and when it next will. Where a
/// search finds no such time in its span, that is the span's end.
class DayNightTransitions {
public:
    /// Moves on to a row; restarts says that what the row before knew doesn't help.
    void update(double time, double elevation, bool restarts, const TimeSpan& span,
                const SunElevation& elevationAt);

    double last() const { return last_; }
    double next() const { return next_; }

private:
    double last_ = 0, next_ = 0;
    double previousTime_ = 0, previousElevation_ = 0;
};
