/// What the headers of images tell of their pixels.
#pragma once

#include <string>

#include "qorfits.h"

namespace regridding {

/// Says that the pixels are those of a system such as DET.
void writePixelAxes(qorfits::FilePtr image, const std::string& system, long width, long height);
/// Says from which year the directions of an image of the sky count.
void writeEquinox(qorfits::FilePtr image);

}  // namespace regridding
