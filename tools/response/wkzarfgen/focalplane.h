#pragma once

namespace wkzarfgen {

struct SkyPosition {
    double ra = 0, dec = 0;  ///< degrees
};
struct FocalPosition {
    double x = 0, y = 0;  ///< arcmin from the optical axis
};

/// Where a source is seen when the telescope points at nominal with a roll angle (degrees).
FocalPosition focalPosition(const SkyPosition& source, const SkyPosition& nominal, double roll);

}  // namespace wkzarfgen
