#pragma once

#include <array>

namespace occurrencefiles {

/// How often something was found in each layer of the strip imager.
using LayerCounts = std::array<long long, 5>;

void logLayerCounts(const LayerCounts& counts);

}  // namespace occurrencefiles
