/*
 * Marks detector gaps in maps, places the 16 blocks, and turns a mask file into an array of 1 for
 * good pixels and 0 for others. read_detmask opens the image, has readPixels check and load it,
 * and then converts the pixels in place; the caller releases the array with free().
 */
#include <cstdlib>

#include "detectorplane/detectorplane.h"
#include "fitscalls/fitscalls.h"
#include "quastor.h"

namespace {

/// The pixels of an open image, or null.
int* readPixels(fitsfile* fits, long naxes[2], int* status) {
    int bitpix = 0, axes = 0, haveNull = 0;
    if (fits_get_img_param(fits, 2, &bitpix, &axes, naxes, status)) return nullptr;
    if (axes < 2) *status = BAD_DIMEN;
    if (*status == 0 && !fitscalls::isComplete(fits)) *status = END_OF_FILE;
    if (*status) return nullptr;
    const long count = naxes[0] * naxes[1];
    int* pixels = static_cast<int*>(std::calloc(count, sizeof(int)));
    if (!pixels) *status = MEMORY_ALLOCATION;
    // After a failed allocation status is set, so CFITSIO returns at once and doesn't touch the
    // null pointer.
    fits_read_img(fits, TINT, 1, count, nullptr, pixels, &haveNull, status);
    return pixels;
}

}  // namespace

// Places are counted in blocks, not detectors: block 9 is at column 1, row 0, and so starts at
// column 36, row 0 of the map.
#define BLOCK_COLUMNS {0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 2, 3, 4, 5, 6, 7}
#define BLOCK_ROWS {1, 1, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0}
const double blockox[16] = BLOCK_COLUMNS, blockox_op[16] = BLOCK_COLUMNS;
const double blockoy[16] = BLOCK_ROWS, blockoy_op[16] = BLOCK_ROWS;

void mkdetgaps_val(double* img, int nx, int ny, float value) {
    detectorplane::markGaps<double>(img, nx, ny, value);
}

void mkdetgaps_intval(int* img, int nx, int ny, int value) {
    detectorplane::markGaps(img, nx, ny, value);
}

int* read_detmask(const char* file, long naxes[2], int goodval, int* status) {
    if (fitscalls::refusal(file, naxes, status)) return nullptr;
    fitsfile* fits = nullptr;
    if (fitscalls::openImage(file, READONLY, &fits, status)) return nullptr;
    int* pixels = readPixels(fits, naxes, status);
    if (*status == 0) {
        // A GOODVAL in the file takes precedence over the argument.
        goodval = fitscalls::readKey<int>(fits, "GOODVAL").value_or(goodval);
        for (long i = 0; i < naxes[0] * naxes[1]; ++i) pixels[i] = pixels[i] == goodval;
    } else {
        // readPixels can return an array although reading it failed.
        std::free(pixels);
        pixels = nullptr;
    }
    // With its own status, a failure to close doesn't discard pixels that were read.
    int closing = 0;
    fits_close_file(fits, &closing);
    return pixels;
}
