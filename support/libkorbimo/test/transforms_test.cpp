/*
 * Tests the ways of regridding an image through a linear transform: by overlapping area, pixel
 * centre, random events, flags, flattened area and interpolation, along with the overlap
 * calculation beneath them. The fixture owns the combined transform, whose linear part map(),
 * scale() and shift() overwrite before a test runs a transform into a blank output. Outputs
 * accumulate, so a second transform into the same image adds to the first. Pixel centres lie at
 * whole coordinates, and a pixel reaches half a unit to either side.
 */
#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <numeric>

#include "images.h"

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::NanSensitiveDoubleEq;
using testing::Pointwise;

namespace {
class Regridding : public testing::Test {
protected:
    ~Regridding() override { destroyComboXform(transform_.combo); }

    // Replaces the whole linear part, so scale() followed by shift() leaves only the shift.
    void map(const XFORM2D& linear) { *transform_.combo->linear = linear; }
    void scale(double factor) { map({{{factor, 0}, {0, factor}}, 0, 0}); }
    void shift(double x, double y) { map({{{1, 0}, {0, 1}}, x, y}); }

    ImageTransform transform_{.outputWidth = 0,
                              .outputHeight = 0,
                              .combo = allocateComboXform(),
                              .power = 0,
                              .minDistance = 0};
};

double sum(const ImagePointer& image) {
    const auto values = pixels(image);
    return std::accumulate(values.begin(), values.end(), 0.0);
}
}  // namespace

TEST_F(Regridding, ByAreaSharesValuesOutByOverlap) {
    const double turn = std::sqrt(0.5);
    const double inOctagon =
        2 * std::sqrt(2) - 2;  // a unit square and another turned by 45 degrees
    // The octagon covers about 0.828 of the square; the remaining 0.172 is four equal corners of
    // about 0.043, each on a different neighbour.
    const double inCorner = (1 - inOctagon) / 4;
    // Half a pixel right, 4 and 8 split into 2, 2 + 4 and 4. Beyond the edges, 4 falls off to the
    // left and 8 lies half above the only row, which leaves 4. A pixel squeezed to a line has no
    // area to divide by and must add 0, not NaN.
    const struct {
        const char* transform;
        XFORM2D linear;
        Rows input, output;
    } cases[] = {
        {"identity", {{{1, 0}, {0, 1}}, 0, 0}, {{1, -2}, {0, 4}}, {{1, -2}, {0, 4}}},
        {"half a pixel right", {{{1, 0}, {0, 1}}, 0.5, 0}, {{4, 8}}, {{2, 6, 4}}},
        {"beyond the edges", {{{1, 0}, {0, 1}}, -1, 0.5}, {{4, 8}}, {{4}}},
        {"mirrored", {{{-1, 0}, {0, 1}}, 1, 0}, {{4, 8}}, {{8, 4}}},
        {"three times as large",
         {{{3, 0}, {0, 3}}, 1, 1},
         {{9}},
         {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}},
        {"turned by 45 degrees",
         {{{turn, -turn}, {turn, turn}}, 1, 1},
         {{1}},
         {{0, inCorner, 0}, {inCorner, inOctagon, inCorner}, {0, inCorner, 0}}},
        {"squeezed to a line", {{{1, 0}, {0, 0}}, 0, 0}, {{4, 8}}, {{0, 0}}},
    };
    for (const auto& expected : cases) {
        map(expected.linear);
        const ImagePointer output = blankImage(expected.output[0].size(), expected.output.size());
        transform_by_area(makeImage(expected.input).get(), output.get(), &transform_);
        EXPECT_THAT(pixels(output),
                    Pointwise(testing::DoubleNear(1e-12), pixels(makeImage(expected.output))))
            << expected.transform;
    }
}

TEST_F(Regridding, ByAreaKeepsTheSumUnderAnyTransform) {
    const ImagePointer input = makeImage({{1, 5, 2}, {7, 0, 3}, {4, 4, 9}});
    const XFORM2D transforms[] = {
        {{{0.3, 0.1}, {-0.2, 0.4}}, 10, 10},   // several input pixels on one output pixel
        {{{2.1, -1.3}, {0.7, 3.2}}, 10, 5},    // stretched, skewed and turned
        {{{-2.1, -1.3}, {0.7, -1.2}}, 12, 9},  // and mirrored
    };
    for (const XFORM2D& transform : transforms) {
        map(transform);
        // Large enough to hold every mapped pixel of the three transforms, so nothing is lost at
        // the edges and the sum stays 35.
        const ImagePointer output = blankImage(30, 30);
        transform_by_area(input.get(), output.get(), &transform_);
        EXPECT_NEAR(sum(output), 35, 1e-12);
    }
}

