#pragma once

#include <ostream>
#include <set>
#include <vector>

#include "shape.h"
#include "skyimage.h"

namespace plinvar {

/// One shape a line: in pixels, or with an image of the sky in degrees.
void writeRegion(std::ostream& file, const std::vector<Shape>& shapes, const SkyImage* image);
/// The numbers of the pixels that a region covers, written like its first shape.
void writePixels(std::ostream& file, const std::set<int>& pixels, const Shape& first);

}  // namespace plinvar
