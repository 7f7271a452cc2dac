/*
 * Checks the operations on images in memory against values worked out by hand or by a plain sum.
 * The tests make small images from lists or from someValues, run one operation and compare the
 * pixels, with NaN equal to NaN where undefined pixels matter. Where an operation must refuse its
 * input, they also check that the pixels or flags stayed as they were. The images free themselves,
 * including the one that stands on an array of the test.
 */
#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <memory>
#include <vector>

#include "tresvik.h"

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::FloatNear;
using testing::HasSubstr;
using testing::IsNull;
using testing::Pointwise;

namespace {

struct Free {
    void operator()(image_record* image) const { image_free(image); }
};
using Image = std::unique_ptr<image_record, Free>;

// The list must not be longer than nx * ny, since the copy goes by its length. A shorter one
// leaves zeros behind it.
Image make(int nx, int ny, const std::vector<float>& pixels) {
    Image image(image_init(nx, ny, nullptr));
    std::ranges::copy(pixels, image->data);
    return image;
}

std::vector<float> pixelsOf(const Image& image) {
    return {image->data, image->data + image->nx * image->ny};
}

// The same scattered values on each run, from -0.3 to just below 0.7. For example, 1 gives 828 /
// 1013 - 0.3, about 0.517.
std::vector<float> someValues(int count) {
    std::vector<float> values(count);
    for (int i = 0; i < count; ++i) values[i] = i * 7919 % 1013 / 1013. - 0.3;
    return values;
}

/// The convolution as a sum.
std::vector<float> convolved(const Image& image, const Image& kernel) {
    std::vector<float> result;
    // The kernel's centre, rounded down for even sizes: 1 for a width of 3 or 4, and 0 for 2.
    // Pixels beyond the edge of the image count as 0.
    const long left = (kernel->nx - 1) / 2, below = (kernel->ny - 1) / 2;
    for (long y = 0; y < image->ny; ++y)
        for (long x = 0; x < image->nx; ++x) {
            double sum = 0;
            for (long a = 0; a < kernel->ny; ++a)
                for (long b = 0; b < kernel->nx; ++b) {
                    const long row = y + below - a, column = x + left - b;
                    if (row >= 0 && row < image->ny && column >= 0 && column < image->nx)
                        sum += kernel->rows[a][b] * image->rows[row][column];
                }
            result.push_back(sum);
        }
    return result;
}

}  // namespace

TEST(Rescaling, SharesPixelsByTheirOverlap) {
    const float nan = NAN;
    // "halved" puts a quarter of each of the four pixels into one cell, (1 + 2 + 3 + 4) / 4 = 2.5.
    // In the last case the undefined pixel covers -1 to 1 and its neighbour 1 to 3. They only
    // touch, so NaN must not get into the second column.
    const struct {
        const char* name;
        int nx, ny;
        std::vector<float> pixels;
        float scale, xoff, yoff;
        std::vector<float> expected;  ///< three columns, two rows
    } cases[] = {
        {"as it is", 2, 1, {1, 2}, 1, 0, 0, {1, 2, 0, 0, 0, 0}},
        {"whole pixels", 2, 1, {1, 2}, 1, 1, 1, {0, 0, 0, 0, 1, 2}},
        {"beyond the right edge", 2, 2, {1, 2, 3, 4}, 1, 2, 1, {0, 0, 0, 0, 0, 1}},
        {"beyond the left edge", 2, 2, {1, 2, 3, 4}, 1, -1, -1, {4, 0, 0, 0, 0, 0}},
        {"far away", 2, 1, {1, 2}, 1, 1e30, 0, {0, 0, 0, 0, 0, 0}},
        {"half a pixel", 1, 1, {4}, 1, 0.5, 0, {2, 2, 0, 0, 0, 0}},
        {"halved", 2, 2, {1, 2, 3, 4}, 0.5, 0, 0, {2.5, 0, 0, 0, 0, 0}},
        {"doubled", 1, 1, {3}, 2, 0, 0, {3, 3, 0, 3, 3, 0}},
        {"doubled, at the right edge", 1, 1, {3}, 2, 1, 0, {0, 3, 3, 0, 3, 3}},
        {"turned over", 2, 1, {1, 2}, -0.5, 2.2, 1, {0, 0, 0, 0, 0, 0}},
        {"an undefined pixel", 2, 1, {nan, 6}, 0.5, 0, 0, {nan, 0, 0, 0, 0, 0}},
        {"beside an undefined pixel", 2, 1, {nan, 6}, 2, -1, 0, {nan, 6, 6, nan, 6, 6}},
    };
    for (const auto& [name, nx, ny, pixels, scale, xoff, yoff, expected] : cases) {
        const Image image = make(nx, ny, pixels);
        const Image result(image_rescale(image.get(), 3, 2, scale, scale, xoff, yoff));
        EXPECT_THAT(pixelsOf(result), Pointwise(testing::NanSensitiveFloatEq(), expected)) << name;
    }
}

