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

// --- Sawtooth tables ----------------------------------------------------------------------------
//
// yarr rises from 0 to at most ymax and starts again, as the reading of a clock counter does over
// time. An interval over which it falls is never interpolated in: the neighbouring one is extended.
// Where a tooth has only one point this isn't possible, and the search fails.

/// The interval for interpolate_sawX2Y at x. extrap and hint are those of search.
IndexType search_sawX2Y(double x, double* xarr, double* yarr, IndexType n, bool& extrap, int type,
                        IndexType hint);
/// y at x, from 0 up to but not including ymax.
double interpolate_sawX2Y(double x, double ymax, double* xarr, double* yarr, IndexType n, int type,
                          IndexType idx);

/// The interval in which y is reached nearest to xrough. When y differs from the value at xrough by
/// more than revfrac * ymax, it is taken to lie in the neighbouring tooth. Fails for y outside
/// 0 to ymax and where the table doesn't have that tooth.
IndexType search_sawY2X(double xrough, double y, double ymax, double* xarr, double* yarr,
                        IndexType n, double revfrac, bool& extrap, IndexType hint);
/// x at y.
double interpolate_sawY2X(double y, double* xarr, double* yarr, IndexType n, int type,
                          IndexType idx);

// --- Profiles -----------------------------------------------------------------------------------
//
// A profile is sampled at n ascending x. out may not be an input array.

/// For an even grid of at least 3 points.
void calcFirstDerivative(double* x, double* y, IndexType n, double* dydx);
/// y moved by shift towards larger x; the end values continue beyond the ends.
void shiftData(double* x, double* y, IndexType n, double shift, double* out);
/// Fits data = scale * model + offset. The functional is the residual weighted by the model's
/// derivative, which vanishes where the model is in place.
void calcProfileFunctional(double* x, double* data, double* model, double* deriv, IndexType n,
                           double& functional, double& scale, double& offset);
/// Finds, to a quarter of the grid's step, the shift from lo to hi that brings the model in place;
/// fitted is the scaled and shifted model. Fails unless the functional changes sign between lo and
/// hi.
void fitProfile(double* x, double* data, double* model, double* deriv, IndexType n, double lo,
                double hi, double& shift, double& scale, double& offset, double* fitted);

/// Smooths with a Gaussian, normalised at each point; sigma 0 copies.
void convolveWithGaussian(double* x, double* y, IndexType n, double sigma, double* out);
/// The same, much faster, for an even grid.
void convolveWithGaussianFixed(double* x, double* y, IndexType n, double sigma, double* out);
double convertsigma2FWHM(double sigma);
double convertFWHM2sigma(double fwhm);

/// The share of the observations' variance that the fit explains.
double calcR2(double* obs, double* fit, int n);
/// Chi-squared with the observed value as its variance, without the points observed as 0.
double calcChi2(double* obs, double* model, int n);
/// Divided by the number of those points, less npar, less 1.
double calcReducedChi2(double* obs, double* model, int n, int npar);

// --- Small algebra ------------------------------------------------------------------------------

// Matrices are given row by row.
double determinant2x2(double a, double b, double c, double d);
double determinant3x3(double a11, double a12, double a13, double a21, double a22, double a23,
                      double a31, double a32, double a33);
/// For a singular matrix ok is false and nothing else changes.
void inverse3x3(double a11, double a12, double a13, double a21, double a22, double a23, double a31,
                double a32, double a33, double& i11, double& i12, double& i13, double& i21,
                double& i22, double& i23, double& i31, double& i32, double& i33, bool& ok);

/// coeffs has degree + 1 elements, lowest power first. A negative degree gives 0.
void evaluatepoly(double x, double& result, int degree, double* coeffs);
/// y = a x^2 + b x + c through three points. With two of them at one x, ok is false and nothing
/// else changes.
void getQuadraticCoefficients(double x1, double y1, double x2, double y2, double x3, double y3,
                              double& a, double& b, double& c, bool& ok);

// --- Polygons -----------------------------------------------------------------------------------

/// A closed outline; the last vertex joins the first.
struct Polygon {
    int npts = 0;
    std::vector<double> x, y;
    double xmin = 0, xmax = 0, ymin = 0, ymax = 0;
};

/// Appends a vertex, unless the polygon has it already. Fails, and changes nothing, when the edge
/// that leads to it would cross the outline. Whether the edge back to the first vertex does is
/// known only of a complete one, and isn't tested.
void addPointToPolygon(double px, double py, Polygon& polygon);
/// Vertices are inside. Of the edges of a convex outline, those to the left and above are inside.
bool isPointInsidePolygon(double px, double py, Polygon polygon);
/// Whether (x1, y1)-(x2, y2) and (x3, y3)-(x4, y4) have a point in common.
bool segmentsIntersect(double x1, double y1, double x2, double y2, double x3, double y3, double x4,
                       double y4);

}  // namespace qormath
#pragma GCC visibility pop
