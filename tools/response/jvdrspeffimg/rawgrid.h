#pragma once

#include <algorithm>

namespace jvdrspeffimg {

/// A row or column of the detector's RAW pixels.
struct RawAxis {
    long size = 0;
    double crpix = 1, crval = 1, cdelt = 1;
    double scale = 1;  ///< mm in a pixel

    /// RAW coordinate of a place, counted in pixels from the lower edge of the first one.
    double coordinate(double place) const { return (place + 0.5 - crpix) * cdelt + crval; }
    double centreOf(long pixel) const { return coordinate(static_cast<double>(pixel) + 0.5); }
    bool holds(double raw) const {
        const auto [low, high] =
            std::minmax({coordinate(0), coordinate(static_cast<double>(size))});
        return raw >= low && raw <= high;
    }
    double lowermm() const { return coordinate(0) * scale; }
    double uppermm() const { return coordinate(static_cast<double>(size)) * scale; }
};

struct RawGrid {
    RawAxis x, y;
};

}  // namespace jvdrspeffimg