TEST(Balance, RemovesTheMeanOfLargeImages) {
    const Image image(image_init(2048, 2048, nullptr)), mask(image_init(2048, 2048, nullptr));
    std::fill_n(image->data, 2048 * 2048, 1000.1f);
    // The mask is still all zeros here, so nothing may change.
    image_balance(image.get(), mask.get());
    EXPECT_EQ(image->data[0], 1000.1f);
    // Over four million pixels of 1000.1 add up to about 4.2e9, where floats are 256 apart. A mean
    // taken from a float sum would miss the tolerance. The last pixel stays outside the mask and
    // must keep its value.
    std::fill_n(mask->data, 2048 * 2048 - 1, 1.0f);
    image_balance(image.get(), mask.get());
    EXPECT_NEAR(image->data[0], 0, 1e-3);
    EXPECT_EQ(image->rows[2047][2047], 1000.1f);
}

TEST(Convolution, IsTheSumOverTheKernel) {
    const Image image = make(37, 21, someValues(37 * 21));
    image_record* cache = nullptr;
    // Includes even sizes and a kernel with more rows than the image, 40 against 21.
    for (const auto& [nx, ny] : {std::pair(1, 1), {3, 3}, {2, 1}, {4, 5}, {4, 5}, {30, 40}}) {
        const Image kernel = make(nx, ny, someValues(nx * ny));
        const std::vector<float> expected = convolved(image, kernel);
        // The tolerance grows with the largest result, because the error of a transform goes with
        // the size of the values and not with each pixel.
        const double largest = std::abs(
            *std::ranges::max_element(expected, {}, [](float value) { return std::abs(value); }));
        const Image result(image_convolve(image.get(), kernel.get(), nullptr));
        EXPECT_THAT(pixelsOf(result), Pointwise(FloatNear(1e-6 * largest), expected))
            << nx << " x " << ny;
    }
    // The cache serves kernels of one size; another size is transformed anew.
    const Image kernel = make(3, 3, someValues(9)), large = make(90, 3, someValues(270));
    // The first call fills the cache and the second uses it, so their results must be equal to the
    // last bit. The third has a kernel wider than the image and can't use what the cache holds.
    const Image first(image_convolve(image.get(), kernel.get(), &cache));
    const Image second(image_convolve(image.get(), kernel.get(), &cache));
    const Image third(image_convolve(image.get(), large.get(), &cache));
    // Taken only after the last call, since each call gets the address of cache and may replace
    // the image in it.
    const Image owner(cache);
    EXPECT_EQ(pixelsOf(first), pixelsOf(second));
    EXPECT_THAT(pixelsOf(third), Pointwise(FloatNear(1e-4), convolved(image, large)));
}

TEST(Transform, ProductsNeedTwoOfOneSize) {
    const std::pair<int, int> sizes[] = {{4, 1}, {3, 4}, {2, 4}};
    for (const auto& [nx, ny] : sizes) {
        const Image image = make(nx, ny, someValues(nx * ny)), other = make(4, 4, someValues(16));
        const std::vector<float> before = pixelsOf(image);
        testing::internal::CaptureStderr();
        // For widths 4 and 3 the image is multiplied by itself, so the sizes agree; for width 2
        // the other factor is 4 by 4. None of them has been through image_fft. Each time an error
        // must be printed and the pixels left alone.
        image_cmult(image.get(), image.get(), nx == 2 ? other.get() : image.get());
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("ERROR: ")) << nx;
        EXPECT_EQ(pixelsOf(image), before);
    }
}

TEST(Transform, MayBeMultipliedByItself) {
    const Image image = make(4, 4, someValues(16));
    image_fft(image.get());
    const Image same(image_copy(image.get())), product(image_copy(image.get()));
    // image_copy drops the mark of a transformed image, so a copy that serves as a factor needs it
    // set by hand. Both records own their pixels, so taking over the whole flags is right here.
    same->flags = image->flags;
    image_cmult(product.get(), image.get(), same.get());
    // Target and both factors are one record, so a product written too early would spoil its own
    // input. The result must equal the one made from separate records.
    image_cmult(image.get(), image.get(), image.get());
    image_fft(image.get());
    image_fft(product.get());
    EXPECT_EQ(pixelsOf(image), pixelsOf(product));
}

TEST(Transform, IsUndoneByTheNext) {
    const std::vector<float> pixels = someValues(64 * 32);
    const Image image = make(64, 32, pixels);
    image_fft(image.get());
    // 3 is ownsPixels and isTransformed together. The copy holds only ownsPixels, and the second
    // transform takes isTransformed away again.
    EXPECT_EQ(image->flags, 3);
    EXPECT_EQ(Image(image_copy(image.get()))->flags, 1);
    image_fft(image.get());
    EXPECT_EQ(image->flags, 1);
    EXPECT_THAT(pixelsOf(image), Pointwise(FloatNear(1e-6), pixels));

    // A size of 286 by 173 must be refused. The flags and the number of ones show that the mask
    // wasn't touched.
    const Image detectors(image_mkdetmask(nullptr, 286, 173));
    testing::internal::CaptureStderr();
    image_fft(detectors.get());
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("ERROR: "));
    EXPECT_EQ(detectors->flags, 1);
    EXPECT_EQ(std::count(detectors->data, detectors->data + 286 * 173, 1), 32768);

    // From 4 on, a power of two gives the next one, so 4 gives 8. For 1u << 31 the next no longer
    // fits in 32 bits and the result is 0.
    const std::pair<unsigned, unsigned> sizes[] = {
        {0, 2},       {2, 2},        {3, 4},  {4, 8},
        {1000, 1024}, {1u << 31, 0}, {9, 16}, {(1u << 31) - 1, 1u << 31}};
    for (const auto& [size, power] : sizes) EXPECT_EQ(image_next2pown(size), power) << size;
}

