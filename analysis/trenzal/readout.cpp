/*
 * Computes times from read-out indices and the image pixel of a sky position, and sets nulls in a
 * FITS column. The time functions are plain arithmetic without state; a caller brings the time per
 * row or pixel to WTTimeTag and PDTimeTag as an argument. RADec2XY lets project lay the position
 * on the tangent plane in pixels, turns the result by the roll and moves it to the middle of the
 * image.
 */
#include "readout.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "arithmetic/angles.h"
#include "fitscalls/fitscalls.h"
#include "reports/reports.h"
#include "zwio.h"

using reports::tell;

namespace {

/// On the plane that touches the sky at the nominal position, with arcs in their true length.
struct PlanePoint {
    double u, v;
};

PlanePoint project(double ra, double dec, double ranom, double decnom, double pixsize) {
    const double distance = angles::radians(ranom - ra);
    const double sinDec = std::sin(angles::radians(dec)), cosDec = std::cos(angles::radians(dec));
    const double sinNom = std::sin(angles::radians(decnom)),
                 cosNom = std::cos(angles::radians(decnom));
    const double cosine = sinDec * sinNom + cosDec * cosNom * std::cos(distance);
    // Rounding can lift the cosine just above 1, where acos gives NaN.
    const double arc = std::acos(std::min(cosine, 1.0));
    if (arc == 0) return {0, 0};
    // Stretches the sine of the arc to the arc itself: a position 1 degree north of the nominal
    // one gets u 0 and v 1 / pixsize.
    const double scale = angles::degrees(arc / std::sin(arc)) / pixsize;
    return {scale * cosDec * std::sin(distance),
            scale * (sinDec * cosNom - cosDec * sinNom * std::cos(distance))};
}

}  // namespace

int TimePix(int npix, double* out, double t0, double t1) {
    constexpr int notCounted = 631;
    if (npix <= notCounted) {
        zovtaq_chat(4, "TimePix: Error: The total number of pixels read is too small.\n");
        return 1;
    }
    *out = (t1 - t0) / (npix - notCounted);
    return 0;
}

void TimeRow(double* out, double t0, double t1) { *out = (t1 - t0) / 599; }

void WTTimeTag(int index, int offset, double* out, double t0, double trow) {
    constexpr int rowsPerStep = 10;
    // Offset 14 gives 615: 61 whole rows back, and the remaining 5 take off 6 * 1.5e-5 s.
    const int rows = offset + 601;
    *out = (index - 0.5 - rows / rowsPerStep) * trow + t0 - 1.5e-5 * (rows % rowsPerStep + 1);
}

void WTTimeTagFirstFrame(double* out, double t0, double trow) { *out = t0 - 0.5 * trow; }

void PDTimeTag(int mode, int a, int b, int c, double* out, double t0, double tpix) {
    const int pixels = mode == 1 ? a - b - c - 1238 : a + b - c - 1839;
    *out = t0 + 1e-5 + pixels * tpix;
}

int CalculateNPixels(int* out, double t0, double t1) {
    constexpr double timePerPixel = 2.175e-5;
    const double count = std::trunc((t1 - t0) / timePerPixel);
    int best = 379862;
    // 2.5 s give 114942 pixels, nearest to 126200. An equal distance keeps the larger number,
    // since only a smaller distance replaces it.
    for (const int possible : {189931, 126200, 63100})
        if (std::abs(possible - count) < std::abs(best - count)) best = possible;
    *out = best;
    return 0;
}

int RADec2XY(int xsize, int ysize, double* x, double* y, double ra, double dec, double ranom,
             double decnom, double roll, double pixsize) {
    constexpr int details = 4;
    if (xsize == 0 || ysize == 0) {
        tell(details, "Warning: RADec2XY: X or Y size is set to 0.\n");
        return 0;
    }
    const auto [u, v] = project(ra, dec, ranom, decnom, pixsize);
    // A roll of 270 degrees needs no turn.
    const double turn = angles::radians(roll - 270);
    const double column = xsize / 2.0 + 0.5 + u * std::cos(turn) - v * std::sin(turn);
    const double row = ysize / 2.0 + 0.5 + u * std::sin(turn) + v * std::cos(turn);
    tell(details, "Info: RADec2XY: Sky coordinates calculated (x,y): (%f,%f)\n", column, row);
    tell(details, "Info: RADec2XY: from (ra,dec): (%f,%f)\n", ra, dec);
    // Written as a negation so that NaN counts as outside too; x and y then keep their values.
    if (!(column >= 1 && column <= xsize && row >= 1 && row <= ysize)) {
        tell(2, "Error: RADec2XY: Sky X and/or Y Coordinates out of range.\n");
        return 1;
    }
    *x = column;
    *y = row;
    return 0;
}

int SetDoubleColumnToNull(fitsfile* fp, unsigned nrows, int colnum) {
    int anyNull = 0, status = 0;
    if (nrows > fitscalls::countRows(fp, &status)) return 1;
    std::vector<double> values(nrows);
    double null = -1;
    fits_read_col(fp, TDOUBLE, colnum, 1, 1, nrows, &null, values.data(), &anyNull, &status);
    // The same -1 stands for nulls when reading, so existing nulls are written back as nulls.
    // After a failed read the status makes CFITSIO skip the write.
    fits_write_colnull(fp, TDOUBLE, colnum, 1, 1, nrows, values.data(), &null, &status);
    return status ? 1 : 0;
}
