#pragma once

#include <array>

#include "countimage.h"
#include "libqorfits_1.0/qorfits.h"
#include "pixelcorners.h"

namespace quicklook {

constexpr int skySide = 1536, detectorSide = 256;

/// One pixel's events by their grade.
struct GradeCounts {
    int total = 0, low = 0, lowSecondary = 0, medium = 0, mediumSecondary = 0;

    int high() const { return total - low - medium; }
    /// How many events have high or medium resolution, without secondary ones.
    int good() const { return total - low - mediumSecondary; }
    GradeCounts& operator+=(const GradeCounts& other);
};

struct EventImages {
    explicit EventImages(int skyBinning)
        : binning(skyBinning), sky(skySide / skyBinning), footprints(skySide / skyBinning) {}

    int binning;  ///< sky pixels in a cell's width
    CountImage sky;
    CountImage footprints;  ///< of the sky, with each event spread over its pixel
    CountRange footprintRange;
    CountImage detector{detectorSide};
    std::array<GradeCounts, pixels> counts;
    int painted = 0, paintedLow = 0;
};

/// Simulated events have no place on the sky.
enum class EventSource { observed, simulated };

/// Counts all rows of the table, whose X and Y show the sky turned by an angle in degrees. What
/// lies outside the images isn't counted.
void readEvents(qorfits::FilePtr events, EventSource source, double skyRotation,
                const PixelCorners& corners, EventImages& images);

}  // namespace quicklook
