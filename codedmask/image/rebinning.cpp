/*
 * Puts an image on another grid and subtracts its mean under a mask. rescalearr adds each source
 * pixel to the output cells it overlaps, weighted by the shared area in output cells. This keeps
 * the brightness and not the total: a pixel of 3 doubled in size gives four cells of 3. With a
 * scale of 1 and whole offsets, copyRows does the same by copying.
 */
#include <algorithm>
#include <cmath>

#include "imagerecord.h"

using namespace tresvik;

namespace {

/// The output cells that a source pixel overlaps along one axis.
struct Overlap {
    // A pixel from 0.5 to 1.5 gets first 0 and last 1, with a length of 0.5 in each. An early
    // return leaves last below first, so loops over the cells don't run.
    Overlap(float from, float to, int cells) : low(from), high(to) {
        if (to < from) return;  // a negative scale
        // Compared as numbers, so that far places and undefined ones end here.
        const float firstPlace = std::max(std::floor(from), 0.0f);
        const float lastPlace = std::min(std::ceil(to), static_cast<float>(cells)) - 1;
        if (!(firstPlace <= lastPlace)) return;
        first = static_cast<int>(firstPlace);
        last = static_cast<int>(lastPlace);
    }
    float length(int cell) const {
        return std::min(high, cell + 1.0f) - std::max(low, static_cast<float>(cell));
    }
    float low, high;
    int first = 0, last = -1;
};

/// Copies rows to a place that counts whole pixels, as far as they fit.
void copyRows(const float* src, int nx, int ny, int stride, float* dst, double xoff, double yoff,
              int nx_out, int ny_out) {
    const auto within = [](double place, int size) {
        return static_cast<long>(std::clamp<double>(place, 0, size));
    };
    // Clamped as double before the cast, so that an offset of 1e30 can't overflow. With xoff -1
    // and nx 2, column 0 is dropped and column 1 lands in output column 0.
    const long firstColumn = within(-xoff, nx), lastColumn = within(nx_out - xoff, nx);
    const long firstRow = within(-yoff, ny), lastRow = within(ny_out - yoff, ny);
    // Must come before the offsets are cast below: once something fits, they are small enough for
    // long.
    if (firstColumn >= lastColumn || firstRow >= lastRow) return;
    const long column = firstColumn + static_cast<long>(xoff), row = static_cast<long>(yoff);
    for (long j = firstRow; j < lastRow; ++j)
        std::copy(src + j * stride + firstColumn, src + j * stride + lastColumn,
                  dst + (row + j) * nx_out + column);
}

}  // namespace

int rescalearr(const float* src, int nx, int ny, int stride, int, float* dst, float xscale,
               float yscale, float xoff, float yoff, int nx_out, int ny_out) {
    if (nx_out <= 0 || ny_out <= 0) return 0;
    // The loops below add to dst, so it has to start at 0.
    std::fill_n(dst, static_cast<std::size_t>(nx_out) * ny_out, 0.0f);
    if (xscale == 1 && yscale == 1 && std::floor(xoff) == xoff && std::floor(yoff) == yoff) {
        copyRows(src, nx, ny, stride, dst, xoff, yoff, nx_out, ny_out);
        return 0;
    }
    for (long j = 0; j < ny; ++j) {
        const Overlap rows(j * yscale + yoff, (j + 1) * yscale + yoff, ny_out);
        if (rows.last < rows.first) continue;
        for (int i = 0; i < nx; ++i) {
            const float value = src[j * stride + i];
            if (value == 0) continue;
            const Overlap columns(i * xscale + xoff, (i + 1) * xscale + xoff, nx_out);
            for (long row = rows.first; row <= rows.last; ++row)
                for (int column = columns.first; column <= columns.last; ++column)
                    dst[row * nx_out + column] += value * columns.length(column) * rows.length(row);
        }
    }
    return 0;
}

image_record* image_rescale(const image_record* src, int nx_out, int ny_out, float xscale,
                            float yscale, float xoff, float yoff) {
    if (!src) return nullptr;
    image_record* image = image_init(nx_out, ny_out, nullptr);
    if (image)
        rescalearr(src->data, src->nx, src->ny, src->nx, src->ny, image->data, xscale, yscale, xoff,
                   yoff, nx_out, ny_out);
    return image;
}

// The mask must have at least as many pixels as the image. A mask of zeros changes nothing.
void image_balance(image_record* image, const image_record* mask) {
    const std::size_t pixels = pixelCount(*image);
    // A float sum would lose the low digits of large images.
    double sum = 0;
    std::size_t count = 0;
    for (std::size_t i = 0; i < pixels; ++i)
        if (mask->data[i] != 0) {
            sum += image->data[i];
            ++count;
        }
    // The division is reached only where the mask is set, so count is at least 1.
    for (std::size_t i = 0; i < pixels; ++i)
        if (mask->data[i] != 0) image->data[i] -= sum / count;
}