TEST_F(Regridding, ByAreaMakesAllNullThatANullPixelTouches) {
    // Each input pixel now straddles two output pixels. Column 1 receives 4 before the null and
    // column 2 receives it after, so null has to win in either order.
    shift(0.5, 0);
    const ImagePointer output = blankImage(4, 1);
    transform_by_area(makeImage({{8, NAN, 8}}).get(), output.get(), &transform_);
    EXPECT_THAT(pixels(output),
                ElementsAre(4, NanSensitiveDoubleEq(NAN), NanSensitiveDoubleEq(NAN), 4));
}

TEST_F(Regridding, ByAreaEndsForPixelsThatCoverMuchMoreThanTheOutput) {
    const ImagePointer output = blankImage(2, 1);
    // The value 1e24 is spread over an area of 1e24, which gives 1 per output pixel. The work has
    // to be limited to the output, as a walk over the whole mapped pixel would not end in
    // reasonable time.
    scale(1e12);
    transform_by_area(makeImage({{1e24}}).get(), output.get(), &transform_);
    EXPECT_THAT(pixels(output), ElementsAre(1, 1));
    // The output still holds the ones from before; a finite value spread over an infinite area
    // adds nothing to them.
    scale(INFINITY);
    transform_by_area(makeImage({{1}}).get(), output.get(), &transform_);
    EXPECT_THAT(pixels(output), ElementsAre(1, 1));
}

TEST_F(Regridding, ByCentreMovesEachValueToOnePixel) {
    map({{{0.5, 0}, {0, 1}}, 0, -0.6});
    const ImagePointer output = blankImage(2, 1);
    // The upper row lands at 0.4 and so in row 0. Column 1 lands at 0.5, on the border between two
    // pixels, and counts for the higher one.
    transform_by_center(makeImage({{100, 100}, {1, 2}}).get(), output.get(), &transform_);
    EXPECT_THAT(pixels(output), ElementsAre(1, 2));  // the lower row falls out at -0.6
}

TEST_F(Regridding, ByEventsPlacesWholeCountsInsideTheirPixel) {
    // Without scaling or shift, an event stays in its pixel wherever in it the random place falls.
    // So 50 arrives complete, 2.9 gives two events and -3 none, while NaN and infinity, having no
    // whole number, give null.
    scale(1);
    const ImagePointer output = blankImage(5, 1);
    transform_by_events(makeImage({{2.9, -3, NAN, 50, INFINITY}}).get(), output.get(), &transform_);
    EXPECT_THAT(pixels(output),
                ElementsAre(2, 0, NanSensitiveDoubleEq(NAN), 50, NanSensitiveDoubleEq(NAN)));

    // The pixel with 1000 events now covers 1 to 3 across and 0 to 2 up, all inside the output, so
    // no event may be lost.
    map({{{2, 0}, {0, 2}}, 0, 1});
    const ImagePointer spread = blankImage(4, 3);
    transform_by_events(makeImage({{0, 1000}}).get(), spread.get(), &transform_);
    EXPECT_EQ(sum(spread), 1000);
    // A quarter is expected in the middle; the margin is five standard deviations.
    EXPECT_NEAR(getImagePixel(spread.get(), 2, 1), 250, 70);
}

TEST_F(Regridding, FlagsEveryOverlappedPixel) {
    shift(0.5, 0);
    const ImagePointer output = blankImage(5, 1);
    setImagePixel(output.get(), 0, 0, 8);
    // Flags are combined bit by bit and not shared out by area: half an overlap gives 8 | 1 = 9 in
    // column 0 and 1 | 2 = 3 in column 1. A flag value of 0 changes nothing, so column 2 keeps its
    // 2.
    transform_flag_area(makeImage({{1, 2.5, 0, NAN}}).get(), output.get(), &transform_);
    EXPECT_THAT(pixels(output),
                ElementsAre(9, 3, 2, NanSensitiveDoubleEq(NAN), NanSensitiveDoubleEq(NAN)));
}

