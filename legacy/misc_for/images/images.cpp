/*
 * Offers older tools a set of separate image routines, called with pointers and blank-padded
 * words. convolve_ checks its arguments before quvels::correlate does the work, and putimage_
 * shapes the HDU, sets its scale and then writes. Only datatopix_ and pixtodata_ share state: both
 * read the block cvalues_, which must be filled before.
 */
#include "images.h"

#include <fitsio.h>

#include <algorithm>
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "correlation.h"
#include "fitscalls/fitscalls.h"
#include "imagevalues/imagevalues.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"

namespace {

// Each has five letters, as goodwcs_ compares exactly that many.
constexpr std::string_view coordinateRoots[] = {"CRVAL", "CRPIX", "CDELT", "CTYPE",
                                                "CUNIT", "CROTA", "OPTIC"};

struct DataType {
    std::string_view word;
    int bitpix;
};
constexpr DataType dataTypes[] = {
    {"8", 8},      {"B", 8},       {"16", 16},   {"I", 16},  {"SHORT", 16},   {"32", 32},
    {"J", 32},     {"LONG", 32},   {"-32", -32}, {"R", -32}, {"E", -32},      {"F", -32},
    {"REAL", -32}, {"FLOAT", -32}, {"-64", -64}, {"D", -64}, {"DOUBLE", -64},
};

/// Nothing for an unknown word.
std::optional<int> bitpixOf(std::string_view word) {
    // Any word that begins with INT counts, so INT and INTEGER need no entries in the table.
    if (word.starts_with("INT")) return 32;
    const auto* found = std::ranges::find(dataTypes, word, &DataType::word);
    if (found == std::end(dataTypes)) return std::nullopt;
    return found->bitpix;
}

/// An HDU without a header gets one; another becomes an image of this form.
void defineImage(fitsfile* file, int bitpix, long groupParameters, long groups, long* sizes,
                 int* status) {
    // No keywords means that the HDU has no header yet. The group arguments matter only then, as
    // resizing doesn't take them.
    int keywords = 0;
    fits_get_hdrspace(file, &keywords, nullptr, status);
    if (keywords == 0)
        fits_write_grphdr(file, 1, bitpix, 2, sizes, groupParameters, groups, 1, status);
    else
        fits_resize_img(file, bitpix, 2, sizes, status);
}

}  // namespace

void convolve_(const double* image, const int* columns, const int* rows, const double* kernel,
               double*, const int* kernelColumns, const int* kernelRows, const char* border,
               const double* constant, double* result, int borderLength) {
    const std::string word = cfaces::fromPadded(border, borderLength);
    const auto known = quvels::toBorder(word);
    if (!known) return jyv::error("convolve: unknown border mode " + word);
    // An odd size gives the kernel a middle pixel to put on the image's.
    const auto isOdd = [](int size) { return size > 0 && size % 2 == 1; };
    if (!isOdd(*kernelColumns) || !isOdd(*kernelRows))
        return jyv::error("convolve: the kernel's sizes must be odd, not " +
                          std::to_string(*kernelColumns) + " by " + std::to_string(*kernelRows));
    // Comes after the checks, so wrong arguments are reported even for an empty image.
    if (*columns < 1 || *rows < 1) return;
    quvels::correlate({image, *columns, *rows}, {kernel, *kernelColumns, *kernelRows}, *known,
                      *constant, result);
}

void putimage_(const int* unit, const int* bitpix, const int* groupParameters, const int* groups,
               const double* scale, const double* zero, const int* columns, const int* rows,
               const double* image, int* status) {
    fitsfile* file = CUnit2FITS(*unit);
    long sizes[] = {*columns, *rows};
    defineImage(file, *bitpix, *groupParameters, *groups, sizes, status);
    // This sets the scaling only for writing through this open file; the keywords below tell later
    // readers. Both must agree: with scale 0.5 and zero 10, the value 1000 is stored as 1980.
    fits_set_bscale(file, *scale, *zero, status);
    // A negative count asks for significant digits in general format, and 17 bring back any double
    // exactly.
    constexpr int digits = -17;
    fits_update_key_dbl(file, "BSCALE", *scale, digits, "value = pixel * BSCALE + BZERO", status);
    fits_update_key_dbl(file, "BZERO", *zero, digits, "value = pixel * BSCALE + BZERO", status);
    if (*status) return;
    // Rounding works on a copy, since the image belongs to the caller.
    std::vector<double> values(image, image + sizes[0] * sizes[1]);
    fitscalls::roundForWriting<double>(file, values);
    fits_write_img_dbl(file, 1, 1, std::ssize(values), values.data(), status);
}

double datatopix_(const double* value, const int* axis, const int* isPosition) {
    // Axis 2 is index 1; any other number means the first axis.
    const int i = *axis == 2;
    if (!*isPosition) return *value / cvalues_.cdelt[i];
    // With crval 10, cdelt 2 and crpix 5, the value 14 is at pixel (14 - 10) / 2 + 5 = 7. A length
    // of 14 is 14 / 2 = 7 pixels.
    return (*value - cvalues_.crval[i]) / cvalues_.cdelt[i] + cvalues_.crpix[i];
}
double pixtodata_(const double* pixel, const int* axis, const int* isPosition) {
    const int i = *axis == 2;
    if (!*isPosition) return *pixel * cvalues_.cdelt[i];
    // Undoes datatopix_: (7 - 5) * 2 + 10 = 14.
    return (*pixel - cvalues_.crpix[i]) * cvalues_.cdelt[i] + cvalues_.crval[i];
}

int goodwcs_(const char* keyword, int length) {
    // CRPIX1 becomes CRPIX, while a shorter keyword such as CRV matches none.
    const std::string root = cfaces::fromPadded(keyword, length).substr(0, 5);
    return std::ranges::find(coordinateRoots, root) != std::end(coordinateRoots);
}

// Unlike the FITS library's, this status is only set: an earlier failure in it is cleared.
void dataty_(const char* type, int* bitpix, int* status, int length) {
    *status = 0;
    const std::string word = cfaces::fromPadded(type, length);
    if (word.empty() || word == "-") return;
    if (const auto known = bitpixOf(word)) {
        *bitpix = *known;
        return;
    }
    constexpr std::size_t lineLength = 80;
    jyv::error((" Unknown datatype: " + word).substr(0, lineLength));
    *status = 1;
}

// The split cuts towards zero: -2.5 gives -2 and -0.5. 3e10 doesn't fit an int and gives 0 and
// 3e10, so joining brings back the same value.
void d2if_(double* value, int* integer, double* fraction, const int* direction) {
    if (*direction != 1) {
        *value = *integer + *fraction;
        return;
    }
    *integer = jyv::toInteger(*value).value_or(0);
    *fraction = *value - *integer;
}

// A count of 0 or less writes nothing, here and in the two below.
void initdoublearray_(double* values, const int* count) { std::fill_n(values, *count, 0.0); }
void initintarray_(int* values, const int* count) { std::fill_n(values, *count, 0); }
void initrealarray_(float* values, const int* count) { std::fill_n(values, *count, 0.0F); }
