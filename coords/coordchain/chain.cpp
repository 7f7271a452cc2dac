/*
 * Takes a position one step up or down between coordinate systems. convertStep turns null input
 * and failed conversions into a null position, so that a chain of steps can pass it on unchecked.
 * convert picks the library function by the step's type and direction, and convertSkyAtt handles
 * the steps that depend on attitude and velocity.
 */
#include "chain.h"

namespace coordchain {
namespace {

int convertSkyAtt(TELDEF2& teldef, int system, bool up, const StepConditions& conditions,
                  Position& out, const Position& from) {
    // The repeat functions get neither attitude nor velocity, so a full conversion of the same
    // step must have come before.
    if (conditions.repeats) {
        const auto repeat = up ? repeatConvertToHigherCoordSkyAtt : repeatConvertToLowerCoordSkyAtt;
        return repeat(&teldef, &out.x, &out.y, system, from.x, from.y);
    }
    const auto convert = up ? convertToHigherCoordSkyAtt : convertToLowerCoordSkyAtt;
    return convert(&teldef, &out.x, &out.y, system, &conditions.attitude,
                   conditions.velocityDirection, from.x, from.y, conditions.speed);
}

int convert(TELDEF2& teldef, int system, bool up, const StepConditions& conditions, Position& out,
            const Position& from) {
    switch (teldef.trtypes[system]) {
        case trBasic:
            return (up ? convertToHigherCoordBasic : convertToLowerCoordBasic)(
                &teldef, &out.x, &out.y, system, from.x, from.y);
        case trRawToDet:
            return (up ? convertToHigherCoordRawtodet : convertToLowerCoordRawtodet)(
                &teldef, &out.x, &out.y, system, conditions.segment, from.x, from.y);
        case trMultiseg:
            return (up ? convertToHigherCoordMultiseg : convertToLowerCoordMultiseg)(
                &teldef, &out.x, &out.y, system, conditions.properties, conditions.xWindowOffset,
                from.x, from.y, conditions.yWindowOffset);
        // Every type without a case of its own is treated as SKYATT.
        default:
            return convertSkyAtt(teldef, system, up, conditions, out, from);
    }
}

}  // namespace

Position convertStep(TELDEF2& teldef, int system, Way way, const StepConditions& conditions,
                     const Position& position) {
    Position out;
    // The null test comes first and keeps NaN away from the library; any status but 0 from convert
    // means failure.
    if (position.isNull() || convert(teldef, system, way == Way::up, conditions, out, position))
        return {};
    return out;
}

}  // namespace coordchain
