/*
 * Convolves images with kernels by multiplying their Fourier transforms. image_convolve pads the
 * image to powers of two, transforms it, multiplies it by the transform of the turned kernel,
 * transforms it back and cuts out the original area. The flag isTransformed of each image tells
 * image_fft which direction is next, so whoever changes the data by other means must keep it true.
 */
#include <algorithm>
#include <bit>
#include <cstdio>

#include "imagerecord.h"
#include "quorfen.h"

using namespace tresvik;

namespace {

/// Tells of an image for which this isn't so.
bool isTransformable(const image_record& image) {
    const auto isPower = [](long side) {
        return side >= 2 && std::has_single_bit(static_cast<unsigned long>(side));
    };
    if (isPower(image.nx) && isPower(image.ny)) return true;
    std::fprintf(stderr,
                 "ERROR: an image of %ld x %ld pixels can't be transformed, only powers of two\n",
                 image.nx, image.ny);
    return false;
}

/// a conj(b) for a complex value that has its real part first, or second.
void multiplyConjugated(const float* a, const float* b, float* out, int real = 0) {
    const int imaginary = 1 - real;
    // The product waits in a variable because out may be a or b, whose real part the next line
    // still needs.
    const float product = a[real] * b[real] + a[imaginary] * b[imaginary];
    out[imaginary] = a[imaginary] * b[real] - a[real] * b[imaginary];
    out[real] = product;
}

/// The kernel turned by 180 degrees about its centre, which lies on the first pixel; what is left
/// of or below that continues at the other ends.
Image transformedKernel(const image_record& kernel, long width, long height) {
    Image image(image_init(width, height, nullptr));
    if (!image) return nullptr;
    for (long row = 0; row < kernel.ny; ++row)
        for (long column = 0; column < kernel.nx; ++column) {
            // With a kernel 3 wide in a width of 8, columns 0, 1 and 2 go to x = 7, 0 and 1 and
            // take the kernel's columns 2, 1 and 0. Turned like this, the conjugated product in
            // image_cmult becomes a convolution instead of a correlation.
            const long y = (height - kernel.ny / 2 + row) % height;
            const long x = (width - kernel.nx / 2 + column) % width;
            image->rows[y][x] = kernel.rows[kernel.ny - 1 - row][kernel.nx - 1 - column];
        }
    image_fft(image.get());
    return image;
}

}  // namespace

// The next power of two above n, also when n is one itself: 3 gives 4, but 4 gives 8. The smallest
// result is 2, even for n = 2, and 0 means that the result would not fit.
unsigned image_next2pown(unsigned n) {
    if (n <= 2) return 2;
    return n >= 1u << 31 ? 0 : std::bit_ceil(n + 1);
}

void image_fft(image_record* image) {
    if (!image || !isTransformable(*image)) return;
    const bool isBackward = image->flags & isTransformed;
    srdft2d(image->ny, image->nx, isBackward ? -1 : 1, image->rows, image->fft_work,
            image->fft_index, image->fft_table);
    image->flags ^= isTransformed;
    if (!isBackward) return;
    // Forward and backward together multiply the data by half the number of pixels; for 4 x 4
    // pixels that is 8, and the factor is 1 / 8.
    const double factor = 2.0 / pixelCount(*image);
    for (std::size_t i = 0; i < pixelCount(*image); ++i) image->data[i] *= factor;
}

void image_cmult(image_record* out, const image_record* a, const image_record* b) {
    if (!out || !a || !b || !isTransformable(*a)) return;
    for (const image_record* other : {b, static_cast<const image_record*>(out)})
        if (other->nx != a->nx || other->ny != a->ny) {
            std::fputs("ERROR: only transforms of one size can be multiplied\n", stderr);
            return;
        }
    const auto flags = (a->flags | b->flags) & isTransformed;  // the product may be one of them
    // Rows 0 and half hold two cosine sums side by side, which are multiplied one by one. The rows
    // above half hold theirs exchanged, with the real part second. As a side is at least 2, half
    // is never 0.
    const long half = a->ny / 2;
    for (long row = 0; row < a->ny; ++row) {
        const float *left = a->rows[row], *right = b->rows[row];
        float* product = out->rows[row];
        // The first two values of a row are real, or stand for one complex column.
        if (row % half == 0)
            for (int i = 0; i < 2; ++i) product[i] = left[i] * right[i];
        else
            multiplyConjugated(left, right, product, row > half);
        for (long i = 2; i < a->nx; i += 2) multiplyConjugated(left + i, right + i, product + i);
    }
    out->flags = (out->flags & ~isTransformed) | flags;
}

image_record* image_convolve(const image_record* image, const image_record* kernel,
                             image_record** kcache) {
    if (!image || !kernel) return nullptr;
    // The room for the kernel keeps what wraps around at the ends out of the result. An image 100
    // wide and a kernel 31 wide need 131, hence 256 columns, and the image starts at column 15.
    const int width = image_next2pown(image->nx + kernel->nx);
    const int height = image_next2pown(image->ny + kernel->ny);
    const long left = kernel->nx / 2, below = kernel->ny / 2;
    const Image padded(image_rescale(image, width, height, 1, 1, left, below));
    if (!padded) return nullptr;
    image_fft(padded.get());

    const image_record* transform = kcache ? *kcache : nullptr;
    Image own;
    // Only the size is compared, so a cache must stay with one kernel. If the size differs, the
    // cache is left alone and a transform is made for this call only.
    if (!transform || transform->nx != width || transform->ny != height) {
        own = transformedKernel(*kernel, width, height);
        if (!own) return nullptr;
        transform = own.get();
        // An empty cache takes over the new transform, which the caller then owns; transform still
        // points to it.
        if (kcache && !*kcache) *kcache = own.release();
    }
    image_cmult(padded.get(), padded.get(), transform);
    image_fft(padded.get());

    image_record* result = image_init(image->nx, image->ny, nullptr);
    for (long row = 0; result && row < image->ny; ++row)
        std::copy_n(padded->rows[row + below] + left, image->nx, result->rows[row]);
    return result;
}
