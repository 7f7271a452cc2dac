/// From places on the detector to the sky, and the mean pointing on the way.
///
/// Places are in the pixels that the detector's geometry has when a run begins.
#pragma once

#include <optional>

#include "attitudefile.h"
#include "stateblocks.h"

namespace morquet {

struct Pixel {
    double x = 0, y = 0;
};
inline Pixel operator+(Pixel a, Pixel b) { return {a.x + b.x, a.y + b.y}; }
inline Pixel operator-(Pixel a, Pixel b) { return {a.x - b.x, a.y - b.y}; }

/// Turns offsets on the detector into the sky, for a roll.
class Turn {
public:
    explicit Turn(double roll);
    Pixel operator()(Pixel offset) const;

private:
    double cos_, sin_;
};

/// How the events' pointings differed from the nominal one. Rolls are degrees.
struct PointingStatistics {
    Pixel mean, sigma;
    double covariance = 0, meanRoll = 0, rollSigma = 0, lastRoll = 0;
    bool isFormed = false;

    Turn turn() const;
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