TEST(Images, StandOnTheirOwnOrOnGivenPixels) {
    EXPECT_THAT(image_init(0, 5, nullptr), IsNull());
    float pixels[] = {1, 2, 3, 4, 5, 6};
    // The pixels lie on the stack, so the test also relies on image_free leaving a given buffer
    // alone.
    const Image image(image_init(3, 2, pixels));
    EXPECT_EQ(image->rows[1][0], 4);
    image->ontime = 5;
    const Image copy(image_copy(image.get()));
    image_mkdetgaps_val(copy.get(), 9);
    EXPECT_EQ(copy->rows[1][2], 6);
    EXPECT_EQ(copy->ontime, 5);
}

TEST(BitStripping, KeepsTheBitsThatMatter) {
    const float nan = NAN;
    // Method 2 rounds by the pixel alone: with 1 bit, 3 becomes 4 and 2.5 becomes 2. Method 1 also
    // looks at the error: with 2 bits and an error of 1, 10.3 goes to 10.25. An error that is 0,
    // NaN or the null value -99 leaves the pixel as it is, and so do 0 bits.
    const struct {
        int bits, method;
        float pixel, error, expected;
    } cases[] = {
        {1, 2, 3, 1, 4},       {1, 2, 2.5, 1, 2},       {24, 2, 0.1, 1, 0.1},
        {1, 2, -99, 1, -99},   {2, 1, 10, 1, 10},       {2, 1, 10.3, 1, 10.25},
        {2, 1, 10.3, 0, 10.3}, {2, 1, 10.3, nan, 10.3}, {1, 1, 0.01, 8, 0.015625},
        {1, 1, 0.03125, 8, 0}, {2, 1, 10.3, -99, 10.3}, {2, 2, nan, 1, nan},
        {0, 1, 10.3, 1, 10.3},
    };
    for (const auto& [bits, method, pixel, error, expected] : cases) {
        const Image image = make(1, 1, {pixel}), errors = make(1, 1, {error});
        EXPECT_EQ(image_stripbits(bits, image.get(), errors.get(), method, -99), 0);
        EXPECT_THAT(pixelsOf(image), Pointwise(testing::NanSensitiveFloatEq(), {expected}))
            << bits << ", " << method << ", " << pixel;
    }
    // A null pixel and an error of 0 must not keep the pixel after them from being rounded.
    const Image image = make(3, 1, {-99, 10.3, 10.3}), errors = make(3, 1, {1, 0, 1});
    EXPECT_EQ(image_stripbits(2, image.get(), errors.get(), 1, -99), 0);
    EXPECT_THAT(pixelsOf(image), ElementsAre(-99, 10.3f, 10.25f));
    EXPECT_EQ(image_stripbits(2, image.get(), nullptr, 3, 0), -1);
}

TEST(Interpolation, UsesTheNearestOrFourPixels) {
    const Image image = make(4, 3, {0, 1, 2, 3, 10, 11, 12, 13, 20, 21, -1, 23});
    // Pairs of x and y that count from 1. The first lies left of the image and the fifth in the
    // last column, so both give -1. The last is nearest to 11, but among its four pixels is the
    // undefined one, so only method 1 gives a value.
    const double positions[] = {0.4, 1, 1, 1, 1.5, 1, 2.6, 1.2, 4, 1, 2.4, 2.4};
    const struct {
        int method;
        std::vector<float> expected;
    } cases[] = {{1, {-1, 0, 0, 2, -1, 11}}, {2, {-1, 0, 0.5, 3.6, -1, -1}}};
    for (const auto& [method, expected] : cases) {
        imageinterp_state state;
        ASSERT_EQ(imageinterp_init(4, 3, positions, 6, method, 0, 0, &state), 0);
        float values[6];
        EXPECT_EQ(imageinterp_apply(image->data, values, &state, -1), 0);
        EXPECT_THAT(values, Pointwise(FloatNear(1e-5), expected)) << method;
        imageinterp_free(&state);
        // Freeing clears the state, so a later use is reported and doesn't read freed memory.
        EXPECT_EQ(imageinterp_apply(image->data, values, &state, -1), 115);
    }
    imageinterp_state state;
    // Nothing is allocated for an unknown method, so this state needs no freeing.
    EXPECT_EQ(imageinterp_init(4, 3, positions, 6, 3, 0, 0, &state), -1);
}
