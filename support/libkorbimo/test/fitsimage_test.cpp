/*
 * Writes images to FITS files, reads them back and checks pixels, keywords and messages, above all
 * for nulls. The fixture works on one path in a scratch folder and has at most one file open:
 * newFile and openFile close the previous one first. write closes its file, so that it is complete
 * before key or read looks at it, while read leaves its file open until the next call or TearDown.
 */
#include <cmath>
#include <cstdlib>
#include <gmock/gmock.h>
#include <numeric>
#include <optional>

#include "images.h"
#include "tessvar.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::NanSensitiveDoubleEq;

namespace {
class FitsImage : public testing::Test {
protected:
    void TearDown() override { closeFile(); }

    // Clears file_ as well, so that calling it again, as TearDown may, does nothing.
    void closeFile() {
        int status = 0;
        if (file_) fits_close_file(file_, &status);
        file_ = nullptr;
        EXPECT_EQ(status, 0);
    }

    fitsfile* newFile() {
        closeFile();
        int status = 0;
        // The exclamation mark tells CFITSIO to replace an existing file, which tests that write
        // repeatedly need.
        fits_create_file(&file_, ("!" + path()).c_str(), &status);
        EXPECT_EQ(status, 0);
        return file_;
    }

    fitsfile* openFile() {
        closeFile();
        int status = 0;
        // Opened for reading alone, which EndsAFailedWrite relies on to make a write fail.
        fits_open_file(&file_, path().c_str(), READONLY, &status);
        EXPECT_EQ(status, 0);
        return file_;
    }

    void write(const ImagePointer& image) {
        writeFITSImage(newFile(), image.get());
        closeFile();
    }

    ImagePointer read(bool nullsToZero = false) {
        return {readFITSImage(openFile(), nullsToZero), destroyImage};
    }

    std::string path() const { return folder_ / "image.fits"; }
    std::optional<std::string> key(const char* name) const { return readKey(path(), "", name); }

    ScratchFolder folder_;
    fitsfile* file_ = nullptr;
};

int statusOfWriting(fitsfile* file, const PixelImage* image) {
    // setjmp gives 0 at first. When att_fatal jumps back here it gives the status, which ends the
    // function without a second attempt.
    if (const int status = setjmp(*att_fatal_jump_buffer())) return status;
    writeFITSImage(file, image);
    return 0;
}

Rows allByteValuesAndANull() {
    // The null comes first, then 0 to 255, which leaves no byte value free to stand for it.
    std::vector<double> row(257, NAN);
    std::iota(row.begin() + 1, row.end(), 0);
    return {row};
}
}  // namespace

TEST_F(FitsImage, MarksNullsByAValueThatNoPixelHas) {
    // For shorts the expected values show the order of choice: a free suggestion, then -1, the
    // lowest, the highest, then upwards from the lowest. With -1, -32768, 32767 and -32767 taken,
    // that leads to -32766.
    const struct {
        const char* image;
        int dataType;
        std::vector<double> row;
        std::optional<int> suggested;
        const char* blank;
    } cases[] = {
        {"bytes", BYTE_IMG, {NAN, 0, 1}, {}, "255"},
        {"bytes up to 255", BYTE_IMG, {NAN, 255, 254}, {}, "253"},
        {"shorts", SHORT_IMG, {NAN, 0}, {}, "-1"},
        {"shorts with -1", SHORT_IMG, {NAN, -1}, {}, "-32768"},
        {"shorts with -1 and the lowest", SHORT_IMG, {NAN, -1, -32768}, {}, "32767"},
        {"shorts with all usual ones", SHORT_IMG, {NAN, -1, -32768, -32767, 32767}, {}, "-32766"},
        {"ints with -1", LONG_IMG, {NAN, -1}, {}, "-2147483648"},
        {"suggested and free", SHORT_IMG, {NAN, 0}, 99, "99"},
        {"suggested but used", SHORT_IMG, {NAN, 99}, 99, "-1"},
        {"long integers", LONGLONG_IMG, {NAN, -1, 1e15, -1e15}, {}, "-2147483647"},
    };
    for (const auto& expected : cases) {
        const ImagePointer image = makeImage({expected.row}, expected.dataType);
        if (expected.suggested) suggestBlankForImage(image.get(), *expected.suggested);
        write(image);
        EXPECT_EQ(key("BLANK"), expected.blank) << expected.image;
        const ImagePointer copy = read();
        // Stops the test here, because the comparison below needs an image.
        ASSERT_TRUE(copy) << expected.image;
        EXPECT_THAT(pixels(copy), testing::Pointwise(testing::NanSensitiveDoubleEq(), expected.row))
            << expected.image;
    }
}

