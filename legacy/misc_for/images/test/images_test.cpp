/*
 * Checks the image routines against numbers worked out beforehand. The correlation tests share
 * convolved, which fills its result with -1 first, so that a refused call can be told from a
 * finished one. The writing tests put images into files in memory and read them back, both scaled
 * and as stored. The rest call the small conversions directly, with cvalues_ set by the test that
 * needs it.
 */
#include "images/images.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include <numeric>
#include <string>
#include <vector>

#include "imagevalues/imagevalues.h"
#include "testing/captured.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// An image of 3 by 2 pixels, whose kernel reaches far beyond it.
std::vector<double> convolved(const std::string& border, int kernelRows = 3) {
    const std::vector<double> image = {1, 2, 4, 8, 16, 32};
    std::vector<double> kernel(33), result(image.size(), -1);
    // Weights from 1 to 33 are all different, so a flipped kernel would give other sums.
    std::iota(kernel.begin(), kernel.end(), 1);
    // The kernel reaches five columns to each side of an image only three wide, so folding has to
    // work beyond one width.
    const int columns = 3, rows = 2, kernelColumns = 11;
    const double constant = 10;
    convolve_(image.data(), &columns, &rows, kernel.data(), nullptr, &kernelColumns, &kernelRows,
              border.c_str(), &constant, result.data(), static_cast<int>(border.size()));
    return result;
}

}  // namespace

TEST(Images, AreConvolvedAcrossTheirBorders) {
    // For the first constant case, the weights add up to 561, which makes 5610 with 10 everywhere.
    // The first image row under weights 17 to 19 changes that by -411, the second under 28 to 30
    // by 778: 5977.
    const struct {
        std::string border;
        std::vector<double> result;
    } cases[] = {
        {"CONSTANT", {5977, 5974, 5971, 5944, 5941, 5938}},
        {"NEAREST", {6358, 7119, 7850, 9515, 10647, 11728}},
        {"REFLECT", {6589, 6242, 5828, 9746, 9210, 8614}},
        {"WRAP", {7871, 7412, 6970, 4630, 4360, 4100}},
    };
    // The blanks stand for the padding of a longer character variable.
    for (const auto& [border, result] : cases)
        EXPECT_EQ(convolved(border + "  "), result) << border;
}

TEST(Images, AreLeftAloneByWrongKernelsAndBorders) {
    const std::vector<double> untouched(6, -1);
    // Border words are compared with their case, so "wrap" is unknown.
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(convolved("wrap"), untouched); }), HasSubstr("wrap"));
    EXPECT_THAT(errorsOf([&] { EXPECT_EQ(convolved("WRAP", 2), untouched); }),
                HasSubstr("11 by 2"));
}

TEST(Images, AreWrittenWithTheirScale) {
    // Takes both ways through defineImage: an HDU without a header, and one whose size, type and
    // number of axes must change while KEPT stays.
    for (const bool hasHeader : {false, true}) {
        fitsfile* file = nullptr;
        int status = 0;
        fits_create_file(&file, "mem://", &status);
        long oldSizes[] = {7};
        if (hasHeader) {
            fits_create_img(file, 8, 1, oldSizes, &status);
            fits_write_key_lng(file, "KEPT", 1, nullptr, &status);
        }
        const int unit = CFITS2Unit(file), bitpix = 16, none = 0, one = 1, columns = 3, rows = 2;
        const double scale = 0.5, zero = 10, image[] = {10, 10.5, 11, -3, 0, 1000};
        putimage_(&unit, &bitpix, &none, &one, &scale, &zero, &columns, &rows, image, &status);
        fits_flush_file(file, &status);

        int type = 0, axes = 0;
        long sizes[2] = {}, kept = 0;
        double values[6] = {};
        short stored[6] = {};
        fits_get_img_param(file, 2, &type, &axes, sizes, &status);
        fits_read_img(file, TDOUBLE, 1, 6, nullptr, values, nullptr, &status);
        // Turns the scaling off, so that the next read gives the numbers as stored.
        fits_set_bscale(file, 1, 0, &status);
        fits_read_img(file, TSHORT, 1, 6, nullptr, stored, nullptr, &status);
        if (hasHeader) fits_read_key_lng(file, "KEPT", &kept, nullptr, &status);
        fits_close_file(file, &status);
        EXPECT_EQ(status, 0);
        EXPECT_EQ(type, 16);
        EXPECT_THAT(sizes, ElementsAre(3, 2));
        EXPECT_THAT(values, testing::ElementsAreArray(image));
        // -3 is stored as (-3 - 10) / 0.5 = -26.
        EXPECT_THAT(stored, ElementsAre(0, 1, 2, -26, -20, 1980));
    }
}

