/// From places on the detector to the sky, and the mean pointing on the way.
///
/// Places are in the pixels that the detector's geometry has when a run begins.
#pragma once

#include <optional>

#include "arithmetic/plane.h"
#include "attitudefile.h"
#include "stateblocks.h"

namespace morquet {

using Pixel = plane::Vector;

/// How the events' pointings differed from the nominal one. Rolls are degrees.
struct PointingStatistics {
    Pixel mean, sigma;
    double covariance = 0, meanRoll = 0, rollSigma = 0, lastRoll = 0;
    bool isFormed = false;

    /// From offsets on the detector to those in the sky.
    plane::Turn turn() const;
};

class SkyProjection {
public:
    /// Without a fixed aspect, reads the attitudes from the unit. boresight is the detector's
    /// offset in radians. Fails where the fixed angles tell no roll.
    SkyProjection(int attitudeUnit, bool isFixed, Pixel boresight, const char* failure);

    /// Nothing for an event whose attitude isn't known, as without a time.
    std::optional<Pixel> place(double time, Pixel detector, int* status);
    PointingStatistics statistics() const;

private:
    bool readNext(int* status);
    void advance(double time, int* status);
    std::optional<Pixel> follow(double time, Pixel offset);
    void count(Pixel offset, double roll);

    bool isFixed_, hasMore_ = true;
    Pixel boresight_, reference_;
    double roll_ = 0, firstRoll_ = 0;
    AttitudeReader reader_;
    AttitudeRecord previous_, current_;
    struct Sums {
        int count = 0;
        double x = 0, y = 0, roll = 0, xx = 0, yy = 0, xy = 0, rollRoll = 0;
    } sums_;
};

/// What a run leaves in aspect_ about the mean pointing.
void storeMeanPointing(const PointingStatistics& statistics);
/// A place on the detector in the mean sky image.
Pixel meanSkyPlace(const PointingStatistics& statistics, Pixel detector);

}  // namespace morquet
