/*
 * Has the gaps of the detector plane marked in an image with a given value, or with 0. A mask is
 * made by filling a new image with 1 before its gaps are marked.
 */
#include <algorithm>

#include "detectorplane/detectorplane.h"
#include "imagerecord.h"

void image_mkdetgaps_val(image_record* image, float value) {
    detectorplane::markGaps(image->data, image->nx, image->ny, value);
}

void image_mkdetgaps(image_record* image) { image_mkdetgaps_val(image, 0); }

image_record* image_mkdetmask(const image_record* like, int nx, int ny) {
    // If like is given, its size counts and nx and ny are ignored.
    image_record* mask =
        like ? image_init(like->nx, like->ny, nullptr) : image_init(nx, ny, nullptr);
    if (!mask) return nullptr;
    std::fill_n(mask->data, tresvik::pixelCount(*mask), 1.0f);
    image_mkdetgaps(mask);
    return mask;
}
