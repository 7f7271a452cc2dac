#pragma once

#include <string>

#include "attitudefile.h"
#include "chain.h"
#include "orbitfile.h"
#include "params.h"

namespace tavrend {

/// The satellite's velocity for the aberration, as far as the run corrects it.
class SatelliteVelocity {
public:
    struct Counters {
        long long annualOnly = 0;
        long long bothGood = 0, bothFailed = 0;
        long long orbitalOnlyGood = 0, orbitalOnlyFailed = 0;
    };

    /// The annual part is that of one MJD for all events, or follows their times.
    void setAnnual(const Aberration& annual, double mjd);
    void followAnnual(const Aberration& annual, double mjdref);
    void setOrbital(const Aberration& orbital, GENORBFILE* orbit);

    bool needsOrbit() const { return orbital_.isWanted; }
    /// Fills in the conditions' velocity. False when the orbit file has none for that time.
    bool find(double time, StepConditions& conditions);
    const Counters& counters() const { return counters_; }

private:
    struct Part {
        double speed = 0, direction[3] = {};
    };
    void findAnnual(double mjd);
    void count(bool isGood);

    Aberration annual_, orbital_;
    bool follows_ = false;
    GENORBFILE* orbit_ = nullptr;
    double mjdref_ = 0;
    double annualTime_ = -1e300;  ///< of annualPart_, where it follows the events
    Part annualPart_;
    Counters counters_;
};

/// The attitude for one SKYATT step, event after event.
class SkyAttitude {
public:
    enum class Found { yes, noAttitude, noVelocity };

    /// Without a file the attitude turns nothing. The velocity is null but for the step into the
    /// highest system.
    SkyAttitude(GENATTFILE* file, SatelliteVelocity* velocity) : file_(file), velocity_(velocity) {}

    /// What the step's next conversion needs. Events of one time share one look-up.
    Found find(double time, StepConditions& conditions);

private:
    Found lookUp(double time, StepConditions& conditions);

    GENATTFILE* file_;
    SatelliteVelocity* velocity_;
    double lastTime_ = std::numeric_limits<double>::quiet_NaN();
    Found last_ = Found::noAttitude;
};

}  // namespace tavrend
