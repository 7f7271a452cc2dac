/*
 * Converts floating-point numbers between the two byte orders by reversing their bytes. Reversing
 * twice restores the order, so each host function does the same as its net counterpart.
 */
#include "norvbytes.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

static_assert(std::endian::native == std::endian::little, "else the orders are the same");

template <typename Number>
Number reversed(Number number) {
    // For 1.0f the bytes 00 00 80 3F become 3F 80 00 00.
    auto bytes = std::bit_cast<std::array<unsigned char, sizeof(Number)>>(number);
    std::reverse(bytes.begin(), bytes.end());
    return std::bit_cast<Number>(bytes);
}

template <typename Number>
void reverseEach(Number* values, int n) {
    // A negative n becomes 0 and so an empty range.
    std::transform(values, values + std::max(n, 0), values, reversed<Number>);
}

}  // namespace

double norv_hostdouble(double network) { return reversed(network); }
double norv_netdouble(double host) { return reversed(host); }
float norv_hostfloat(float network) { return reversed(network); }
float norv_netfloat(float host) { return reversed(host); }

void norv_hostdouble_array(double* values, int n) { reverseEach(values, n); }
void norv_netdouble_array(double* values, int n) { reverseEach(values, n); }
void norv_hostfloat_array(float* values, int n) { reverseEach(values, n); }
void norv_netfloat_array(float* values, int n) { reverseEach(values, n); }
