/*
 * Creates images and gives access to single pixels, counted from 0. Values are held as doubles
 * whatever the FITS type, with a separate flag for each null pixel, and both lie in one block row
 * after row, so that data[0] and nullFlags[0] reach the whole image. Reads outside the image give
 * outsideValue and writes there are ignored. NaN stands for null at this interface: reading a null
 * pixel gives it, and storing it sets the flag.
 */
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <new>
#include <vector>

#include "korbimo.h"
#include "wholenumber.h"

namespace {
std::size_t pixelCount(long width, long height) {
    long count = 0;
    // Negative and overflowing sizes end in an exception before anything is allocated; readImage
    // turns that into a status.
    if (width < 0 || height < 0 || __builtin_mul_overflow(width, height, &count))
        throw std::bad_array_new_length();
    return count;
}

/// An image record with what its pointers lead to.
struct StoredImage : PixelImage {
    // The vectors start as zeros, so a new image has no null pixels. The flags take their size
    // from the values, which have to be declared first.
    StoredImage(long columns, long rows, int type)
        : PixelImage(),
          values(pixelCount(columns, rows)),
          flags(values.size()),
          valueRows(rows),
          flagRows(rows) {
        for (long row = 0; row < rows; ++row) {
            // The rows point into this object's own vectors, so a copy of it would still lead to
            // the old pixels.
            valueRows[row] = values.data() + row * columns;
            flagRows[row] = flags.data() + row * columns;
        }
        data = valueRows.data();
        nullFlags = flagRows.data();
        width = columns;
        height = rows;
        dataType = type;
        bscale = 1;
    }

    std::vector<double> values;
    std::vector<char> flags;
    std::vector<double*> valueRows;
    std::vector<char*> flagRows;
};

// Floating-point types have negative codes and take no BLANK, hence the last test. For example, -1
// fits 16 bits but not a byte.
bool fits(int value, int dataType) {
    if (dataType == BYTE_IMG) return value >= 0 && value <= UINT8_MAX;
    if (dataType == SHORT_IMG) return value >= INT16_MIN && value <= INT16_MAX;
    return dataType > 0;
}
}  // namespace

PixelImage* allocateImage(long width, long height, int dataType) {
    return new StoredImage(width, height, dataType);
}

// Takes over scaling and blank but no pixels; a dataType of 0 means the model's. A blank that
// doesn't fit the new type is left out.
PixelImage* allocateSimilarImage(long width, long height, const PixelImage* model, int dataType) {
    PixelImage* image = allocateImage(width, height, dataType ? dataType : model->dataType);
    image->bzero = model->bzero;
    image->bscale = model->bscale;
    if (model->blankSet) suggestBlankForImage(image, model->blank);
    return image;
}

// The cast requires an image that came from allocateImage.
void destroyImage(PixelImage* image) { delete static_cast<StoredImage*>(image); }

int isInImage(const PixelImage* image, int column, int row) {
    return column >= 0 && column < image->width && row >= 0 && row < image->height;
}

int imageIsNull(const PixelImage* image, int column, int row) {
    if (!isInImage(image, column, row)) return std::isnan(image->outsideValue);
    return image->nullFlags[row][column] != 0;
}

double getImagePixel(const PixelImage* image, int column, int row) {
    if (!isInImage(image, column, row)) return image->outsideValue;
    return image->nullFlags[row][column] ? getNaN() : image->data[row][column];
}

// Bilinear between pixel centres at whole coordinates: at x = 2.25, y = 1, values of 10 and 14 in
// columns 2 and 3 give 11. Within one pixel of the edge, outsideValue is blended in.
double interpolateImagePixel(const PixelImage* image, double x, double y) {
    // A NaN coordinate fails these comparisons too, so the casts below get numbers near the image.
    const bool nearImage = x > -1 && x < image->width && y > -1 && y < image->height;
    if (!nearImage) return image->outsideValue;
    const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    const double dx = x - column, dy = y - row;
    // A neighbour without weight isn't read, so that it may be null.
    const auto inRow = [&](int line) {
        const double left = getImagePixel(image, column, line);
        return dx == 0 ? left : left + dx * (getImagePixel(image, column + 1, line) - left);
    };
    const double lower = inRow(row);
    return dy == 0 ? lower : lower + dy * (inRow(row + 1) - lower);
}

void setImagePixel(PixelImage* image, int column, int row, double value) {
    if (!isInImage(image, column, row)) return;
    if (std::isnan(value))
        setImageNull(image, column, row);
    else
        image->data[row][column] = value;
}

void setImageNull(PixelImage* image, int column, int row) {
    if (!isInImage(image, column, row)) return;
    image->nullFlags[row][column] = 1;
    image->hasNulls = 1;
}

void incrementImagePixel(PixelImage* image, int column, int row, double increment) {
    // The first test is needed although imageIsNull takes places outside: it says no there unless
    // outsideValue is NaN.
    if (!isInImage(image, column, row) || imageIsNull(image, column, row)) return;
    if (std::isnan(increment))
        setImageNull(image, column, row);
    else
        image->data[row][column] += increment;
}

void flagImagePixel(PixelImage* image, int column, int row, long flags) {
    if (!isInImage(image, column, row) || imageIsNull(image, column, row)) return;
    double& value = image->data[row][column];
    // Sets bits in a pixel used as an integer mask: 5 with flags 2 becomes 7, and repeating it
    // changes nothing. A value that wholeNumber can't convert becomes null.
    if (const auto old = korbimo::wholeNumber(value))
        value = static_cast<double>(*old | flags);
    else
        setImageNull(image, column, row);
}

void suggestBlankForImage(PixelImage* image, int blank) {
    // A blank that doesn't fit also withdraws an earlier suggestion.
    image->blankSet = fits(blank, image->dataType);
    if (image->blankSet) image->blank = blank;
}

// The type of the values in memory, not in the file; CFITSIO converts between them.
int getFITSImageDataType(const PixelImage*) { return TDOUBLE; }

double getNaN() {
    static const double nan = [] {
        const double allBits = std::bit_cast<double>(~std::uint64_t{0});
        // A NaN differs from itself, so equality shows that the bits mean something else here.
        // Being in a static's initialiser, the warning appears at most once.
        if (allBits == allBits)
            std::fputs(
                "Warning: This machine does not use IEEE floating point numbers.\n"
                "Null pixel values will not be handled correctly\n",
                stderr);
        return allBits;
    }();
    return nan;
}
