/*
 * Turns a shift and rotation of the image in pixels into the equivalent small rotation of the
 * telescope, then brings that into the satellite's frame.
 */
#include "offsetattitude.h"

namespace skelvon {

OffsetAttitude findAttitude(const Offset& offset, const OriginatingSystem& system) {
    const auto& [x, y, scale, align] = system;
    OffsetAttitude found;
    found.translation = plane::translation(offset.x, offset.y);
    setXform2dToRotation(&found.rotation, offset.sine, offset.cosine, x, y);
    found.final = found.translation.then(found.rotation);
    convertXform2dToQuat(&found.change, &found.final, x, y, x, y, scale);

    found.attitude = found.change;
    const vector3::Vector axis = vector3::fromArray(found.change.p);
    // Only the axis changes frame; the scalar part, copied above, holds the angle, which is the
    // same in both.
    toArray(toMatrix(align.quat).inverse() * axis, found.attitude.p);
    return found;
}

}  // namespace skelvon
