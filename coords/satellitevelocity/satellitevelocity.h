#pragma once

#include <string>

#include "libtrasvfits/orbitfile.h"

namespace satellitevelocity {

/// What is to be done about one part of the aberration.
struct Aberration {
    bool isWanted = false, isInverted = false;
    bool operator==(const Aberration&) const = default;
};

/// The satellite's velocity for the aberration, as far as a run corrects it.
class SatelliteVelocity {
public:
    struct Counters {
        long long annualOnly = 0;
        long long bothGood = 0, bothFailed = 0;
        long long orbitalOnlyGood = 0, orbitalOnlyFailed = 0;
    };
    /// As findAberrationCorrection gives it: speed times direction, added to the unit vector of an
    /// apparent direction, leads to the true one.
    struct Shift {
        double speed = 0, direction[3] = {};
    };

    /// The annual part is that of one MJD for all times, or follows them.
    void setAnnual(const Aberration& annual, double mjd);
    void followAnnual(const Aberration& annual, double mjdref);
    void setOrbital(const Aberration& orbital, GENORBFILE* orbit);

    bool needsOrbit() const { return orbital_.isWanted; }
    /// False, with the annual part alone, when the orbit file has no velocity for that time.
    bool find(double time, Shift& shift);
    const Counters& counters() const { return counters_; }

private:
    void findAnnual(double mjd);
    bool findOrbital(double time, Shift& part) const;
    void count(bool isGood);

    Aberration annual_, orbital_;
    bool follows_ = false;
    GENORBFILE* orbit_ = nullptr;
    double mjdref_ = 0;
    double annualTime_ = -1e300;  ///< of annualPart_, where it follows the times
    Shift annualPart_;
    Counters counters_;
};

/// For the value of a parameter, annaber or orbaber: YES, NO or INVERT. Any other counts as NO,
/// with a warning.
Aberration findAberration(const std::string& parameter, const std::string& value);

/// Takes the aberration away from a position in degrees.
void correctPosition(const SatelliteVelocity::Shift& shift, double& ra, double& dec);

}  // namespace satellitevelocity
