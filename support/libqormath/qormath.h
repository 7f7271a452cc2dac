/// Numerical routines that the tools share: table search and interpolation, sawtooth tables,
/// sampled profiles, small algebra and polygons.
///
/// Free functions without state. Arrays belong to the caller, who gives output arrays the length of
/// the input; indices count from 0. Failures are std::runtime_errors.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace qormath {

using IndexType = std::uint64_t;

// --- Interpolation ------------------------------------------------------------------------------
//
// A table is a pair of arrays of n >= 2 values, xarr strictly ascending. Search first, then
// interpolate at the index found; the index also serves as the hint of the next search, which makes
// a pass in ascending order of x cheap.

enum interptypes { NEAREST = 0, TWOPOINT = 1, NPOINT = 2 };

/// The method called "nearest", "twopoint" or "npoint" in any mix of cases.
int interpolation_type(const std::string& name);

/// y of the nearer point, y2 at equal distance.
double interpolate_point_nearest(double x, double x1, double y1, double x2, double y2);
/// The straight line through both points, also outside them.
double interpolate_point_twopoint(double x, double x1, double y1, double x2, double y2);
/// The polynomial through the table's points from start up to, but not including, npts.
double interpolate_point_npoint(double x, double* xarr, double* yarr, int npts, IndexType start);

/// The interval i with xarr[i] <= x < xarr[i + 1]; n - 1 for x at the last point. Outside the table
/// extrap is set and the nearest interval returned, so that its line can be extended.
IndexType search(double x, double* xarr, IndexType n, bool& extrap, IndexType hint);
/// The first of the npts neighbouring points to interpolate x through; the index of x itself where
/// it is a point of the table.
IndexType search_npoint(double x, double* xarr, IndexType n, unsigned long npts, bool& extrap,
                        IndexType hint);

/// The value at x from the interval idx. The last point counts to the last interval.
double interpolate(double x, double* xarr, double* yarr, IndexType n, int type, IndexType idx);
/// The same, with NPOINT too: interpolate_point_npoint from idx up to npts.
double interpolate(double x, double* xarr, double* yarr, IndexType n, int type, IndexType idx,
                   int npts);

// --- Widths of a Gaussian -----------------------------------------------------------------------

double convertsigma2FWHM(double sigma);
double convertFWHM2sigma(double fwhm);

}  // namespace qormath
#pragma GCC visibility pop
