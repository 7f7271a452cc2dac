#include <cstdlib>

#include "detectorplane/detectorplane.h"
#include "quastor.h"

namespace {

/// The pixels of an open image, or null.
int* readPixels(fitsfile* fits, long naxes[2], int* status) {
    int bitpix = 0, axes = 0, haveNull = 0;
    long first[2] = {1, 1};
    if (ffgipr(fits, 2, &bitpix, &axes, naxes, status)) return nullptr;
    if (axes < 2) *status = BAD_DIMEN;
    if (*status) return nullptr;
    const long count = naxes[0] * naxes[1];
    int* pixels = static_cast<int*>(std::calloc(count, sizeof(int)));
    if (!pixels) *status = MEMORY_ALLOCATION;
    ffgpxv(fits, TINT, first, count, nullptr, pixels, &haveNull, status);
    return pixels;
}

/// The keyword GOODVAL, or the standard value without one.
int goodValue(fitsfile* fits, int standard) {
    int status = 0, value = 0;
    ffpmrk();
    ffgky(fits, TINT, "GOODVAL", &value, nullptr, &status);
    ffcmrk();
    return status ? standard : value;
}

}  // namespace

#define BLOCK_COLUMNS \
    { 0, 1, 2, 3, 4, 5, 6, 7, 0, 1, 2, 3, 4, 5, 6, 7 }
#define BLOCK_ROWS \
    { 1, 1, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0 }
const double blockox[16] = BLOCK_COLUMNS, blockox_op[16] = BLOCK_COLUMNS;
const double blockoy[16] = BLOCK_ROWS, blockoy_op[16] = BLOCK_ROWS;

void mkdetgaps_val(double* img, int nx, int ny, float value) {
    detectorplane::markGaps<double>(img, nx, ny, value);
}

void mkdetgaps_intval(int* img, int nx, int ny, int value) {
    detectorplane::markGaps(img, nx, ny, value);
}

int* read_detmask(const char* file, long naxes[2], int goodval, int* status) {
    if (!status || *status) return nullptr;
    if (!file || !naxes) {
        *status = NULL_INPUT_PTR;
        return nullptr;
    }
    fitsfile* fits = nullptr;
    if (ffiopn(&fits, file, READONLY, status)) return nullptr;
    int* pixels = readPixels(fits, naxes, status);
    if (*status == 0) {
        const int good = goodValue(fits, goodval);
        for (long i = 0; i < naxes[0] * naxes[1]; ++i) pixels[i] = pixels[i] == good;
    } else {
        std::free(pixels);
        pixels = nullptr;
    }
    int closing = 0;
    ffclos(fits, &closing);
    return pixels;
}
