/*
 * Carries the pixels of one image over to another through a combined transform. Most transforms
 * walk over the input, map a pixel's corners, its centre or random points in it, and add to the
 * output; interpolation walks over the output and reads the input at the mapped place. The area
 * methods share distribute_value(), which decides between adding, making null and skipping. A
 * weight image attached to the output changes that choice, and the flattened transform relies on
 * this to collect overlaps for its final division.
 */
#include <cmath>

#include "korbimo.h"
#include "mapping.h"
#include "wholenumber.h"
#include "zwio.h"
#include "zwutils.h"

using korbimo::mapPoint;
using korbimo::pixelAt;

namespace {
// Pixel centres lie at whole coordinates, so pixel (0, 0) reaches from -0.5 to 0.5. The corners go
// round the pixel from lower left over lower right; a mirroring transform reverses that sense in
// the output.
PixelQuad mapPixel(const COMBOXFORM* combo, int column, int row) {
    return {{mapPoint(combo, column - 0.5, row - 0.5), mapPoint(combo, column + 0.5, row - 0.5),
             mapPoint(combo, column + 0.5, row + 0.5), mapPoint(combo, column - 0.5, row + 0.5)}};
}

/// Calls action(column, row, value) for every pixel of the input.
template <typename Action>
void forEachPixel(const PixelImage& input, const Action& action) {
    for (int row = 0; row < input.height; ++row) {
        zovtaq_chat(4, "Transforming row %d", row);
        for (int column = 0; column < input.width; ++column)
            action(column, row, getImagePixel(&input, column, row));
    }
}

/// Gives the summed overlap along the edges what pixels beyond the input would have added.
void addFrame(const PixelImage& input, PixelImage* output, const COMBOXFORM* combo) {
    const int width = static_cast<int>(input.width), height = static_cast<int>(input.height);
    // A value of 0 leaves the sums as they are but still adds overlap to the weights. The four
    // corner pixels of the frame are left out.
    for (int column = 0; column < width; ++column) {
        distribute_value(output, combo, column, -1, 0);
        distribute_value(output, combo, column, height, 0);
    }
    for (int row = 0; row < height; ++row) {
        distribute_value(output, combo, -1, row, 0);
        distribute_value(output, combo, width, row, 0);
    }
}

void divideByWeight(PixelImage& image) {
    for (int row = 0; row < image.height; ++row)
        for (int column = 0; column < image.width; ++column) {
            const double weight = getImagePixel(image.weightImage, column, row);
            // Null pixels stay null, and pixels that nothing overlapped keep their value, since 0
            // / 0 would turn them into NaN.
            if (!imageIsNull(&image, column, row) && weight != 0) image.data[row][column] /= weight;
        }
}
}  // namespace

void distribute_value(PixelImage* output, const COMBOXFORM* combo, int column, int row,
                      double value) {
    // A zero can be skipped only while no weights are collected; with a weight image its overlap
    // has to count, or the mean would come out too high.
    if (value == 0 && !output->weightImage) return;
    const PixelQuad quad = mapPixel(combo, column, row);
    // NaN compares unequal to 0, so a null pixel gets past the test above and makes the pixels
    // under its quad null.
    if (std::isnan(value))
        setQuadOnImageNull(output, &quad);
    else
        incrementQuadOnImage(output, &quad, value);
}

void distribute_flags(PixelImage* output, const COMBOXFORM* combo, int column, int row,
                      long flags) {
    if (flags == 0) return;
    const PixelQuad quad = mapPixel(combo, column, row);
    applyFlagsToImage(output, &quad, flags);
}

void transform_by_area(const PixelImage* input, PixelImage* output,
                       const ImageTransform* transform) {
    forEachPixel(*input, [&](int column, int row, double value) {
        distribute_value(output, transform->combo, column, row, value);
        zovtaq_chat(5, "%d %d value=%g\n", column, row, value);
    });
}

void transform_by_center(const PixelImage* input, PixelImage* output,
                         const ImageTransform* transform) {
    forEachPixel(*input, [&](int column, int row, double value) {
        // The whole value goes to the one pixel that the centre falls into. An enlarging transform
        // therefore leaves gaps, and a shrinking one adds several values together.
        const auto [x, y] = mapPoint(transform->combo, column, row);
        incrementImagePixel(output, pixelAt(x), pixelAt(y), value);
        zovtaq_chat(5, "from %d %d to %g %g value=%g\n", column, row, x, y, value);
    });
}

void transform_by_events(const PixelImage* input, PixelImage* output,
                         const ImageTransform* transform) {
    forEachPixel(*input, [&](int column, int row, double value) {
        // The fraction is dropped, so 2.9 gives two events. A negative number is a valid result
        // too, but the loop below then makes none.
        const auto events = korbimo::wholeNumber(value);
        if (!events) {
            distribute_value(output, transform->combo, column, row, getNaN());
            zovtaq_chat(5, "%d %d is null\n", column, row);
            return;
        }
        for (long event = 0; event < *events; ++event) {
            // Every event gets its own place in the input pixel before it is mapped, so the counts
            // of an enlarged pixel scatter over the area it covers. The running time grows with
            // the pixel values, not just with the image size.
            const double right = get_random(), up = get_random();
            const auto [x, y] = mapPoint(transform->combo, column + right, row + up);
            incrementImagePixel(output, pixelAt(x), pixelAt(y), 1);
            zovtaq_chat(5, "%d %d x=%g y=%g counts=%g\n", column, row, x, y,
                        getImagePixel(output, pixelAt(x), pixelAt(y)));
        }
    });
}

void transform_flag_area(const PixelImage* input, PixelImage* output,
                         const ImageTransform* transform) {
    forEachPixel(*input, [&](int column, int row, double value) {
        // The optional is tested, not the number in it: flags of 0 take this branch and change
        // nothing, while NaN or a value too large for 64 bits makes the overlapped pixels null.
        if (const auto flags = korbimo::wholeNumber(value))
            distribute_flags(output, transform->combo, column, row, *flags);
        else
            distribute_value(output, transform->combo, column, row, getNaN());
        zovtaq_chat(5, "%d %d value=%g\n", column, row, std::trunc(value));
    });
}

void transform_flattened_area(const PixelImage* input, PixelImage* output,
                              const ImageTransform* transform) {
    // Has to be attached before the first value is distributed, because distribute_value() looks
    // for it to decide whether zeros count. It stays attached afterwards for the caller to use and
    // free.
    output->weightImage = allocateImage(output->width, output->height, output->dataType);
    transform_by_area(input, output, transform);
    // Must come before the division. An output pixel half on the input's 6 and half on the frame
    // has sum 3 and weight 1, so it fades to 3; without the frame, 3 / 0.5 would give 6.
    addFrame(*input, output, transform->combo);
    zovtaq_chat(3, "dividing through by weight image\n");
    divideByWeight(*output);
}

void transform_by_interpolate(const PixelImage* input, PixelImage* output,
                              const ImageTransform* transform) {
    for (int row = 0; row < output->height; ++row) {
        zovtaq_chat(4, "Transforming row %d\n", row);
        for (int column = 0; column < output->width; ++column) {
            // The transform is applied from output to input here, the reverse of the other
            // methods, so the output has no gaps.
            const auto [x, y] = mapPoint(transform->combo, column, row);
            const double value = interpolateImagePixel(input, x, y);
            setImagePixel(output, column, row, value);
            zovtaq_chat(5, "from %g %g to %d %d value=%g\n", x, y, column, row, value);
        }
    }
}
