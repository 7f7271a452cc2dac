/*
 * Reads the first two axes of the current HDU in two ways: as an image of scaled doubles with null
 * flags, or as the bare integers stored in the file. Both pass a CFITSIO status from step to step,
 * and on failure they report it, release what they have and return null. The integer form is what
 * the writer uses to find a free BLANK.
 */
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <memory>

#include "fitscalls/fitscalls.h"
#include "imagepixels.h"
#include "korbimo.h"

namespace {
struct Scaling {
    double bscale, bzero;
};

Scaling readScaling(fitsfile* file) {
    return {fitscalls::readKey<double>(file, "BSCALE").value_or(1),
            fitscalls::readKey<double>(file, "BZERO").value_or(0)};
}

void readIntegerFormat(fitsfile* file, PixelImage* image) {
    const auto [bscale, bzero] = readScaling(file);
    image->bscale = bscale;
    image->bzero = bzero;
    const auto blank = fitscalls::readKey<long long>(file, "BLANK");
    // Read as long long because a 64-bit image may have a BLANK beyond int; such a one is passed
    // over.
    if (blank && *blank >= INT_MIN && *blank <= INT_MAX)
        suggestBlankForImage(image, static_cast<int>(*blank));
}

struct ImageFormat {
    int dataType, axes;
    long size[2];  // columns, rows
};

ImageFormat readFormat(fitsfile* file, int* status) {
    // Zeroed because read_unscaled_fits_pixels goes on to use the size even when the call fails.
    ImageFormat format{};
    fits_get_img_param(file, 2, &format.dataType, &format.axes, format.size, status);
    // More than two axes are accepted; then the pixels read are those of the first plane.
    if (*status == 0 && format.axes < 2) *status = BAD_NAXIS;
    return format;
}

using ImagePointer = std::unique_ptr<PixelImage, decltype(&destroyImage)>;

ImagePointer readImage(fitsfile* file, int* status) {
    const ImageFormat format = readFormat(file, status);
    ImagePointer image(nullptr, destroyImage);
    if (*status) return image;
    try {
        // The exception for an impossible size or lack of memory becomes a status, reported like
        // CFITSIO's own errors.
        image.reset(allocateImage(format.size[0], format.size[1], format.dataType));
    } catch (const std::exception&) {
        *status = MEMORY_ALLOCATION;
        return image;
    }
    if (format.dataType > 0) readIntegerFormat(file, image.get());
    // An image without pixels may have no rows, so data[0] mustn't be touched.
    if (const long pixels = korbimo::pixelCount(*image))
        fits_read_imgnull(file, getFITSImageDataType(image.get()), 1, pixels, image->data[0],
                          image->nullFlags[0], &image->hasNulls, status);
    return image;
}

void makeNullsZero(PixelImage& image) {
    korbimo::forEachNull(image, [&](long pixel) {
        image.data[0][pixel] = 0;
        image.nullFlags[0][pixel] = 0;
    });
    // Cleared with the flags, since writeFITSImage goes by it to decide whether a BLANK is needed.
    image.hasNulls = 0;
}

void readStoredIntegers(fitsfile* file, long pixels, int* values, int* status) {
    const auto [bscale, bzero] = readScaling(file);
    // Scale 1 and zero 0 make CFITSIO hand over the stored integers. This stays in force for the
    // open file, so it has to be undone below.
    fits_set_bscale(file, 1, 0, status);
    fits_read_img(file, TINT, 1, pixels, nullptr, values, nullptr, status);
    if (*status == NUM_OVERFLOW) *status = 0;  // CFITSIO has then put the nearest int
    // A status of its own, because CFITSIO would skip the restoring call if the read had failed.
    int restored = 0;
    fits_set_bscale(file, bscale, bzero, &restored);
}
}  // namespace

PixelImage* readFITSImage(fitsfile* file, int nullsToZero) {
    int status = 0;
    ImagePointer image = readImage(file, &status);
    if (status) {
        fits_report_error(stderr, status);
        return nullptr;
    }
    if (nullsToZero && image->hasNulls) makeNullsZero(*image);
    // The caller now owns the image and gives it back with destroyImage.
    return image.release();
}

int** read_unscaled_fits_pixels(fitsfile* file) {
    int status = 0;
    const ImageFormat format = readFormat(file, &status);
    const auto [width, height] = format.size;
    // The spare row keeps the block from being empty at height 0.
    int* block = static_cast<int*>(std::calloc(height + 1, width * sizeof(int)));
    int** rows = static_cast<int**>(std::calloc(height + 1, sizeof(int*)));
    if (status == 0 && !(block && rows)) status = MEMORY_ALLOCATION;
    if (status == 0) readStoredIntegers(file, width * height, block, &status);
    if (status) {
        fits_report_error(stderr, status);
        std::free(block);
        std::free(rows);
        return nullptr;
    }
    // Includes the spare row, so that rows[0] is set even without rows: the caller frees rows[0]
    // and then rows.
    for (long row = 0; row <= height; ++row) rows[row] = block + row * width;
    return rows;
}
