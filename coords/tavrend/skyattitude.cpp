/*
 * Finds the attitude, and the velocity if one is wanted, for an event's time. For a repeated time
 * the previous answer is returned and conditions keeps its contents, so the caller has to pass the
 * same object from event to event.
 */
#include "skyattitude.h"

#include <algorithm>

namespace tavrend {

SkyAttitude::Found SkyAttitude::find(double time, coordchain::StepConditions& conditions) {
    // lastTime_ starts as NaN, which equals nothing, so the first event is always looked up.
    conditions.repeats = time == lastTime_;
    if (!conditions.repeats) {
        lastTime_ = time;
        last_ = lookUp(time, conditions);
    }
    return last_;
}

SkyAttitude::Found SkyAttitude::lookUp(double time, coordchain::StepConditions& conditions) {
    if (!file_)
        conditions.attitude = rotation::identity;
    else if (!findQuatInGenAttFile(file_, &conditions.attitude, time))
        return Found::noAttitude;
    if (!velocity_) return Found::yes;
    satellitevelocity::SatelliteVelocity::Shift shift;
    const bool isGood = velocity_->find(time, shift);
    conditions.speed = shift.speed;
    // Speed and direction are handed on even if the velocity wasn't good; the result tells the
    // caller.
    std::copy_n(shift.direction, 3, conditions.velocityDirection);
    return isGood ? Found::yes : Found::noVelocity;
}

}  // namespace tavrend
