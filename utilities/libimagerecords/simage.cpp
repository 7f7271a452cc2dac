/*
 * Reading and writing a pixel share one bounds check, which yields a pointer to the pixel, or else
 * null and, if the image asks for it, a warning.
 */
#include "imagerecords.h"

namespace {

// The const covers the record, not its pixels, so simage_set can write through the result.
uint16_t* find(const SImage& image, int x, int y) {
    if (x >= 0 && x < image.width && y >= 0 && y < image.height)
        return &image.pixels[static_cast<long>(y) * image.width + x];
    if (image.reportOutside) report_warning("there is no pixel (%d, %d)\n", x, y);
    return nullptr;
}

}  // namespace

int simage_get(const SImage* image, int x, int y, uint16_t* value) {
    const uint16_t* const pixel = find(*image, x, y);
    if (!pixel) return 1;
    *value = *pixel;
    return 0;
}

int simage_set(SImage* image, int x, int y, uint16_t value) {
    uint16_t* const pixel = find(*image, x, y);
    if (!pixel) return 1;
    *pixel = value;
    return 0;
}
