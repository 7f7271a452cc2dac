#pragma once

#include <vector>

#include "weightmap.h"

namespace zrprmf {

/// The map's counts within a subregion with these corners. What lies on its edge counts too.
double countsWithin(const std::vector<double>& cornersX, const std::vector<double>& cornersY,
                    const WeightMap& map);

}  // namespace zrprmf