TEST_F(FitsImage, WritesNullsAsZeroWhenEveryValueIsUsed) {
    // Capturing has to start before the write that prints the messages.
    testing::internal::CaptureStderr();
    write(makeImage(allByteValuesAndANull(), BYTE_IMG));
    // The message counts columns and rows from 1, so pixel (0, 0) appears as 1 1.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Couldn't find an unused pixel value for BLANK\n"
              "The following null pixels will be set to zero:\n"
              "1 1\n");
    EXPECT_EQ(key("BLANK"), std::nullopt);
    const ImagePointer copy = read();
    EXPECT_EQ(getImagePixel(copy.get(), 0, 0), 0);
    EXPECT_EQ(getImagePixel(copy.get(), 256, 0), 255);
}

TEST_F(FitsImage, KeepsTheScalingOfIntegers) {
    const ImagePointer image = makeImage({{0, 65534}, {NAN, 40000}}, SHORT_IMG);
    // With these, 0 is stored as (0 - 32768) / 2 = -16384, 40000 as 3616 and 65534 as 16383, which
    // all fit a short although two of the values themselves don't.
    image->bzero = 32768;
    image->bscale = 2;
    write(image);
    const ImagePointer copy = read();
    EXPECT_EQ(copy->bzero, 32768);
    EXPECT_EQ(copy->bscale, 2);
    EXPECT_THAT(pixels(copy), ElementsAre(0, 65534, NanSensitiveDoubleEq(NAN), 40000));

    int** stored = read_unscaled_fits_pixels(openFile());
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored[0][0], -16384);
    EXPECT_EQ(stored[1][1], 3616);
    // The first row holds the block, and its address is read from the array of rows, so it must go
    // first.
    std::free(stored[0]);
    std::free(stored);
}

TEST_F(FitsImage, RoundsToWholeNumbers) {
    // Cutting off the fractions would give 0 and -1 instead.
    write(makeImage({{0.9, -1.6, NAN}}, SHORT_IMG));
    EXPECT_THAT(pixels(read()), ElementsAre(1, -2, NanSensitiveDoubleEq(NAN)));
}

TEST_F(FitsImage, IgnoresWhatANullPixelHeldBefore) {
    // 1e9 doesn't fit a short, so the write must not try to convert what was left under the null.
    const ImagePointer image = makeImage({{1e9, 5}}, SHORT_IMG);
    setImageNull(image.get(), 0, 0);
    write(image);
    EXPECT_THAT(pixels(read()), ElementsAre(NanSensitiveDoubleEq(NAN), 5));
}

TEST_F(FitsImage, WritesNullsAmongFloatsAsNaN) {
    write(makeImage({{0.5, NAN}}, FLOAT_IMG));
    EXPECT_EQ(key("BLANK"), std::nullopt);
    EXPECT_THAT(pixels(read()), ElementsAre(0.5, NanSensitiveDoubleEq(NAN)));
    // Reads the same file again, now with the null turned into an ordinary 0.
    const ImagePointer withZeros = read(true);
    EXPECT_THAT(pixels(withZeros), ElementsAre(0.5, 0));
    EXPECT_FALSE(withZeros->hasNulls);
}

TEST_F(FitsImage, GivesNoImageWhereThereIsNone) {
    // A single axis, where an image needs two.
    long sizes[] = {5};
    int status = 0;
    fits_create_img(newFile(), SHORT_IMG, 1, sizes, &status);
    testing::internal::CaptureStderr();
    EXPECT_FALSE(read());
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("NAXIS"));

    // The open file has to be closed before another takes its path.
    closeFile();
    writeFits(path(), {FitsTable("EVENTS", {{"TIME", "1D"}})});
    // The table is the second HDU. status hasn't been reset since fits_create_img, so the check
    // below covers both calls.
    fits_movabs_hdu(openFile(), 2, nullptr, &status);
    ASSERT_EQ(status, 0);
    // Uses file_ directly, because read would reopen the file at its first HDU.
    EXPECT_FALSE(readFITSImage(file_, 0));
}

TEST_F(FitsImage, EndsAFailedWrite) {
    write(makeImage({{1}}));
    testing::internal::CaptureStderr();
    // The file exists but is open for reading alone, for which CFITSIO's status is 112. The 1 is
    // what att_fatal was given.
    EXPECT_EQ(statusOfWriting(openFile(), makeImage({{1}}).get()), 1);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("Error writing image status=112"));
}
