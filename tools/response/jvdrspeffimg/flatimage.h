#pragma once

#include <string>

#include "coordinates.h"
#include "korbimo.h"
#include "qorfits.h"

namespace jvdrspeffimg {

/// Writes an image of that system, with what the exposure map's header tells of the observation.
void writeimg(StopSystem system, qorfits::FilePtr exposureMap, const std::string& file,
              const CRKeywords& keys, const PixelImage& image);

}  // namespace jvdrspeffimg
