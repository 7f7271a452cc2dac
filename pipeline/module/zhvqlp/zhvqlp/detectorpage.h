#pragma once

#include <array>
#include <optional>
#include <vector>

#include "countimage.h"
#include "pixelcorners.h"
#include "skyprojection.h"

namespace quicklook {

using PixelValues = std::array<float, pixels>;

/// What lies over the pixels of a panel.
struct DetectorOverlay {
    std::optional<EulerAngles> euler;   ///< for the sky's coordinates
    const CountImage* image = nullptr;  ///< smoothed, for contours
    int smoothWidth = 1;
    std::vector<float> levels;
};

/// A page with the pixels, in colours that tell their counts.
void drawDetector(const PixelValues& counts, const PixelCorners& corners,
                  const DetectorOverlay& overlay);
/// The pixels alone, with a scale of the colours.
void fillPixels(const PixelValues& counts, const PixelCorners& corners);
/// Contours of the detector's image in a panel of that page.
void drawDetectorContours(const CountImage& image, float centre, float scale, int smoothWidth,
                          const std::vector<float>& levels);

/// The values' numbers, from 0, largest first; of equal ones the last comes first.
std::vector<int> orderOf(const std::vector<float>& values);

struct Colour {
    float red, green, blue;
};
/// From the lowest count, 0, to the highest, 1.
Colour colourOf(float part);

}  // namespace quicklook
