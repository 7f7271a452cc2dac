#pragma once

#include "korbimo.h"

namespace korbimo {

inline long pixelCount(const PixelImage& image) { return image.width * image.height; }

/// Calls action(pixel) for every null pixel; pixels count from 0, row after row.
template <typename Action>
void forEachNull(const PixelImage& image, const Action& action) {
    for (long pixel = 0; pixel < pixelCount(image); ++pixel)
        if (image.nullFlags[0][pixel]) action(pixel);
}

}  // namespace korbimo
