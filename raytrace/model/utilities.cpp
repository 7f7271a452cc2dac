/*
 * Compares numbers and texts, names tables and looks up values in ascending grids. Both grid
 * routines settle the end points first, then refuse values outside, and leave the search between
 * the ends to gridplace.
 */
#include "utilities.h"

#include <cmath>

#include "arithmetic/gridplace.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "text/text.h"

using qorlog::fail;

namespace model {

bool isNearlyEqual(double a, double b, double tolerance) {
    // The signs don't count, and two zeros are equal at any tolerance.
    const double first = std::fabs(a), second = std::fabs(b);
    return std::fabs(first - second) <= tolerance * std::max(first, second);
}

bool isGiven(const std::string& value) { return !value.empty() && !text::isNone(value); }

bool containsNoCase(const std::string& text, const std::string& part) {
    return text::findNoCase(text, part) != text.npos;
}

std::string otherTable(const std::string& name, const std::string& extension) {
    // CFITSIO opens a name with brackets at the extension they name.
    return zwutils::inputPath(name) + "[" + extension + "]";
}

void bisectionLocate(const vector1Ddbl& xGrid, long numGridPts, double x, int& lowIdx,
                     int& highIdx) {
    const double first = xGrid.at(0), last = xGrid.at(numGridPts - 1);
    if (x == last || x == first) {
        // The last point wins if both ends have the same value.
        lowIdx = highIdx = x == last ? numGridPts - 1 : 0;
        return;
    }
    // Written as a negation so that NaN fails too.
    if (!(first < x && x < last))
        fail("input x=" + toString(x) + " is not in range [" + toString(first) + "," +
             toString(last) + "]");
    highIdx = gridplace::placeIn({xGrid.data(), static_cast<size_t>(numGridPts)}, x).high;
    lowIdx = highIdx - 1;
}

// Both grids need at least numGridPts values, and numGridPts must be 1 or more.
void bisectionInterp(long numGridPts, const vector1Ddbl& xGrid, const vector1Ddbl& yGrid,
                     double xIn, double& yOut) {
    const double first = xGrid[0], last = xGrid[numGridPts - 1];
    // This precedes the range check, which would refuse an xIn that rounding has put just outside.
    if (xIn == first || isNearlyEqual(xIn, first, sameEnergy)) {
        yOut = yGrid[0];
        return;
    }
    if (xIn == last || isNearlyEqual(xIn, last, sameEnergy)) {
        yOut = yGrid[numGridPts - 1];
        return;
    }
    if (numGridPts != 2 && !(first < xIn && xIn < last))
        fail("error while interpolating value " + toString(xIn) + " between " + toString(first) +
             " and " + toString(last));
    const size_t points = numGridPts;
    const size_t above = gridplace::placeIn({xGrid.data(), points}, xIn).high;
    // For a line of two points the clamp keeps the pair 0 and 1 even if xIn lies beyond them. A
    // grid of one point never gets here.
    const size_t high = std::clamp<size_t>(above, 1, points - 1), low = high - 1;
    // At 2.5, x values 1 to 4 and y values 10 to 40 give 20 + 10 / 1 * 0.5 = 25.
    yOut = xIn == xGrid[high] ? yGrid[high]
                              : yGrid[low] + (yGrid[high] - yGrid[low]) /
                                                 (xGrid[high] - xGrid[low]) * (xIn - xGrid[low]);
}

}  // namespace model
