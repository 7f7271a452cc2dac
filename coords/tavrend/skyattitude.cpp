#include "skyattitude.h"

#include <cmath>

#include "tolvek.h"

namespace tavrend {
namespace {

constexpr double secondsPerDay = 86400;
/// The Earth's velocity takes longer to compute than all else about an event. In this time it
/// changes the aberration by 0.04 mas.
constexpr double annualValidity = 10;

}  // namespace

void SatelliteVelocity::setAnnual(const Aberration& annual, double mjd) {
    annual_ = annual;
    findAnnual(mjd);
}

void SatelliteVelocity::followAnnual(const Aberration& annual, double mjdref) {
    annual_ = annual;
    follows_ = annual.isWanted;
    mjdref_ = mjdref;
}

void SatelliteVelocity::setOrbital(const Aberration& orbital, GENORBFILE* orbit) {
    orbital_ = orbital;
    orbit_ = orbit;
}

void SatelliteVelocity::findAnnual(double mjd) {
    findAberrationCorrection(nullptr, annual_.isWanted, 0, annual_.isInverted, 0,
                             &annualPart_.speed, mjd, 0, annualPart_.direction);
}

bool SatelliteVelocity::find(double time, StepConditions& conditions) {
    const double days = time / secondsPerDay;
    if (follows_ && !(std::abs(time - annualTime_) < annualValidity)) {
        findAnnual(mjdref_ + days);
        annualTime_ = time;
    }
    // The orbit's times count like the events'. With a date in between, rounding could take the
    // last ones out of the file.
    Part orbitalPart;
    const bool isGood =
        !orbital_.isWanted ||
        findAberrationCorrection(orbit_, 0, 1, 0, orbital_.isInverted, &orbitalPart.speed, days, 0,
                                 orbitalPart.direction) == 0;
    count(isGood);
    calcTotalSatVelocity(&conditions.speed, conditions.velocityDirection, annualPart_.direction,
                         orbitalPart.direction, annualPart_.speed, orbitalPart.speed);
    return isGood;
}

void SatelliteVelocity::count(bool isGood) {
    if (!orbital_.isWanted)
        counters_.annualOnly += annual_.isWanted;
    else if (annual_.isWanted)
        ++(isGood ? counters_.bothGood : counters_.bothFailed);
    else
        ++(isGood ? counters_.orbitalOnlyGood : counters_.orbitalOnlyFailed);
}

SkyAttitude::Found SkyAttitude::find(double time, StepConditions& conditions) {
    conditions.repeats = time == lastTime_;
    if (!conditions.repeats) {
        lastTime_ = time;
        last_ = lookUp(time, conditions);
    }
    return last_;
}

SkyAttitude::Found SkyAttitude::lookUp(double time, StepConditions& conditions) {
    if (!file_)
        setQuatToIdentity(&conditions.attitude);
    else if (!findQuatInGenAttFile(file_, &conditions.attitude, time))
        return Found::noAttitude;
    return !velocity_ || velocity_->find(time, conditions) ? Found::yes : Found::noVelocity;
}

}  // namespace tavrend
