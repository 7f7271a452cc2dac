#pragma once

#include <ostream>
#include <set>
#include <vector>

#include "shape.h"

namespace plinvar {

/// One shape a line, in degrees on the sky or in pixels.
void writeRegion(std::ostream& file, const std::vector<Shape>& shapes, bool isOnSky);
/// The numbers of the pixels that a region covers, written like its first shape.
void writePixels(std::ostream& file, const std::set<int>& pixels, const Shape& first);

}  // namespace plinvar
