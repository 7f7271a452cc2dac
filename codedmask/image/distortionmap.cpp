/*
 * Reads a map of shifts in x and y from a FITS image and applies it to single positions. The image
 * has three axes, the third of which separates the x shifts from the y shifts. distortmap_coco1
 * turns a position into a pixel of the map, interpolates both shifts there and adds or subtracts
 * them.
 */
#include <algorithm>
#include <cstdlib>

#include "fitscalls/fitscalls.h"
#include "tresvik.h"

namespace {

/// Null after an error.
distortion_map* readMap(fitsfile* fits, int* status) {
    int bitpix = 0, axes = 0, haveNull = 0;
    long sizes[10] = {};
    fits_get_img_param(fits, 10, &bitpix, &axes, sizes, status);
    if (*status == 0 && (axes != 3 || sizes[2] != 2)) *status = BAD_DIMEN;
    if (*status == 0 && !fitscalls::isComplete(fits)) *status = END_OF_FILE;
    if (*status) return nullptr;
    const std::size_t pixels = static_cast<std::size_t>(sizes[0]) * sizes[1];
    // The record and both planes share one block, so that a single free releases everything. For
    // 100 x 50 pixels yshift starts 5000 values after xshift, and one call reads all 10000.
    auto* map = static_cast<distortion_map*>(
        std::calloc(1, sizeof(distortion_map) + 2 * pixels * sizeof(float)));
    if (!map) {
        *status = MEMORY_ALLOCATION;
        return nullptr;
    }
    map->naxis = axes;
    std::copy_n(sizes, 10, map->naxes);
    map->nullval = -1e37f;
    map->xshift = reinterpret_cast<float*>(map + 1);
    map->yshift = map->xshift + pixels;
    fits_read_img(fits, TFLOAT, 1, 2 * pixels, &map->nullval, map->xshift, &haveNull, status);
    read_wcsaxis(fits, 1, "T", nullptr, nullptr, map->ctype1, &map->crpix1, &map->cdelt1,
                 &map->crval1, status);
    read_wcsaxis(fits, 2, "T", nullptr, nullptr, map->ctype2, &map->crpix2, &map->cdelt2,
                 &map->crval2, status);
    if (*status == 0) return map;
    std::free(map);
    return nullptr;
}

}  // namespace

int read_distortmap(const char* filename, distortion_map** map, int* status) {
    if (!status) return NULL_INPUT_PTR;
    if (*status) return *status;
    if (!map || !filename) return *status = NULL_INPUT_PTR;
    *map = nullptr;
    fitsfile* fits = nullptr;
    if (fitscalls::openImage(filename, READONLY, &fits, status)) return *status;
    *map = readMap(fits, status);
    // Closing has a status of its own, so that it can't hide an error from reading, nor make a map
    // that was read count as failed.
    int closing = 0;
    fits_close_file(fits, &closing);
    return *status;
}

int distortmap_coco1(const distortion_map* map, double* xout, double* yout, int direction, double x,
                     double y) {
    if (!map) return -1;
    // The reference value falls on the reference pixel: with crval1 = 0, cdelt1 = 0.5 and crpix1 =
    // 10, x = 2 gives pixel 14.
    const double pixel[] = {(x - map->crval1) / map->cdelt1 + map->crpix1,
                            (y - map->crval2) / map->cdelt2 + map->crpix2};
    // Both planes have the same grid, so one state serves for both; it must be freed even if an
    // interpolation fails.
    imageinterp_state state;
    int status = imageinterp_init(map->naxes[0], map->naxes[1], pixel, 1, 2, 0, 0, &state);
    if (status) return status;
    float dx = 0, dy = 0;
    status = imageinterp_apply(map->xshift, &dx, &state, map->nullval);
    if (status == 0) status = imageinterp_apply(map->yshift, &dy, &state, map->nullval);
    imageinterp_free(&state);
    // Any direction but 1 subtracts, and the shift is that at the given position either way. The
    // results are written even if the interpolation failed, so the status has to be looked at
    // first.
    const int sign = direction == 1 ? 1 : -1;
    *xout = x + sign * dx;
    *yout = y + sign * dy;
    return status;
}
