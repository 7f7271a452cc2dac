/// The linear coordinates of an image, which older tools and their libraries share in one block.
#pragma once

#include <cstddef>

struct ImageValues {
    double crval[2];  ///< at the reference pixels
    double cdelt[2];  ///< for each pixel
    int crpix[2];     ///< the reference pixels
};
static_assert(sizeof(ImageValues) == 40 && offsetof(ImageValues, crpix) == 32);

#pragma GCC visibility push(default)
extern "C" {
/// Weak, since each program and library that uses it brings it; the process has one.
__attribute__((weak)) ImageValues cvalues_;
}
#pragma GCC visibility pop
