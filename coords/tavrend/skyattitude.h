#pragma once

#include <limits>

#include "coordchain/chain.h"
#include "libtrasvfits/attitudefile.h"
#include "satellitevelocity/satellitevelocity.h"

namespace tavrend {

/// The attitude for one SKYATT step, event after event.
class SkyAttitude {
public:
    enum class Found { yes, noAttitude, noVelocity };

    /// Without a file the attitude turns nothing. The velocity is null but for the step into the
    /// highest system.
    SkyAttitude(GENATTFILE* file, satellitevelocity::SatelliteVelocity* velocity)
        : file_(file), velocity_(velocity) {}

    /// What the step's next conversion needs. Events of one time share one look-up.
    Found find(double time, coordchain::StepConditions& conditions);

private:
    Found lookUp(double time, coordchain::StepConditions& conditions);

    GENATTFILE* file_;
    satellitevelocity::SatelliteVelocity* velocity_;
    double lastTime_ = std::numeric_limits<double>::quiet_NaN();
    Found last_ = Found::noAttitude;
};

}  // namespace tavrend
