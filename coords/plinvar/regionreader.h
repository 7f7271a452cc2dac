#pragma once

#include <string>
#include <vector>

#include "shape.h"
#include "skyimage.h"

namespace plinvar {

/// Reads the shapes of a region file, which has some. In a file in pixels they come as they stand.
/// For a file in equatorial coordinates image must be given: positions and angles come in its
/// pixels, lengths in degrees. Throws a message that names the file and the line.
std::vector<Shape> readRegion(const std::string& path, const SkyImage* image);

}  // namespace plinvar
