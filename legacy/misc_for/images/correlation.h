/// Correlation of an image with a small kernel.
#pragma once

#include <optional>
#include <string_view>

namespace quvels {

/// What stands for the pixels beyond an image's border.
enum class Border {
    constant,
    nearest,  ///< the pixel at the border
    reflect,  ///< the image mirrored there, the border pixel twice
    wrap,     ///< the image again
};
std::optional<Border> toBorder(std::string_view word);

/// Pixels, or weights, whose first index runs fastest.
struct Grid {
    const double* values;
    int columns, rows;
};

/// Each pixel of result is the sum of the image's around it, weighted with the kernel, which isn't
/// flipped. The kernel has odd sizes; result has the image's and is another array.
void correlate(const Grid& image, const Grid& kernel, Border border, double constant,
               double* result);

}  // namespace quvels
