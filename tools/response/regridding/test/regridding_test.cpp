/*
 * Checks regridByArea on a 2 by 2 image with transforms whose results can be worked out by hand.
 * Each case builds its input from rows, adds it to an empty output and compares row by row.
 */
#include "regridding.h"

#include <gmock/gmock.h>

#include <vector>

using regridding::ImagePointer;
using testing::DoubleNear;
using testing::Pointwise;

namespace {

using Rows = std::vector<std::vector<double>>;

// The first row is y = 0. There must be at least one, and the others must be as long as it is,
// since it sets the width.
ImagePointer imageOf(const Rows& rows) {
    ImagePointer image =
        regridding::newImage(static_cast<long>(rows[0].size()), static_cast<long>(rows.size()));
    for (size_t y = 0; y < rows.size(); ++y)
        for (size_t x = 0; x < rows[y].size(); ++x)
            setImagePixel(image.get(), static_cast<int>(x), static_cast<int>(y), rows[y][x]);
    return image;
}

}  // namespace

TEST(RegridByArea, KeepsEveryPixelOfGridsThatCountFromOne) {
    const Rows input{{1, 2}, {3, 4}};
    const struct {
        const char* transform;
        // The quarter turn makes x' = 3 - y and y' = x, so the 1 at (1, 1) goes to (2, 1), the end
        // of the first row. At twice the scale, 2 * 1.5 - 0.5 = 2.5 is the centre of four pixels,
        // and each value is split into quarters.
        XFORM2D linear;  // takes the centre (1.5, 1.5) to the output's
        Rows output;
    } cases[] = {
        {"the identity", {{{1, 0}, {0, 1}}, 0, 0}, input},
        {"turned by 180 degrees", {{{-1, 0}, {0, -1}}, 3, 3}, {{4, 3}, {2, 1}}},
        {"turned by 90 degrees", {{{0, -1}, {1, 0}}, 3, 0}, {{3, 1}, {4, 2}}},
        {"at twice the scale",
         {{{2, 0}, {0, 2}}, -0.5, -0.5},
         {{.25, .25, .5, .5}, {.25, .25, .5, .5}, {.75, .75, 1, 1}, {.75, .75, 1, 1}}},
    };
    for (const auto& [transform, linear, expected] : cases) {
        const ImagePointer output = regridding::newImage(static_cast<long>(expected[0].size()),
                                                         static_cast<long>(expected.size()));
        // The temporary input lives until the end of this statement, long enough for the call.
        regridding::regridByArea(*imageOf(input), *output, linear);
        for (size_t y = 0; y < expected.size(); ++y)
            EXPECT_THAT(std::vector(output->data[y], output->data[y] + expected[y].size()),
                        Pointwise(DoubleNear(1e-12), expected[y]))
                << transform << ", row " << y;
    }
}
