#pragma once

#include <string>

#include "qorfits.h"

namespace qorvkqarfgen {

/// Throws when the primary HDU has an image of the sky that the region doesn't touch. A region
/// "NONE", or a file without such an image, passes.
void checkSkyRegion(qorfits::FilePtr map, const std::string& regionFile);

}  // namespace qorvkqarfgen
