#pragma once

#include "trasv.h"

namespace skelvon {

/// One measurement: what takes an image from the system where it was taken to the next one.
struct Offset {
    double time, x, y;            ///< s, pixels
    double sine = 0, cosine = 1;  ///< of the turn that follows, from x towards y
};

/// Where offsets are measured.
struct OriginatingSystem {
    double x_center, y_center;
    double scale;  ///< pixels a radian
    ALIGN align;
};

/// An offset's way to its attitude.
struct OffsetAttitude {
    XFORM2D translation, rotation, final;
    QUAT change;    ///< of the focal plane, in its own frame
    QUAT attitude;  ///< the same change in the satellite's frame
};

OffsetAttitude findAttitude(const Offset& offset, const OriginatingSystem& system);

}  // namespace skelvon
