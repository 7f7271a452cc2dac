/*
 * Finds where x falls in an ascending table and computes y there by nearest point, straight line
 * or polynomial. Both searches check the size first, settle an x outside the table themselves and
 * otherwise pass the caller's hint to gridplace::placeNear. The index they return goes to
 * interpolate, which picks the formula by type. Nothing is kept between calls, so the caller
 * carries the index from one step to the next.
 */
#include <algorithm>
#include <cctype>
#include <cmath>

#include "arithmetic/gridplace.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;
using qorlog::logDebug;

namespace qormath {
namespace {

// The default argument is evaluated where the function is called, so a failure is reported at the
// caller. A size of at least 2 also keeps n - 2 from wrapping around in the unsigned index type.
void requireInterval(IndexType n, std::source_location where = std::source_location::current()) {
    if (n < 2) fail("Size of xarr is less than two", where);
}

bool isOutside(double x, const double* xarr, IndexType n) { return x < xarr[0] || x > xarr[n - 1]; }

/// Starts with the points beside the given one and takes npts - 1 more, each on the side that
/// reaches less far. Returns the first of the last npts.
IndexType growWindow(const double* xarr, IndexType n, IndexType npts, IndexType point) {
    IndexType below = 1, above = 1;
    for (IndexType step = 1; step < npts; ++step) {
        const double up = xarr[point + above] - xarr[point];
        const double down = xarr[point] - xarr[point - below];
        ++(up >= down ? below : above);
        // Stops before point - below can drop under 0 and wrap around; at either end of the table
        // the window is laid against that end.
        if (below == point) return 0;
        if (point + above >= n) return n - npts;
    }
    return point - below;
}

}  // namespace

int interpolation_type(const std::string& name) {
    std::string lower = name;
    // The lambda takes an unsigned char because std::tolower is undefined for negative values
    // other than EOF.
    std::transform(lower.begin(), lower.end(), lower.begin(),
                   [](unsigned char character) { return std::tolower(character); });
    if (lower == "nearest") return NEAREST;
    if (lower == "twopoint") return TWOPOINT;
    if (lower == "npoint") return NPOINT;
    fail("invalid interpolation type");
}

double interpolate_point_nearest(double x, double x1, double y1, double x2, double y2) {
    return std::abs(x - x2) > std::abs(x - x1) ? y1 : y2;
}

double interpolate_point_twopoint(double x, double x1, double y1, double x2, double y2) {
    if (x1 == x2) fail("interpolation error: x1=x2; divide by zero");
    return y1 + ((y2 - y1) * (x - x1)) / (x2 - x1);
}

double interpolate_point_npoint(double x, double* xarr, double* yarr, int npts, IndexType start) {
    if (x == xarr[start]) return yarr[start];
    // npts is an end index here, not a count: start 2 and npts 5 use points 2, 3 and 4. The sign
    // is tested before the cast, which would turn a negative npts into a huge index.
    if (npts < 0 || start >= static_cast<IndexType>(npts)) fail("no points to interpolate through");
    const IndexType count = npts - start;
    const double* const abscissa = xarr + start;
    // Aitken's scheme: after round k, value[e] belongs to the polynomial through points 0 to k and
    // e.
    std::vector<double> value(yarr + start, yarr + npts);
    // For the points (0, 0), (1, 1), (2, 4) and x = 3, round 0 makes the last two values 3 and 6,
    // and round 1 makes the last one 9, as x squared demands.
    for (IndexType k = 0; k + 1 < count; ++k)
        for (IndexType e = k + 1; e < count; ++e)
            value[e] = ((abscissa[e] - x) * value[k] - value[e] * (abscissa[k] - x)) /
                       (abscissa[e] - abscissa[k]);
    return value.back();
}

IndexType search(double x, double* xarr, IndexType n, bool& extrap, IndexType hint) {
    requireInterval(n);
    extrap = isOutside(x, xarr, n);
    if (extrap) return x < xarr[0] ? 0 : n - 2;
    return gridplace::placeNear(hint, {xarr, n}, x).low;
}

IndexType search_npoint(double x, double* xarr, IndexType n, unsigned long npts, bool& extrap,
                        IndexType hint) {
    requireInterval(n);
    if (n < npts) fail("Number of points to search exceeds size of xarr");
    extrap = isOutside(x, xarr, n);
    // An npts of 0 counts as 1 so that the result stays a valid index.
    if (extrap) return x < xarr[0] ? 0 : n - std::max(npts, 1UL);
    const IndexType point = gridplace::placeNear(hint, {xarr, n}, x).high;
    // When x is a point of the table, interpolate_point_npoint returns its y directly, so no
    // window is needed.
    if (npts < 2 || point == 0 || x == xarr[point]) return point;
    if (npts == 2 || point == 1) return point - 1;
    if (point + 1 == n) return n - npts;
    // On an uneven grid the window may have grown past the interval that holds x.
    const IndexType lowest = point + 1 > npts ? point + 1 - npts : 0;
    // The limits keep both point - 1 and point in the window: with npts 4 and point 5 it starts at
    // 2, 3 or 4.
    return std::clamp(growWindow(xarr, n, npts, point), lowest, point - 1);
}

double interpolate(double x, double* xarr, double* yarr, IndexType n, int type, IndexType idx) {
    requireInterval(n);
    // The last point starts no interval: with n = 5, index 4 becomes 3, so that i + 1 stays in the
    // table.
    const IndexType i = std::min(idx, n - 2);
    switch (type) {
        case NEAREST:
            if (qorlog::get_debug())
                logDebug() << "Using nearest-neighbor interpolation" << std::endl;
            return interpolate_point_nearest(x, xarr[i], yarr[i], xarr[i + 1], yarr[i + 1]);
        case TWOPOINT:
            if (qorlog::get_debug()) {
                logDebug() << "Using linear interpolation" << std::endl;
                logDebug() << "Point 1: X,Y = " << xarr[i] << ", " << yarr[i] << std::endl;
                logDebug() << "Point 2: X,Y = " << xarr[i + 1] << ", " << yarr[i + 1] << std::endl;
                logDebug() << "Interpolate at X = " << x << std::endl;
            }
            return interpolate_point_twopoint(x, xarr[i], yarr[i], xarr[i + 1], yarr[i + 1]);
        case NPOINT:
            fail("Interpolate NPOINT missing parameter: npoints");
        default:
            fail("invalid interpolation type; see enum interptypes");
    }
}

double interpolate(double x, double* xarr, double* yarr, IndexType n, int type, IndexType idx,
                   int npts) {
    // NPOINT has to be caught here, because the other overload has no number of points and fails
    // on it.
    if (type == NPOINT) return interpolate_point_npoint(x, xarr, yarr, npts, idx);
    return interpolate(x, xarr, yarr, n, type, idx);
}

}  // namespace qormath
