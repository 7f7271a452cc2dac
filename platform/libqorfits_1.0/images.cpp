/*
 * Moves two-dimensional images between an HDU and vectors of rows, for five pixel types. Reading
 * checks the axes and then fetches one row at a time; writing flattens the rows, makes or resizes
 * the HDU, writes the scaling keywords and then all pixels in one call. CFITSIO applies the
 * scaling in both directions, so callers handle true values only.
 */
#include <type_traits>

#include "errors.h"
#include "file.h"

namespace qorfits {
namespace {

/// CFITSIO's name for a type in memory.
template <typename T>
constexpr int memoryType = std::is_floating_point_v<T> ? (sizeof(T) == 4 ? TFLOAT : TDOUBLE)
                           : sizeof(T) == 2            ? TSHORT
                           : sizeof(T) == 4            ? TINT
                                                       : TLONGLONG;
/// BITPIX of the image that stores it.
template <typename T>
constexpr int imageType = (std::is_floating_point_v<T> ? -8 : 8) * static_cast<int>(sizeof(T));

/// All pixels, the first axis fastest.
template <typename T>
std::vector<T> flatten(const Img2d<T>& rows) {
    std::vector<T> pixels;
    for (const std::vector<T>& row : rows) {
        // Rows of unequal length would shift all later pixels. Without rows the loop doesn't run,
        // so rows[0] is never touched.
        if (row.size() != rows[0].size()) fail("an image needs rows of one length");
        pixels.insert(pixels.end(), row.begin(), row.end());
    }
    return pixels;
}

// Must run before the pixels are written: fits_set_hdustruc makes CFITSIO take up the new
// keywords, by which it then scales. With zero 2 and scale 4 a pixel of 10 is stored as 2.
void writeScaling(fitsfile* image, int type, double zero, double scale, const long long* null,
                  int* status) {
    if (zero != 0 || scale != 1) {
        fits_write_key_dbl(image, "BSCALE", scale, -15, "value = stored * BSCALE + BZERO", status);
        fits_write_key_dbl(image, "BZERO", zero, -15, "", status);
    }
    // BLANK belongs to whole-number images only, whose BITPIX is positive; floating-point ones
    // store NaN.
    if (null && type > 0) fits_write_key_lng(image, "BLANK", *null, "stored null value", status);
    fits_set_hdustruc(image, status);
}

}  // namespace

template <typename T>
void readImage(FilePtr handle, Img2d<T>& rows, long long& xsize, long long& ysize) {
    QorFitsFile& file = opened(handle);
    fitsfile* image = file.toReadKeywords();
    int status = 0, axes = 0, type = 0, hasNulls = 0;
    LONGLONG sizes[2] = {0, 0};
    fits_get_img_paramll(image, 2, &type, &axes, sizes, &status);
    // axes is the true number even if it exceeds the two sizes asked for, so a cube is refused
    // here.
    if (status || axes != 2) fail(file.origin() + " is not an image with two axes");
    if (sizes[0] < 1 || sizes[1] < 1) fail(file.origin() + " has no pixels");
    // Row by row, so that a header that promises too much finds the file's end before the memory's.
    rows.clear();
    // Among stored floats CFITSIO would also take infinity for undefined, and tiny ones for 0. In
    // a packed image they may be whole numbers.
    const bool needsNaN =
        std::is_floating_point_v<T> && (type > 0 || fits_is_compressed_image(image, &status));
    // For whole-number types this is merely 0, but needsNaN is false for them and it isn't passed
    // on.
    T nan = std::numeric_limits<T>::quiet_NaN();
    // CFITSIO counts pixels from 1: with 100 to a row, the third row starts at pixel 201. An error
    // ends the loop, and the check below reports it.
    for (LONGLONG row = 0; row < sizes[1] && status == 0; ++row)
        fits_read_img(image, memoryType<T>, row * sizes[0] + 1, sizes[0], needsNaN ? &nan : nullptr,
                      rows.emplace_back(sizes[0]).data(), &hasNulls, &status);
    check(status, "reading the image in " + file.where());
    xsize = sizes[0];
    ysize = sizes[1];
}

template <typename T>
void writeImage(FilePtr handle, const std::string& extension, const Img2d<T>& rows, double zero,
                double scale, const long long* null) {
    QorFitsFile& file = opened(handle);
    std::vector<T> pixels = flatten(rows);
    const auto height = static_cast<LONGLONG>(rows.size());
    // Three rows of five pixels give the sizes 5 and 3, as NAXIS1 is the length of a row. No rows
    // give 0 and 0.
    LONGLONG sizes[2] = {height > 0 ? static_cast<LONGLONG>(rows[0].size()) : 0, height};
    int status = 0;
    fitsfile* image = extension.empty() ? file.toChange() : file.toAddHdu();
    if (extension.empty())
        fits_resize_imgll(image, imageType<T>, 2, sizes, &status);
    else
        fits_create_imgll(image, imageType<T>, 2, sizes, &status);
    if (!extension.empty())
        fits_write_key_str(image, "EXTNAME", extension.c_str(), "name of this image", &status);
    // The HDU has its type and size by now but no pixels yet, which is the only moment when the
    // scaling can be set for them.
    writeScaling(image, imageType<T>, zero, scale, null, &status);
    // One number serves twice: pixels equal to it count as null, and BLANK records it as what is
    // stored for them, without scaling.
    T nullPixel = null ? static_cast<T>(*null) : T();
    if (null)
        fits_write_imgnull(image, memoryType<T>, 1, static_cast<LONGLONG>(pixels.size()),
                           pixels.data(), &nullPixel, &status);
    else
        fits_write_img(image, memoryType<T>, 1, static_cast<LONGLONG>(pixels.size()), pixels.data(),
                       &status);
    check(status, "writing an image into " + file.where());
    file.noteChange(HeaderUpdates::Part::all);
}

// The header's visibility pragma doesn't reach template instantiations.
#define EXPORTED template __attribute__((visibility("default")))
#define QORFITS_IMAGE(T)                                                                   \
    EXPORTED void readImage(FilePtr, Img2d<T>&, long long&, long long&);                   \
    EXPORTED void writeImage(FilePtr, const std::string&, const Img2d<T>&, double, double, \
                             const long long*);
// The templates are defined here and not in the header, so a caller can link only with the types
// in this list. A new pixel type needs a line here, and memoryType and imageType must suit it.
QORFITS_IMAGE(short)
QORFITS_IMAGE(int)
QORFITS_IMAGE(long long)
QORFITS_IMAGE(float)
QORFITS_IMAGE(double)

}  // namespace qorfits
