#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "skyprojection.h"

namespace quicklook {

constexpr int pixels = 32;
/// Two pixels of the array aren't in use.
constexpr bool isInUse(int pixel) { return pixel != 2 && pixel != 3; }

constexpr double arcminutesPerPixel = 0.01737208;  ///< of the detector, and of the sky
constexpr double arcminutesPerMillimetre = 0.76394373;

/// One pixel's, clockwise, in detector pixels. Those of a pixel that sees no sky may be NaN.
struct Corners {
    std::array<float, 4> x{}, y{};
};
/// From the detector's centre.
using PixelCorners = std::array<Corners, pixels>;
/// Whether the pixel is in use and has a place.
bool isDrawn(int pixel, const PixelCorners& corners);

/// Reads them from a telescope definition. Returns CFITSIO's status.
int readPixelCorners(const std::string& file, PixelCorners& corners);

/// Reads the angles in a history line such as "(mean)=(10.0, 20.0, 30.0)": those in the first
/// parentheses behind "=".
std::optional<EulerAngles> parseEulerAngles(std::string_view line);

}  // namespace quicklook
