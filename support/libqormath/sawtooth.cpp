#include <algorithm>
#include <cmath>
#include <sstream>

#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;
using qorlog::logDebug;

namespace qormath {
namespace {

using Place = std::source_location;

/// The values one after another, numbers with six digits.
template <typename... Values>
std::string joined(const Values&... values) {
    std::ostringstream text;
    (text << ... << values);
    return text.str();
}

/// A table whose interval i reaches from point i to point i + 1. An interval over which y falls is
/// a step-down; those between two step-downs are a tooth.
struct Sawtooth {
    const double *x, *y;
    IndexType n;

    IndexType lastInterval() const { return n - 2; }
    bool isStepDown(IndexType interval) const { return y[interval] > y[interval + 1]; }

    /// Where the line through an interval stands at position.
    double lineAt(double position, IndexType interval) const {
        return interpolate_point_twopoint(position, x[interval], y[interval], x[interval + 1],
                                          y[interval + 1]);
    }
};

/// Walks within a tooth to the interval that holds y, or to the end of the tooth nearest to it.
IndexType walkTo(double y, const Sawtooth& saw, IndexType interval) {
    while (y < saw.y[interval] && interval > 0 && !saw.isStepDown(interval - 1)) --interval;
    while (y > saw.y[interval + 1] && interval < saw.lastInterval() &&
           !saw.isStepDown(interval + 1))
        ++interval;
    return interval;
}

// The functions below report as the exported function that calls them, at place.

template <typename... Values>
void logDetail(const Place& place, const Values&... values) {
    if (qorlog::get_debug()) (logDebug(place) << ... << values) << std::endl;
}

IndexType lastIntervalBefore(IndexType stepDown, const Sawtooth& saw, const Place& place) {
    if (stepDown == 0 || saw.isStepDown(stepDown - 1))
        fail("only one point in segment; cannot interpolate", place);
    return stepDown - 1;
}

IndexType firstIntervalAfter(IndexType stepDown, const Sawtooth& saw, const Place& place) {
    if (stepDown == saw.lastInterval() || saw.isStepDown(stepDown + 1))
        fail("only one point in segment; cannot interpolate", place);
    return stepDown + 1;
}

/// The rough x, the y expected there, and where y wraps.
struct RoughPoint {
    double x, y, ymax;
};

[[noreturn]] void failBefore(const RoughPoint& rough, const Place& place) {
    fail(joined("xrough too small; cannot extrapolate into previous tooth; xrough, yrough, ymax: ",
                rough.x, ", ", rough.y, ", ", rough.ymax, "\n"),
         place);
}
[[noreturn]] void failAfter(const RoughPoint& rough, const Place& place) {
    fail(joined("xrough too large; cannot extrapolate into next tooth; xrough, yrough, ymax: ",
                rough.x, ", ", rough.y, ", ", rough.ymax, "\n"),
         place);
}

/// Expects a y at x, which lies outside the table but must lie in its first or last tooth.
RoughPoint extendTable(double x, double ymax, const Sawtooth& saw, const Place& place) {
    logDetail(place, "  ...search position out-of-range of input array");
    logDetail(place, "  ...checking if extrapolated point in y range");
    const bool below = x < saw.x[0];
    // The last interval may be a step-down, so the one before it is extended unless that is one.
    IndexType interval = below ? 0 : saw.lastInterval();
    if (interval > 0 && !saw.isStepDown(interval - 1)) --interval;
    const RoughPoint rough{x, saw.lineAt(x, interval), ymax};
    if (below && rough.y < 0) failBefore(rough, place);
    if (!below && rough.y > ymax) failAfter(rough, place);
    logDetail(place, "  ...okay!");
    return rough;
}

/// Searches beside the step-down that holds the rough position, on the side nearer to y.
IndexType searchBesideStepDown(double y, IndexType stepDown, const Sawtooth& saw,
                               const Place& place) {
    logDetail(place, "Rough search position is in step-down region of sawtooth between indices ",
              stepDown, " and ", stepDown + 1);
    const bool before = std::abs(y - saw.y[stepDown + 1]) > std::abs(y - saw.y[stepDown]);
    return walkTo(y, saw,
                  before ? lastIntervalBefore(stepDown, saw, place)
                         : firstIntervalAfter(stepDown, saw, place));
}

/// Searches the tooth of the interval that holds the rough point, or its neighbour when y is
/// further than reach from the value expected there: the counter has then wrapped between the two.
IndexType searchNearestTooth(double y, double reach, const RoughPoint& rough, IndexType interval,
                             const Sawtooth& saw, const Place& place) {
    const bool near = std::abs(y - rough.y) <= reach;
    if (y != rough.y)
        logDetail(place, "Need to search ", near == (y < rough.y) ? "backwards" : "forwards",
                  " for exact position");
    if (near) return walkTo(y, saw, interval);
    if (y < rough.y) {
        while (interval <= saw.lastInterval() && !saw.isStepDown(interval)) ++interval;
        if (interval > saw.lastInterval()) failAfter(rough, place);
        return walkTo(y, saw, firstIntervalAfter(interval, saw, place));
    }
    while (interval > 0 && !saw.isStepDown(interval - 1)) --interval;
    if (interval == 0) failBefore(rough, place);
    return walkTo(y, saw, lastIntervalBefore(interval - 1, saw, place));
}

void logInputs(double xrough, double y, double ymax, const Sawtooth& saw, double revfrac,
               const Place& place) {
    const IndexType last = saw.n - 1;
    logDetail(place, "Inputs: ");
    logDetail(place, "  xrough:         ", xrough);
    logDetail(place, "  y:              ", y);
    logDetail(place, "  ymax:           ", ymax);
    logDetail(place, "  xarr range:     ", saw.x[0], " : ", saw.x[last]);
    logDetail(place, "  yarr range:     ", saw.y[0], " : ", saw.y[last]);
    logDetail(place, "  xarr/yarr size: ", saw.n);
    logDetail(place, "  revfrac:        ", revfrac);
    logDetail(place, "");
}

}  // namespace

IndexType search_sawX2Y(double x, double* xarr, double* yarr, IndexType n, bool& extrap, int type,
                        IndexType hint) {
    const IndexType interval = std::min(search(x, xarr, n, extrap, hint), n - 2);
    const Sawtooth saw{xarr, yarr, n};
    // The last point itself needs no line, even where it starts a tooth.
    if (type == NEAREST || x == xarr[n - 1] || !saw.isStepDown(interval)) return interval;
    return lastIntervalBefore(interval, saw, Place::current());
}

double interpolate_sawX2Y(double x, double ymax, double* xarr, double* yarr, IndexType n, int type,
                          IndexType idx) {
    const double value = interpolate(x, xarr, yarr, n, type, idx);
    const double wrapped = std::fmod(value, ymax);
    if (!std::isfinite(wrapped)) fail(joined("cannot wrap the value ", value, " at ", ymax));
    if (wrapped >= 0) return wrapped;
    // Barely below 0 the sum rounds up to ymax.
    return wrapped + ymax < ymax ? wrapped + ymax : 0;
}

IndexType search_sawY2X(double xrough, double y, double ymax, double* xarr, double* yarr,
                        IndexType n, double revfrac, bool& extrap, IndexType hint) {
    const Place here = Place::current();
    const Sawtooth saw{xarr, yarr, n};
    if (n > 0 && qorlog::get_debug()) logInputs(xrough, y, ymax, saw, revfrac, here);
    if (y < 0) fail(joined("y-value of sawtooth function cannot be negative; y=", y));
    if (y > ymax) fail(joined("y-value of sawtooth function cannot exceed ymax; ", y, " > ", ymax));

    const IndexType point = search(xrough, xarr, n, extrap, hint);
    logDetail(here, "Search position using xrough: idx = ", point);
    const RoughPoint rough =
        extrap ? extendTable(xrough, ymax, saw, here) : RoughPoint{xrough, yarr[point], ymax};
    const IndexType interval = std::min(point, saw.lastInterval());
    const IndexType result = saw.isStepDown(interval) ? searchBesideStepDown(y, interval, saw, here)
                                                      : searchNearestTooth(y, revfrac * ymax, rough,
                                                                           interval, saw, here);
    logDetail(here, "Final search position; idx = ", result);
    return result;
}

double interpolate_sawY2X(double y, double* xarr, double* yarr, IndexType n, int type,
                          IndexType idx) {
    if (qorlog::get_debug())
        logDebug() << "Calling qormath::interpolate with xarr/yarr switched" << std::endl;
    return interpolate(y, yarr, xarr, n, type, idx);
}

}  // namespace qormath
