/// The layout of the coded-mask telescope's detector plane. Its image holds one pixel a detector,
/// row after row, and gaps between the modules of 16 by 8 detectors.
#pragma once

namespace detectorplane {

inline constexpr int columns = 286, rows = 173;
inline constexpr int detectors = 256 * 128;

/// Beyond the plane there are no gaps.
constexpr bool isGap(long column, long row) {
    return (column < columns && column % 18 >= 16) || (row < rows && row % 11 >= 8);
}

/// Gives the gaps' pixels of an image that begins where the plane does a value.
template <typename T>
void markGaps(T* pixels, long width, long height, T value) {
    for (long row = 0; row < height; ++row)
        for (long column = 0; column < width; ++column)
            if (isGap(column, row)) pixels[row * width + column] = value;
}

}  // namespace detectorplane
