#pragma once

#include <cstddef>
#include <vector>

#include "clockpoint.h"
#include "freqtemp.h"
#include "hce.h"

namespace qormktim {

/// A pair of time and counter that is trusted.
struct Anchor {
    double time = 0, counter = 0;
    /// As the end of a region it doesn't bend the times: the region's last point keeps its own.
    bool skipTrailing = false;
};

struct Region {
    size_t begin, end;  ///< the first point's index, and the one after the last's
};

/// Rebuilds a region of the free-running clock between two anchors; illegal points stay as they
/// are.
///
/// Their times run with the counter as if it always made 64 ticks a second. So each time step is
/// first taken as true, and the counter moved to what it would show then at the frequency that
/// belongs to its temperature. Then the times are moved from the line through the region's first
/// and last points to that through the anchors.
void drift_integral(std::vector<ClockPoint>& points, const Region& region, const Anchor& leading,
                    const Anchor& trailing, hce::HCE& temperatures,
                    freqtemp::DataType& frequencies);

}  // namespace qormktim
