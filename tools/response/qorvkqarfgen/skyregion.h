#pragma once

#include <string>

#include "qorfits.h"

namespace qorvkqarfgen {

/// Throws when the primary HDU has an image that the region doesn't touch. A region "NONE", or a
/// file without an image, passes.
void checkSkyRegion(qorfits::FilePtr map, const std::string& regionFile);

}  // namespace qorvkqarfgen