TEST(Images, OfWholeNumbersAreRounded) {
    fitsfile* file = nullptr;
    int status = 0;
    fits_create_file(&file, "mem://", &status);
    const int unit = CFITS2Unit(file), bitpix = 16, none = 0, one = 1, columns = 2;
    const double scale = 1, zero = 0, image[] = {0.9, -1.6};
    putimage_(&unit, &bitpix, &none, &one, &scale, &zero, &columns, &one, image, &status);
    short stored[2] = {};
    fits_read_img(file, TSHORT, 1, 2, nullptr, stored, nullptr, &status);
    fits_close_file(file, &status);
    EXPECT_EQ(status, 0);
    // Cutting off the fractions would have given 0 and -1.
    EXPECT_THAT(stored, ElementsAre(1, -2));
}

TEST(Images, HaveCoordinates) {
    // Axis 1 has zero 0, step 1 and reference pixel 0, so confusing the axes would leave 14 as 14.
    cvalues_ = {{0, 10}, {1, 2}, {0, 5}};
    const int axis = 2, position = 1, length = 0;
    const double value = 14, pixel = 7;
    EXPECT_EQ(datatopix_(&value, &axis, &position), 7);
    EXPECT_EQ(datatopix_(&value, &axis, &length), 7);
    EXPECT_EQ(pixtodata_(&pixel, &axis, &position), 14);
    EXPECT_EQ(pixtodata_(&pixel, &axis, &length), 14);
    // CD1_1 and EQUINOX aren't among the roots, and CRV is only part of one.
    const std::pair<std::string, int> keywords[] = {
        {"CRPIX1", 1}, {"OPTIC2  ", 1}, {"CD1_1", 0}, {"EQUINOX", 0}, {"CRV", 0}};
    for (const auto& [name, isCoordinate] : keywords)
        EXPECT_EQ(goodwcs_(name.c_str(), static_cast<int>(name.size())), isCoordinate) << name;
}

TEST(Images, HaveDataTypes) {
    // Belongs to no data type, so it shows that bitpix wasn't touched.
    constexpr int before = 99;
    const struct {
        std::string word;
        int bitpix, status;
    } cases[] = {{"INTEGER", 32, 0}, {"SHORT ", 16, 0}, {"8", 8, 0},        {"E", -32, 0},
                 {"-64", -64, 0},    {"-", before, 0},  {"   ", before, 0}, {"real", before, 1}};
    for (const auto& [word, expected, expectedStatus] : cases) {
        // Starting at -1 checks that status is set on success, too.
        int bitpix = before, status = -1;
        const std::string errors = errorsOf(
            [&] { dataty_(word.c_str(), &bitpix, &status, static_cast<int>(word.size())); });
        EXPECT_EQ(bitpix, expected) << word;
        EXPECT_EQ(status, expectedStatus) << word;
        // The message must appear exactly when status is 1.
        EXPECT_EQ(errors.find(" Unknown datatype: real") != errors.npos, expectedStatus == 1);
    }
}

TEST(Numbers, AreSplitAndJoined) {
    const int split = 1, join = 2;
    // 3e10 is beyond the range of int, so its whole part is 0.
    for (const auto& [value, whole] : {std::pair(-2.5, -2), {7.25, 7}, {3e10, 0}}) {
        double number = value, fraction = 0;
        int integer = -1;
        d2if_(&number, &integer, &fraction, &split);
        EXPECT_EQ(integer, whole);
        EXPECT_EQ(fraction, value - whole);
        // Cleared so that the value can only come back from its two parts.
        number = 0;
        d2if_(&number, &integer, &fraction, &join);
        EXPECT_EQ(number, value);
    }
}
