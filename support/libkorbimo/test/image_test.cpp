/*
 * Exercises single-pixel operations on images: setting, adding, flagging, reading and
 * interpolating, then the choice of a blank value and the copying of a format. The tests build
 * small images with makeImage(), change them through the library's functions and compare what
 * pixels() or a getter returns. NaN stands for a null pixel, and outsideValue is what a read
 * beyond the edges gives.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "images.h"

using testing::ElementsAre;
using testing::NanSensitiveDoubleEq;

TEST(PixelImage, KeepsANullPixelNull) {
    const ImagePointer image = makeImage({{1, 2, 3}});
    setImagePixel(image.get(), 1, 0, NAN);
    incrementImagePixel(image.get(), 2, 0, NAN);
    EXPECT_TRUE(image->hasNulls);
    // Null is sticky: once a pixel is null, setting, adding and flagging all leave it so, which is
    // why the 5 appears nowhere in the result.
    setImagePixel(image.get(), 1, 0, 5);
    incrementImagePixel(image.get(), 1, 0, 5);
    flagImagePixel(image.get(), 1, 0, 5);
    EXPECT_THAT(pixels(image),
                ElementsAre(1, NanSensitiveDoubleEq(NAN), NanSensitiveDoubleEq(NAN)));
}

TEST(PixelImage, HasAValueOutside) {
    const ImagePointer image = makeImage({{1, 2}});
    // One step beyond each edge of an image with columns 0 and 1 and the single row 0. Writes
    // there are dropped, so even the NaN must not raise hasNulls.
    for (const auto& [column, row] : {std::pair(-1, 0), {2, 0}, {0, -1}, {0, 1}}) {
        image->outsideValue = 7;
        setImagePixel(image.get(), column, row, 5);
        incrementImagePixel(image.get(), column, row, NAN);
        EXPECT_EQ(getImagePixel(image.get(), column, row), 7);
        EXPECT_FALSE(imageIsNull(image.get(), column, row));
        image->outsideValue = NAN;
        EXPECT_TRUE(imageIsNull(image.get(), column, row));
    }
    EXPECT_FALSE(image->hasNulls);
}

TEST(PixelImage, FlagsTheWholePartOfAValue) {
    // 5.75 loses its fraction and 5 | 2 gives 7; 1e300 has no 64-bit integer form, so the pixel
    // becomes null.
    const ImagePointer image = makeImage({{5.75, 0, 1e300}});
    for (int column = 0; column < 3; ++column) flagImagePixel(image.get(), column, 0, 2);
    EXPECT_THAT(pixels(image), ElementsAre(7, 2, NanSensitiveDoubleEq(NAN)));
}

TEST(PixelImage, InterpolatesBetweenTheNeighboursThatCount) {
    const ImagePointer image = makeImage({{1, 2, NAN}, {5, 8, 9}});
    // A neighbour of weight 0 must be left out, not multiplied by 0, because NaN * 0 is NaN: (1,
    // 0) gives 2 although its neighbour is null. Half outside, the mean of 100 and 5 is 52.5.
    image->outsideValue = 100;
    const struct {
        const char* place;
        double x, y, value;
    } cases[] = {
        {"a pixel beside a null one", 1, 0, 2},
        {"along a row", 0.25, 0, 1.25},
        {"along a column", 0, 0.5, 3},
        {"among four", 0.5, 0.25, 2.75},  // 1.5 below, 6.5 above
        {"towards a null pixel", 1.5, 0, NAN},
        {"between a null pixel and another", 2, 0.5, NAN},
        {"half outside", -0.5, 1, 52.5},
        {"far outside", 1e30, 0, 100},
        {"nowhere", NAN, 0, 100},
    };
    for (const auto& [place, x, y, value] : cases)
        EXPECT_THAT(interpolateImagePixel(image.get(), x, y), NanSensitiveDoubleEq(value)) << place;
}

TEST(PixelImage, TakesABlankThatItsTypeCanHold) {
    const struct {
        int dataType, blank, taken;
    } cases[] = {
        {BYTE_IMG, 255, 1},    {BYTE_IMG, -1, 0},        {BYTE_IMG, 256, 0}, {SHORT_IMG, -32768, 1},
        {SHORT_IMG, 32768, 0}, {LONG_IMG, INT32_MIN, 1}, {DOUBLE_IMG, 0, 0},
    };
    for (const auto& [dataType, blank, taken] : cases) {
        const ImagePointer image = makeImage({{0}}, dataType);
        // Starts at 1 so that a refused blank has to clear the mark, not merely leave it unset.
        image->blankSet = 1;
        suggestBlankForImage(image.get(), blank);
        EXPECT_EQ(image->blankSet, taken) << dataType << " " << blank;
    }
}

TEST(PixelImage, PassesItsFormatToASimilarOne) {
    const ImagePointer model = makeImage({{0}}, SHORT_IMG);
    model->bzero = 32768;
    model->bscale = 2;
    suggestBlankForImage(model.get(), 300);
    // Data type 0 asks for the type of the model.
    const ImagePointer same(allocateSimilarImage(4, 3, model.get(), 0), destroyImage);
    EXPECT_EQ(same->dataType, SHORT_IMG);
    EXPECT_EQ(same->bzero, 32768);
    EXPECT_EQ(same->bscale, 2);
    EXPECT_EQ(same->blank, 300);
    // The model's blank, 300, does not fit into a byte, so it is not passed on.
    const ImagePointer bytes(allocateSimilarImage(4, 3, model.get(), BYTE_IMG), destroyImage);
    EXPECT_EQ(bytes->dataType, BYTE_IMG);
    EXPECT_FALSE(bytes->blankSet);
}
