#pragma once

#include <string>
#include <vector>

#include "eventimages.h"

namespace quicklook {

/// How a sky column's pixels lie on the sky, in degrees.
struct SkyAxis {
    double reference, referencePixel, increment;
    double rotation;  ///< of the sky against both axes, as that of Y tells it
};

/// The page with the footprints of the events, in the middle of the field. Contours are of the sky
/// image; without levels there are none.
void drawSky(const EventImages& images, const SkyAxis& x, const SkyAxis& y,
             const std::string& title, int smoothWidth, const std::vector<float>& levels);

/// Writes the footprints as an image. Throws when that fails.
void writeSkyFile(const EventImages& images, const SkyAxis& x, const SkyAxis& y,
                  const std::string& events, const std::string& output);

}  // namespace quicklook