TEST_F(Regridding, FlattenedDividesByTheOverlapButFadesAtTheEdges) {
    map({{{1, 0}, {0, 1}}, 1.5, 1});
    const ImagePointer output = blankImage(7, 3);
    transform_flattened_area(makeImage({{6, 6, 6}}).get(), output.get(), &transform_);
    // The transform allocates the weight image and leaves it to the caller, so it needs an owner
    // of its own here.
    const ImagePointer weights(output->weightImage, destroyImage);
    // Between the pixels at 0.5, a frame pixel, and 1.5, the first of the input, half the overlap
    // is the frame's.
    EXPECT_THAT(pixels(output), ElementsAre(0, 0, 0, 0, 0, 0, 0,  //
                                            0, 3, 6, 6, 3, 0, 0,  //
                                            0, 0, 0, 0, 0, 0, 0));
    // The frame has no corner pixels, which is why the first weight is 0. Such pixels are not
    // divided, so they stay 0 instead of becoming 0 / 0.
    EXPECT_THAT(pixels(weights), ElementsAre(0, 0.5, 1, 1, 0.5, 0, 0,  //
                                             0.5, 1, 1, 1, 1, 0.5, 0,  //
                                             0, 0.5, 1, 1, 0.5, 0, 0));
}

TEST_F(Regridding, ByInterpolationReadsTheInputAtEachOutputPixel) {
    // Here the transform leads from output to input: columns 0 to 4 read the input at 0, 0.5, 1,
    // 1.5 and 2. The last two involve the null pixel.
    map({{{0.5, 0}, {0, 1}}, 0, 0});
    const ImagePointer output = blankImage(5, 1);
    transform_by_interpolate(makeImage({{1, 3, NAN}}).get(), output.get(), &transform_);
    EXPECT_THAT(pixels(output),
                ElementsAre(1, 2, 3, NanSensitiveDoubleEq(NAN), NanSensitiveDoubleEq(NAN)));
}

TEST(Overlap, IsNegativeUnderALineToTheLeft) {
    // The area lies between the line and the bottom of the unit square, clipped to the square, and
    // its sign follows the direction in x. The falling line leaves the top at x = 2/3, so it has
    // 2/3 of full height and then a third at mean height 0.75, which is 0.25.
    const struct {
        const char* line;
        double x1, y1, x2, y2, area;
    } cases[] = {
        {"upright", 0.5, 0, 0.5, 1, 0},
        {"above the square, to the right", 0.25, 2, 5, 3, 0.75},
        {"above the square, to the left", 1, 2, 0, 2, -1},
        {"rising through the square", 0, -1, 1, 1, 0.25},
        {"falling out of its top", 0, 2, 1, 0.5, 2 / 3. + 0.25},
        {"beside the square", 1, 0.5, 2, 0.5, 0},
    };
    for (const auto& [line, x1, y1, x2, y2, area] : cases)
        EXPECT_NEAR(sgarea(0, 0, x1, y1, x2, y2), area, 1e-15) << line;
}

TEST(Overlap, IsToldOnceForEachPixel) {
    // The quad has area 1 and reaches from the middle of column -2 to the middle of column 0, in
    // the upper half of row 0. The fractions are 0.25, 0.5 and 0.25, and they add up to 1.
    const PixelQuad quad{{{-2, 0}, {0, 0}, {0, 0.5}, {-2, 0.5}}};
    std::vector<std::vector<double>> seen;
    // The callback captures nothing, so the vector reaches it through the data pointer.
    iterate_overlap(
        &quad,
        [](int column, int row, void* data, double fraction) {
            static_cast<decltype(seen)*>(data)->push_back({double(column), double(row), fraction});
        },
        &seen);
    EXPECT_THAT(seen, ElementsAre(ElementsAre(-2, 0, 0.25), ElementsAre(-1, 0, 0.5),
                                  ElementsAre(0, 0, 0.25)));
}

TEST_F(Regridding, WarnsOfTenNegativeValuesAtMost) {
    testing::internal::CaptureStdout();
    const ImagePointer output = blankImage(12, 1);
    // The limit applies to the messages only: all twelve values must still arrive, as the sum of
    // -12 shows.
    transform_by_area(makeImage({std::vector<double>(12, -1)}).get(), output.get(), &transform_);
    const std::string text = testing::internal::GetCapturedStdout();
    EXPECT_LE(std::count(text.begin(), text.end(), '\n'), 10);
    EXPECT_EQ(sum(output), -12);
}
