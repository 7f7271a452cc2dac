/// Which of the calorimeter's 32 pixels are used, as users write and see it.
#pragma once

#include <string>
#include <vector>

#include "psf.h"

namespace arf {

/// Reads numbers and ranges, as in "0-1,3-31". Numbers above 31 and ranges that fall select nothing
/// but their ends.
PixelFlags parsePixels(const std::string& text);
std::string pixelText(const PixelFlags& selected);

/// A picture of the array: "o" for a pixel that is selected, "x" for another. Pixel 2, which lies
/// outside, stands in brackets.
std::vector<std::string> pixelPicture(const PixelFlags& selected);

}  // namespace arf
