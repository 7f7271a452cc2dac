/// An image of counts that is painted with the footprints of detector pixels.
#pragma once

#include <cstdint>

/// Columns and rows count from 0, and a pixel's centre has whole coordinates.
struct FootprintImage {
    std::int32_t width, height;
    std::int32_t npixels;
    std::int32_t** rows;  ///< into one block of all pixels
};

#pragma GCC visibility push(default)
extern "C" {

/// An image whose pixels aren't cleared; null when there is no memory.
FootprintImage* allocateImage(int width, int height);
void releaseImage(FootprintImage* image);
void blankImage(FootprintImage* image, int value);

// A polygon has n corners; x and y hold n + 1 values, as the last one repeats the first.

/// Adds the value to all pixels whose centres lie inside.
void incrementConvexPolygonInImage(FootprintImage* image, const double* x, const double* y, int n,
                                   int value);
/// 1 inside, else 0. Of points on an upright edge, those on the right side are inside; on a level
/// one, none is.
int isInPolygon(const double* x, const double* y, int n, double px, double py);
}
#pragma GCC visibility pop
