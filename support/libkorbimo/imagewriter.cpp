/*
 * Writes an image as a new HDU and ends the program through att_fatal on an error. The order
 * matters for integer types with nulls: the pixels are written with placeholders, the stored
 * integers are read back to find one that is free for BLANK, and then the null pixels are
 * overwritten with it. Floating-point types skip the search.
 */
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <vector>

#include "blank.h"
#include "fitscalls/fitscalls.h"
#include "imagepixels.h"
#include "korbimo.h"
#include "tessvar.h"
#include "zwio.h"

namespace {
void createImage(fitsfile* file, const PixelImage& image, int* status) {
    // CFITSIO itself finds out only after it has lost its way.
    int mode = READWRITE;
    if (fits_file_mode(file, &mode, status) == 0 && mode != READWRITE) *status = READONLY_FILE;
    // If the mode check has set the status, the CFITSIO calls from here on do nothing.
    long size[] = {image.width, image.height};
    fits_create_img(file, image.dataType, 2, size, status);
    if (image.dataType < 0) return;
    double bzero = image.bzero, bscale = image.bscale;
    if (bzero != 0)
        fits_update_key(file, TDOUBLE, "BZERO", &bzero, "pixel scaling zero point", status);
    if (bscale != 1) fits_update_key(file, TDOUBLE, "BSCALE", &bscale, "pixel scaling", status);
    // CFITSIO has to read the header again to apply the new scaling keywords to the pixels that
    // follow.
    fits_set_hdustruc(file, status);
}

void writePixels(fitsfile* file, const PixelImage& image, int* status) {
    // Without pixels there may be no first row to copy from.
    if (korbimo::pixelCount(image) == 0) return;
    std::vector<double> values(image.data[0], image.data[0] + korbimo::pixelCount(image));
    // What a null pixel holds may not fit the data type; this is stored as 0.
    korbimo::forEachNull(image, [&](long pixel) { values[pixel] = image.bzero; });
    fitscalls::roundForWriting<double>(file, values);
    fits_write_img(file, getFITSImageDataType(&image), 1, values.size(), values.data(), status);
}

using IntSet = std::unique_ptr<IntNode, decltype(&destroyNode)>;

/// The stored integers of the pixels that aren't null.
IntSet usedIntegers(fitsfile* file, const PixelImage& image, int* status) {
    // Read back rather than computed, so that the integers are those in the file after scaling and
    // rounding.
    int** stored = read_unscaled_fits_pixels(file);
    if (!stored) {
        *status = READ_ERROR;
        return {nullptr, destroyNode};
    }
    IntNode* root = nullptr;
    for (long pixel = 0; pixel < korbimo::pixelCount(image); ++pixel)
        if (!image.nullFlags[0][pixel]) addValueToNode(&root, stored[0][pixel]);
    std::free(stored[0]);
    std::free(stored);
    return {root, destroyNode};
}

void setBlank(fitsfile* file, int blank, int* status) {
    zovtaq_chat(1, "Setting BLANK=%d\n", blank);
    fits_update_key(file, TINT, "BLANK", &blank, "Pixel value indicating NULL", status);
    // The keyword serves later readers; this call tells CFITSIO itself, which needs the value for
    // fits_write_null_img.
    fits_set_imgnull(file, blank, status);
}

void writeNullsAsZero(fitsfile* file, const PixelImage& image, int* status) {
    std::fprintf(stderr,
                 "Couldn't find an unused pixel value for BLANK\n"
                 "The following null pixels will be set to zero:\n");
    korbimo::forEachNull(image, [&](long pixel) {
        // Printed as column and row from 1: with a width of 10, pixel 23 is 4 3.
        std::fprintf(stderr, "%ld %ld\n", pixel % image.width + 1, pixel / image.width + 1);
        int zero = 0;
        // This zero goes through the scaling, unlike the stored 0 of the placeholder: with a bzero
        // other than 0 the two differ.
        fits_write_img(file, TINT, pixel + 1, 1, &zero, status);
    });
}

void writeNulls(fitsfile* file, const PixelImage& image, int* status) {
    if (image.dataType > 0) {
        const IntSet used = usedIntegers(file, image, status);
        if (*status) return;
        const auto blank = korbimo::chooseBlank(image, used.get());
        if (!blank) return writeNullsAsZero(file, image, status);
        setBlank(file, *blank, status);
    }
    // CFITSIO counts pixels from 1. For floating-point types it writes NaN and needs no BLANK.
    korbimo::forEachNull(image,
                         [&](long pixel) { fits_write_null_img(file, pixel + 1, 1, status); });
}

int writeImage(fitsfile* file, const PixelImage& image) {
    int status = 0;
    createImage(file, image, &status);
    if (status) return status;
    writePixels(file, image, &status);
    // Reading the pixels back is worthwhile only when there are nulls to mark.
    if (image.hasNulls && status == 0) writeNulls(file, image, &status);
    return status;
}
}  // namespace

void writeFITSImage(fitsfile* file, const PixelImage* image) {
    // att_fatal jumps out of here, so nothing may be left to release.
    if (const int status = writeImage(file, *image)) {
        std::fprintf(stderr, "Error writing image status=%d\n", status);
        fits_report_error(stderr, status);
        att_fatal(1);
    }
}
