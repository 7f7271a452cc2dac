/*
 * Creates, frees and copies the records that hold an image with its work arrays and times.
 * image_init hands out a record only when every allocation succeeded, and image_free can take one
 * that is only partly filled. image_copy starts from image_init without a buffer, so a copy owns
 * its pixels even if the source doesn't.
 */
#include "imagerecord.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>

using namespace tresvik;

namespace {

// Zeroed memory, so new pixels are 0 and pointers that aren't set yet are null, as image_free
// needs.
template <typename T>
T* allocate(std::size_t count) {
    return static_cast<T*>(std::calloc(count, sizeof(T)));
}

/// False when there isn't enough memory.
bool addWorkArrays(image_record& image) {
    image.fft_work = allocate<float>(8 * image.ny);
    image.fft_table = allocate<float>(image.nx + image.ny);
    image.nfft_index = 3 + static_cast<int>(std::sqrt(image.nx + image.ny));
    image.fft_index = allocate<int>(image.nfft_index);
    image.rows = allocate<float*>(image.ny);
    if (!image.fft_work || !image.fft_table || !image.fft_index || !image.rows) return false;
    for (long row = 0; row < image.ny; ++row) image.rows[row] = image.data + row * image.nx;
    return true;
}

}  // namespace

// A given buffer must hold nx * ny floats and outlive the record. It stays the caller's, since
// ownsPixels is left out of the flags.
image_record* image_init(int nx, int ny, float* buffer) {
    if (nx <= 0 || ny <= 0) return nullptr;
    float* pixels = buffer ? buffer : allocate<float>(static_cast<std::size_t>(nx) * ny);
    if (!pixels) {
        std::fputs("ERROR: unable to allocate memory for image array\n", stderr);
        return nullptr;
    }
    Image image(allocate<image_record>(1));
    if (!image) {
        std::fputs("ERROR: unable to allocate image structure\n", stderr);
        // No record owns the pixels yet; after a later failure the Image owner frees them.
        if (!buffer) std::free(pixels);
        return nullptr;
    }
    image->naxis = 2;
    image->nx = nx;
    image->ny = ny;
    image->flags = buffer ? 0 : ownsPixels;
    image->data = pixels;
    image->tstart = image->tstop = image->telapse = image->ontime = image->exposure = undefinedTime;
    if (addWorkArrays(*image)) return image.release();
    std::fputs("ERROR: Could not allocate memory for image data\n", stderr);
    return nullptr;
}

void image_free(image_record* image) {
    if (!image) return;
    std::free(image->fft_work);
    std::free(image->fft_table);
    std::free(image->fft_index);
    std::free(image->rows);
    if (image->flags & ownsPixels) std::free(image->data);
    std::free(image);
}

// An empty unit in src leaves that of dest; the other values are overwritten.
int image_copyinfo(image_record* dest, const image_record* src) {
    if (!dest || !src) return -1;
    if (*src->bunit) std::memcpy(dest->bunit, src->bunit, sizeof dest->bunit);
    dest->nullval = src->nullval;
    dest->tstart = src->tstart;
    dest->tstop = src->tstop;
    dest->exposure = src->exposure;
    dest->telapse = src->telapse;
    dest->ontime = src->ontime;
    return 0;
}

image_record* image_copy(const image_record* src) {
    if (!src) return nullptr;
    image_record* copy = image_init(src->nx, src->ny, nullptr);
    if (!copy) return nullptr;
    std::copy_n(src->data, pixelCount(*src), copy->data);
    // Flags aren't copied, so the copy of a transformed image doesn't carry isTransformed.
    image_copyinfo(copy, src);
    return copy;
}
