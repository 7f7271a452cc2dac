#pragma once

#include "coordchain/chain.h"

namespace plinvar {

/// The gnomonic projection that a sky image shows.
struct SkyImage {
    double ra = 0, dec = 0;           ///< of its centre, degrees
    double xCenter = 0, yCenter = 0;  ///< pixels
    double pixelSize = 0;             ///< degrees
    double rotation = 0;              ///< degrees; an angle on the sky is so much larger in pixels

    /// Null where the other side has no such place.
    coordchain::Position toRaDec(const coordchain::Position& pixel) const;
    coordchain::Position toPixel(const coordchain::Position& raDec) const;
};

/// The image of a definition's SKY system that is centred on this pointing, in degrees.
SkyImage makeSkyImage(const TELDEF2& teldef, double ra, double dec, double roll);

}  // namespace plinvar
