/*
 * Reads a whole image into doubles through CFITSIO, whose calls do nothing once the status is set,
 * so an early error passes through the later calls to the caller.
 */
#include "pixels.h"

namespace simulation {

Pixels readPixels(zwutils::InputFile& file) {
    long axes[2] = {};
    int count = 0, hasUndefined = 0;
    fits_get_img_dim(file.handle, &count, &file.status);
    // Only two axis lengths are fetched below, so an image with a third axis has to be refused
    // here.
    if (file.status == 0 && count != 2) file.status = BAD_NAXIS;
    fits_get_img_size(file.handle, 2, axes, &file.status);
    if (file.status) return {};
    // Before memory is taken for what a broken header tells.
    if (!fitscalls::isComplete(file.handle)) {
        file.status = END_OF_FILE;
        return {};
    }
    Pixels pixels{axes[0], axes[1], std::vector<double>(axes[0] * axes[1])};
    std::vector<char> undefined(pixels.values.size());
    fits_read_imgnull(file.handle, TDOUBLE, 1, static_cast<long>(undefined.size()),
                      pixels.values.data(), undefined.data(), &hasUndefined, &file.status);
    for (std::size_t i = 0; i < undefined.size(); ++i)
        if (undefined[i]) pixels.values[i] = 0;
    return pixels;
}

}  // namespace simulation
