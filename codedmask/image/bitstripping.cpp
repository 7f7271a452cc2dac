/*
 * Cuts the pixels of an image down to few significant bits, in place. Method 2 keeps nbits of each
 * value; method 1 lets bitsAbove add the bits by which the value exceeds its error. Pixels equal
 * to nullval stay as they are.
 */
#include <algorithm>
#include <cmath>

#include "imagerecord.h"

namespace {

/// Keeps so many significant bits.
float rounded(float value, int bits) {
    if (bits >= 24 || !std::isfinite(value)) return value;
    int exponent = 0;
    const double mantissa = std::frexp(static_cast<double>(value), &exponent);
    // For 3 bits, 11 = 0.6875 * 2^4 is scaled to 5.5, which rint takes to the even 6, and 6 / 8 *
    // 2^4 gives 12.
    const float scale = std::ldexp(1.0f, bits);
    return std::ldexp(static_cast<float>(std::rint(mantissa * scale)) / scale, exponent);
}

/// The significant bits of a value that are above its error, and so many more.
int bitsAbove(float error, float value, int bits) {
    int exponent = 0;
    const float ratio = value / error;
    if (!std::isfinite(ratio)) return 24;
    // A value of 10 with an error of 1 has the exponent 4, so that nbits = 2 keeps 6 bits.
    std::frexp(ratio, &exponent);
    return std::max(bits + exponent, 0);
}

}  // namespace

int image_stripbits(int nbits, image_record* image, const image_record* errors, int method,
                    float nullval) {
    if (nbits <= 0) return 0;
    if (method != 1 && method != 2) return -1;
    for (std::size_t i = 0; i < tresvik::pixelCount(*image); ++i) {
        float& pixel = image->data[i];
        if (pixel == nullval) continue;
        if (method == 2) {
            pixel = rounded(pixel, nbits);
            continue;
        }
        const float error = errors ? errors->data[i] : 1;
        if (error == nullval || error == 0 || std::isnan(error)) continue;
        pixel = rounded(pixel, bitsAbove(error, pixel, nbits));
    }
    return 0;
}
