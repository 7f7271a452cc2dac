/*
 * Tests regridding by interpolation between known points, where input pixels are mapped onto the
 * output and the pixels between them get weighted means. The fixture keeps one ImageTransform;
 * tests set its power and minDistance, and regrid() replaces the linear part, runs the transform
 * and returns the output as a flat vector.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "images.h"
#include "tessvar.h"

using testing::Each;
using testing::ElementsAre;
using testing::Pointwise;

namespace {
class Interalpha : public testing::Test {
protected:
    ~Interalpha() override { destroyComboXform(transform_.combo); }

    std::vector<double> regrid(const Rows& input, const XFORM2D& linear, long width, long height) {
        *transform_.combo->linear = linear;
        const ImagePointer output = blankImage(width, height);
        // Prefilled with a value that no test expects as a result, so that pixels the transform
        // skips can be told from those it sets to 0.
        for (int row = 0; row < height; ++row)
            for (int column = 0; column < width; ++column)
                setImagePixel(output.get(), column, row, untouched);
        transform_by_interalpha(makeImage(input).get(), output.get(), &transform_);
        return pixels(output);
    }

    static constexpr double untouched = -7;
    const XFORM2D identity_{{{1, 0}, {0, 1}}, 0, 0}, twice_{{{2, 0}, {0, 2}}, 0, 0};
    ImageTransform transform_{.outputWidth = 0,
                              .outputHeight = 0,
                              .combo = allocateComboXform(),
                              .power = 0,
                              .minDistance = 0};
};
}  // namespace

TEST_F(Interalpha, WeighsTheNearestPointOfEachQuadrant) {
    // The distance is the root of 1 + 4, and power -1 turns it into this weight. The points (0, 0)
    // and (2, 0) are at distance 1 and weigh 1.
    const double far = 1 / std::sqrt(5);  // from (1, 0) to (0, 2) and (2, 2)
    const struct {
        const char* weights;
        double power, besideTheCorner;
    } cases[] = {
        {"all alike", 0, (1 + 2 + 5 + 8) / 4.},
        {"by inverse distance", -1, (1 + 2 + 5 * far + 8 * far) / (2 + 2 * far)},
    };
    for (const auto& [weights, power, besideTheCorner] : cases) {
        transform_.power = power;
        const auto output = regrid({{1, 2}, {5, 8}}, twice_, 4, 4);
        EXPECT_NEAR(output[1], besideTheCorner, 1e-12) << weights;
        // Pixel (1, 1) is equally far from all four points, so any power gives 16 / 4 = 4.
        EXPECT_NEAR(output[4 + 1], 4, 1e-12) << weights;
    }
}

TEST_F(Interalpha, TakesAKnownPointItselfWhereItLies) {
    const Rows input{{1, 2}, {5, 8}};
    // At distance 0 a negative power would give an infinite weight, so the point's own value has
    // to be taken instead.
    transform_.power = -2;
    EXPECT_THAT(regrid(input, identity_, 2, 2), ElementsAre(1, 2, 5, 8));
    transform_.power = 0;
    transform_.minDistance = 0.5;
    EXPECT_THAT(regrid(input, identity_, 2, 2), ElementsAre(1, 2, 5, 8));
}

TEST_F(Interalpha, GivesZeroBesideANullPixel) {
    EXPECT_THAT(regrid({{NAN, 2}, {5, 8}}, twice_, 2, 2), Each(0));
}

TEST_F(Interalpha, FillsAllThatALargePixelCovers) {
    // The pixel reaches from -10 to 10 both ways, so none of its corners falls inside the output.
    EXPECT_THAT(regrid({{3}}, {{{20, 0}, {0, 20}}, 0, 0}, 8, 8), Each(3));
}

TEST_F(Interalpha, LeavesPixelsOutsideTheOutlineAlone) {
    // The outline spans 1.5 to 3.5 across and 0.5 to 1.5 up. Column 4 and row 2, which only touch
    // its upper limits, are filled; column 1 and row 0, which touch the lower ones, are not.
    EXPECT_THAT(regrid({{3, 3}}, {{{1, 0}, {0, 1}}, 2, 1}, 6, 3),
                ElementsAre(-7, -7, -7, -7, -7, -7,  //
                            -7, -7, 3, 3, 3, -7,     //
                            -7, -7, 3, 3, 3, -7));
}

TEST_F(Interalpha, FollowsTheOutlineBackToItsStart) {
    // One pixel becomes a square that stands on a corner; its outline ends at lower left.
    const auto output = regrid({{3}}, {{{10, -10}, {10, 10}}, 12, 12}, 25, 25);
    // The corners map to (12, 2), (22, 12), (12, 22) and (2, 12), so (7, 7) and (17, 7) are the
    // midpoints of the two lower edges.
    EXPECT_EQ(output[12 * 25 + 12], 3);
    EXPECT_EQ(output[7 * 25 + 7], 3) << "lower left";
    EXPECT_EQ(output[7 * 25 + 17], 3) << "lower right";
}

TEST_F(Interalpha, RefusesAnOutputOfAnotherSize) {
    const ImagePointer input = makeImage({{1}}), output = blankImage(2, 2);
    transform_.outputWidth = 3;
    // setjmp() returns 0 at first and the call below runs; the refusal jumps back here with
    // another value, and the test passes by returning.
    if (setjmp(*att_fatal_jump_buffer())) return;
    transform_by_interalpha(input.get(), output.get(), &transform_);
    FAIL();
}
