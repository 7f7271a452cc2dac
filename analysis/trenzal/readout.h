/// Times of the camera's read-out modes, in seconds, and places on its sky image.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
extern "C" {

/// The time per pixel of a frame; 1 for a count that is too small.
int TimePix(int npix, double* out, double t0, double t1);
/// The time per row.
void TimeRow(double* out, double t0, double t1);
void WTTimeTag(int index, int offset, double* out, double t0, double trow);
void WTTimeTagFirstFrame(double* out, double t0, double trow);
void PDTimeTag(int mode, int a, int b, int c, double* out, double t0, double tpix);
/// Of the possible numbers of pixels the one that fits the interval. Returns 0.
int CalculateNPixels(int* out, double t0, double t1);

/// The pixel of a position. All angles are in degrees, pixsize too. Returns 1 outside the image.
int RADec2XY(int xsize, int ysize, double* x, double* y, double ra, double dec, double ranom,
             double decnom, double roll, double pixsize);

/// Makes each -1 of a column a null. Returns 1 for a failure.
int SetDoubleColumnToNull(fitsfile* fp, unsigned nrows, int colnum);
}
#pragma GCC visibility pop
