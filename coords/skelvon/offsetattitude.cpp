#include "offsetattitude.h"

namespace skelvon {

OffsetAttitude findAttitude(const Offset& offset, const OriginatingSystem& system) {
    const auto& [x, y, scale, align] = system;
    OffsetAttitude found;
    setXform2dToTranslation(&found.translation, offset.x, offset.y);
    setXform2dToRotation(&found.rotation, offset.sine, offset.cosine, x, y);
    combineXform2ds(&found.final, &found.translation, &found.rotation);
    convertXform2dToQuat(&found.change, &found.final, x, y, x, y, scale);

    ROTMATRIX toFocalPlane;
    convertQuatToRotMatrix(&toFocalPlane, &align.quat);
    found.attitude = found.change;
    applyInverseRotMatrixToVector(&toFocalPlane, found.attitude.p, found.change.p);
    return found;
}

}  // namespace skelvon
