/*
 * Shares the marker of an undefined time, the flag bits of a record, its pixel count and an owner
 * that calls image_free.
 */
#pragma once

#include <cstddef>
#include <memory>

#include "tresvik.h"

namespace tresvik {

inline constexpr double undefinedTime = -1e307;
enum Flag { ownsPixels = 1, isTransformed = 2 };

struct ImageFree {
    void operator()(image_record* image) const { image_free(image); }
};
using Image = std::unique_ptr<image_record, ImageFree>;

inline std::size_t pixelCount(const image_record& image) {
    return static_cast<std::size_t>(image.nx) * image.ny;
}

}  // namespace tresvik
